import './recaps-page.css';
import { dateKeyOf, monthDayOrYear, relativeDay } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { part } from '#foundation/ui/parts.ts';
import type { Recap } from '#plan/document/review-types.ts';
import { isRecapDue } from '#plan/planning/recap-due.ts';
import { dayToClose, recapGoingOn, recapSteps } from '#plan/planning/recap-run.ts';
import { recapDueText, reviewSectionTitles } from '#plan/planning/recaps.ts';
import { quietButton } from '#planning/decisions/decision-chips.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { canChangeRecaps, renderRecapRun, startRecap } from './recap-screen.ts';

function recapRow(context: PlanningContext, recap: Recap, isNext: boolean): HTMLElement {
  const { name, lastRunAt } = recap;
  const isDue = isRecapDue(recap);
  const start = makeButton(
    isNext ? 'mini-btn is-main' : 'mini-btn',
    () => startRecap(context, recap),
    'Start',
  );
  start.ariaLabel = `Start ${name}`;
  const due = recapDueText(recap).replace(/^./, (letter) => letter.toUpperCase());
  const steps = recapSteps(recap).map(({ scope }) => reviewSectionTitles[scope] ?? scope);
  return buildElement(
    'li',
    { class: 'recap-card recap-row', dataset: { record: `recap:${recap.id}` } },
    makeDiv(
      'recap-words',
      buildElement('h2', null, name),
      makeDiv(
        'recap-when',
        makeSpan(isDue ? 'recap-due is-due' : 'recap-due', due),
        lastRunAt && ` · last run ${relativeDay(dateKeyOf(lastRunAt))}`,
      ),
      makeDiv('recap-steps', steps.join(' · ')),
    ),
    start,
  );
}

/** The number of notes that are shown at first, and that each press on "more" adds. */
const notesAtOnce = 10;
const notesShown = new Signal(notesAtOnce);

/** The notes from the end of earlier recaps, newest first. */
function renderNotes({ store }: PlanningContext): HTMLElement | undefined {
  const written = store.data.recapRuns.filter(({ finishedAt, note }) => finishedAt && note.trim());
  if (!written.length) return undefined;
  const notes = written.slice(0, notesShown.value).map(({ recapId, finishedAt, startedAt, note }) => {
    const { name, cadence } = recordById(store.data.recaps, recapId) ?? {};
    const dayOf = cadence === 'daily' ? dayToClose : dateKeyOf;
    const day = monthDayOrYear(dayOf(finishedAt ?? startedAt));
    return buildElement(
      'li',
      { class: 'recap-note' },
      makeDiv('recap-when', name ? `${day} · ${name}` : day),
      buildElement('p', null, note),
    );
  });
  const showMore = () => {
    notesShown.value += notesAtOnce;
  };
  return buildElement(
    'section',
    { class: 'recap-notes' },
    buildElement('h2', null, 'What you wrote'),
    buildElement('ul', null, notes),
    written.length > notes.length && quietButton('Show more', showMore),
  );
}

function renderList(context: PlanningContext): Child {
  const recaps = context.store.data.recaps
    .filter(({ enabled }) => enabled)
    .toSorted((a, b) => a.order - b.order);
  const next = recaps.find((recap) => isRecapDue(recap));
  const canChange = canChangeRecaps(context.store);
  return [
    buildElement('h1', { class: 'page-title' }, 'Recaps'),
    recaps.length
      ? buildElement(
          'ul',
          { class: 'recap-list' },
          recaps.map((recap) => recapRow(context, recap, recap === next)),
        )
      : emptyText(`No recaps yet.${canChange ? ' Add one in Global Settings, under Scheduling.' : ''}`),
    canChange && quietButton('Change the recaps', () => context.go('settings', 'plan')),
    renderNotes(context),
  ];
}

/** The page with all recaps, or the recap in progress. */
export function renderRecaps(context: PlanningContext): HTMLElement {
  return makeDiv(
    'view recaps',
    part('recaps', () => {
      const going = recapGoingOn(context.store.data);
      return makeDiv(
        'recaps-body',
        going ? renderRecapRun(context, going.recap, going.run) : renderList(context),
      );
    }),
  );
}
