import './cards.css';
import { monthName, shortDayOrYear, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { type CleanupCandidate, type CleanupKind, cleanupReason } from '#plan/planning/clean-up.ts';
import { doWithUndo } from '#planning/decisions/decide.ts';
import { quietButton, renderDecisionChips, taskPlaceLabel } from '#planning/decisions/decision-chips.ts';
import { rowTitle } from '#planning/decisions/decision-row.ts';
import { laterDecision } from '#planning/decisions/decision-state.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { restInSomeday } from '#tasks/change-task.ts';
import { type CleanupWalk, oldOnes, stepBack, stepOn, unfoldOldOnes } from './clean-up-progress.ts';

/** The class of a card, by the reason why its task needs a decision. */
const looks: Readonly<Record<CleanupKind, string>> = {
  overdue: 'is-late',
  expired: 'is-late',
  stale: 'is-stale',
  undated: '',
};

/**
 * A card of the clean-up. All cards count as one record, so that the focus moves on to the next card. `subject` is what
 * this one asks about.
 */
export function walkCard(subject: string, ...children: Child[]): HTMLElement {
  const dataset = { record: 'clean-up:card', subject };
  return buildElement('section', { class: 'clean-up-card', dataset }, children);
}

function staleQuestion({ fresh, task }: CleanupCandidate): string {
  const year = fresh.slice(0, 4) === todayKey().slice(0, 4) ? '' : ` ${fresh.slice(0, 4)}`;
  const since = task.moves ? 'keeps moving' : 'is still waiting';
  return `You made this in ${monthName(fresh)}${year} and it ${since}. Still going to do it?`;
}

/** The button that returns to the previous card and undoes the answer given there. */
function backButton(store: PlanStore, walk: CleanupWalk): Child {
  const step = walk.answers.at(-1)?.step;
  const back = () => {
    // The answer may have changed nothing, such as a new day for a task that already had it.
    if (store.undoThis(step) !== undefined) stepBack(walk);
  };
  return step && quietButton('Back', back);
}

/** A task that needs a decision, with the possible answers. */
export function renderTaskCard(
  store: PlanStore,
  candidate: CleanupCandidate,
  walk: CleanupWalk,
): HTMLElement {
  const { task, kind } = candidate;
  const { id, title, scheduledFor } = task;
  const isStale = kind === 'stale';
  const skip = () => {
    laterDecision.value = undefined;
    stepOn(walk);
  };
  const place = [
    taskPlaceLabel(store, task),
    isStale && scheduledFor && `now set for ${shortDayOrYear(scheduledFor)}`,
  ].filter(Boolean);
  return walkCard(
    id,
    makeSpan(`chip clean-up-why ${looks[kind]}`.trim(), cleanupReason(candidate)),
    buildElement(
      'h2',
      null,
      rowTitle(title, () => openScreen('openTaskWindow', store, id)),
    ),
    place.length > 0 && makeDiv('clean-up-place', place.join(' · ')),
    isStale && buildElement('p', { class: 'clean-up-question' }, staleQuestion(candidate)),
    renderDecisionChips(store, task, {
      big: true,
      undated: kind === 'undated',
      stale: isStale,
      after: (step) => stepOn(walk, step),
      extra: [backButton(store, walk), quietButton('Skip', skip)],
    }),
  );
}

/** One card for all tasks that have waited for more than a month. One answer can settle them all. */
export function renderOldOnesCard(store: PlanStore, ids: readonly string[], walk: CleanupWalk): HTMLElement {
  const count = ids.length;
  const answerAll = (label: string, says: string, decide: (id: string) => void) => () =>
    doWithUndo(
      store,
      () => {
        store.batch(label, () => ids.forEach(decide));
        return says;
      },
      (step) => stepOn(walk, step),
    );
  const rest = answerAll('Moved to Someday', `Moved ${count} to Someday`, (id) =>
    store.updateTask(id, restInSomeday),
  );
  const remove = answerAll('Deleted old tasks', `Deleted ${count}`, (id) => store.deleteTask(id));
  const goThrough = () => unfoldOldOnes(walk, ids);
  return walkCard(
    oldOnes,
    buildElement('h2', null, `${plural(count, 'task')} older than a month`),
    makeDiv(
      'decision-answers is-big',
      makeDiv(
        'decisions',
        makeButton('mini-btn', rest, 'Move all to Someday'),
        makeButton('mini-btn is-danger', remove, 'Delete all'),
        // Last, because on a phone this is where the answers of the cards before were, and some people press on.
        makeButton('mini-btn', goThrough, 'Go through them'),
      ),
    ),
  );
}
