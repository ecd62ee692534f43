import { todayKey } from '#foundation/dates.ts';
import { latest } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import type { Recap, RecapRun, RecapStep } from '#plan/document/review-types.ts';
import { dayToClose, recapSteps, stillToReview } from '#plan/planning/recap-run.ts';
import { reviewSectionBlurbs, reviewSectionTitles } from '#plan/planning/recaps.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import { quietButton } from '#planning/decisions/decision-chips.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { settingsSectionVisible } from '#shell/tables/sections.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderReviewRow } from './review-rows.ts';

/** The step that the person has chosen. Otherwise, the first step with something to review is shown. */
const chosenStep = new Signal<{ readonly runId: string; readonly stepId: string } | undefined>(undefined);
const atEnd = 'end';

/** A step of the recap, with the ids of the records that still have to be reviewed. */
interface OpenStep {
  readonly step: RecapStep;
  readonly ids: readonly string[];
}

const titleOf = ({ scope }: RecapStep) =>
  scope === 'today' && dayToClose() !== todayKey() ? 'Yesterday' : (reviewSectionTitles[scope] ?? scope);

/** How many of the day's tasks are done, for the section about today. */
function dayFigures({ store }: PlanningContext): string {
  const tasks = tasksOfDay(store.data, dayToClose()).filter(({ status }) => status !== 'released');
  const done = tasks.filter(({ status }) => status === 'done').length;
  return tasks.length ? `${done} of ${plural(tasks.length, 'task')} done` : 'Nothing was planned';
}

function renderStep(context: PlanningContext, run: RecapRun, { step, ids }: OpenStep): HTMLElement {
  const { scope } = step;
  const recordAnswer = (id: string, says: string) => {
    // After its last answer, the section stays until the person goes on. The next one has other buttons at this place.
    chosenStep.value = { runId: run.id, stepId: step.id };
    context.store.recordDecision(run.id, scope, id, says);
  };
  const section = { ...context, scope, recordAnswer };
  const rows = ids.flatMap((id) => renderReviewRow(section, id) ?? []);
  return buildElement(
    'section',
    { class: 'recap-card', tabIndex: -1, 'aria-label': titleOf(step) },
    buildElement('h2', null, titleOf(step)),
    buildElement('p', { class: 'recap-blurb' }, reviewSectionBlurbs[scope]),
    scope === 'today' && makeDiv('recap-figures', dayFigures(context)),
    rows.length ? rows : emptyText('Nothing here needs a look.'),
  );
}

function renderEnd(context: PlanningContext, recap: Recap, run: RecapRun, left: number): HTMLElement {
  const { store } = context;
  const keepNote = storingShown((text: string) => store.noteOnRecapRun(run.id, text));
  const note = buildElement('textarea', {
    class: 'cmp-input',
    rows: 3,
    placeholder: 'Anything to remember?',
    'aria-label': 'Note',
    value: run.note,
    onChange: () => keepNote(note.value),
  });
  const finish = () => {
    const { name } = latest(store.data.recaps, recap);
    store.batch(`Finished ${name}`, () => store.finishRecapRun(run.id, note.value.trim()));
    undoToast(store, `${name} is done`);
  };
  const count = run.decisions.length;
  const says = [
    count > 0 && `You have looked at ${plural(count, 'thing')}.`,
    left > 0 && `${plural(left, 'thing')} can wait for the next time.`,
    count + left === 0 && 'Nothing needed a decision.',
  ];
  return buildElement(
    'section',
    { class: 'recap-card', tabIndex: -1, 'aria-label': 'The end' },
    buildElement('h2', null, 'That is all'),
    buildElement('p', { class: 'recap-blurb' }, says.filter(Boolean).join(' ')),
    note,
    makeDiv('decisions', makeButton('mini-btn is-main', finish, 'Finish')),
  );
}

/** The links to all steps, each with the number of its open questions. */
function renderWay(steps: readonly OpenStep[], shownId: string, goTo: (stepId: string) => void): HTMLElement {
  const links = steps.map(({ step, ids }) => {
    const button = makeButton(
      'text-btn recap-way-step',
      () => goTo(step.id),
      titleOf(step),
      ids.length > 0 && makeSpan('recap-way-count', ids.length),
    );
    if (step.id === shownId) button.ariaCurrent = 'step';
    return button;
  });
  const at = steps.findIndex(({ step }) => step.id === shownId);
  // A phone has space for only the current step.
  const place = at >= 0 && makeSpan('recap-way-at', `${at + 1} of ${steps.length}`);
  return buildElement('nav', { class: 'recap-way', 'aria-label': 'Steps' }, links, place);
}

/** Scrolls to the beginning of the new section and focuses it, however far down the last one was left. */
function goToSection(): void {
  drawNow();
  document.querySelector<HTMLElement>('.recap-card')?.focus({ preventScroll: true });
  document.querySelector('.recap-head')?.scrollIntoView({ block: 'nearest' });
}

/** A recap in progress, which shows one section at a time. */
export function renderRecapRun(context: PlanningContext, recap: Recap, run: RecapRun): Child {
  const { store } = context;
  const steps = recapSteps(recap).map((step) => ({ step, ids: stillToReview(store.data, run, step) }));
  const chosen = chosenStep.value?.runId === run.id ? chosenStep.value.stepId : undefined;
  const first = steps.find(({ ids }) => ids.length > 0)?.step.id ?? atEnd;
  const known = chosen === atEnd || steps.some(({ step }) => step.id === chosen) ? chosen : undefined;
  const shownId = known ?? first;
  const at = steps.findIndex(({ step }) => step.id === shownId);
  const shown = steps[at];

  const goTo = (stepId: string) => {
    chosenStep.value = { runId: run.id, stepId };
    goToSection();
  };
  const stop = () => {
    const says = `Stopped ${latest(store.data.recaps, recap).name}`;
    store.batch(says, () => store.abandonRecapRun(run.id));
    undoToast(store, says);
  };
  // Several sections can ask about the same task.
  const left = new Set(steps.flatMap(({ ids }) => ids)).size;
  // The button "Next" skips steps without questions. Their links can still be used.
  const next = shown && steps.slice(at + 1).find(({ ids }) => ids.length > 0)?.step;
  const before = steps.slice(0, shown ? at : steps.length).at(-1)?.step;
  return [
    makeDiv('recap-head', buildElement('h1', { class: 'page-title' }, recap.name), quietButton('Stop', stop)),
    renderWay(steps, shownId, goTo),
    shown ? renderStep(context, run, shown) : renderEnd(context, recap, run, left),
    makeDiv(
      'recap-foot',
      before && quietButton('Back', () => goTo(before.id)),
      shown &&
        makeButton(
          'mini-btn is-main',
          () => goTo(next?.id ?? atEnd),
          next ? `Next: ${titleOf(next)}` : 'To the end',
        ),
    ),
  ];
}

/** Whether Global Settings show the section in which recaps are changed. */
export function canChangeRecaps({ data }: PlanStore): boolean {
  return settingsSectionVisible('plan', experimentalOn(data));
}

/** Starts a recap, or explains that it has no steps. */
export function startRecap({ store }: PlanningContext, recap: Recap): void {
  if (recapSteps(recap).length === 0) {
    const where = canChangeRecaps(store) ? ' Add some in Global Settings, under Scheduling.' : '';
    showPlainToast(`This recap has no steps yet.${where}`);
    return;
  }
  store.startRecapRun(recap.id);
  goToSection();
}
