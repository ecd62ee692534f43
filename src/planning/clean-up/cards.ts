import './cards.css';
import { monthName, shortDayLabel, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { type CleanupCandidate, type CleanupKind, cleanupReason } from '#plan/planning/clean-up.ts';
import { doWithUndo } from '#planning/decisions/decide.ts';
import { quietButton, renderDecisionChips, taskPlaceLabel } from '#planning/decisions/decision-chips.ts';
import { laterDecision } from '#planning/decisions/decision-state.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { restInSomeday } from '#tasks/change-task.ts';
import { type CleanupWalk, oldOnes, returnTo, stepOn, unfoldOldOnes } from './walk.ts';

/** How a card looks by why its task asks for a decision. */
const looks: Readonly<Record<CleanupKind, string>> = {
  overdue: 'is-late',
  expired: 'is-late',
  stale: 'is-stale',
  undated: '',
};

/** A card of the walk. The next one takes its place, for the focus as well. */
export function walkCard(...children: Child[]): HTMLElement {
  return buildElement('section', { class: 'clean-up-card', dataset: { record: 'clean-up:card' } }, children);
}

function staleQuestion({ fresh, task }: CleanupCandidate): string {
  const year = fresh.slice(0, 4) === todayKey().slice(0, 4) ? '' : ` ${fresh.slice(0, 4)}`;
  const since = task.moves ? 'keeps moving' : 'is still waiting';
  return `You made this in ${monthName(fresh)}${year} and it ${since}. Still going to do it?`;
}

/** The way back to the last card, with what was answered there. */
function backButton(store: PlanStore, { answer }: CleanupWalk): Child {
  if (!answer) return undefined;
  return quietButton('Back', () => {
    if (store.undoThis(answer.step) === undefined) return;
    returnTo(answer.card);
  });
}

/** A task that asks for a decision, with the answers to choose from. */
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
    isStale && scheduledFor && `now set for ${shortDayLabel(scheduledFor)}`,
  ].filter(Boolean);
  return walkCard(
    makeSpan(`chip clean-up-why ${looks[kind]}`.trim(), cleanupReason(candidate)),
    buildElement(
      'h2',
      null,
      makeButton('clean-up-title', () => openScreen('openTaskWindow', store, id), title),
    ),
    place.length > 0 && makeDiv('clean-up-place', place.join(' · ')),
    isStale && buildElement('p', { class: 'clean-up-question' }, staleQuestion(candidate)),
    renderDecisionChips(store, task, {
      big: true,
      undated: kind === 'undated',
      stale: isStale,
      after: (step) => stepOn(walk, step),
      undone: () => returnTo(id),
      extra: [backButton(store, walk), quietButton('Skip', skip)],
    }),
  );
}

/** The card that stands for the tasks that have waited for more than a month: one answer does for all of them. */
export function renderOldOnesCard(store: PlanStore, ids: readonly string[], walk: CleanupWalk): HTMLElement {
  const count = ids.length;
  const answerAll = (label: string, says: string, decide: (id: string) => void) => () =>
    doWithUndo(
      store,
      () => {
        store.batch(label, () => ids.forEach(decide));
        return says;
      },
      { after: (step) => stepOn(walk, step), undone: () => returnTo(oldOnes) },
    );
  const rest = answerAll('Moved to Someday', `Moved ${count} to Someday`, (id) =>
    store.updateTask(id, restInSomeday),
  );
  const remove = answerAll('Deleted old tasks', `Deleted ${count}`, (id) => store.deleteTask(id));
  const goThrough = () => unfoldOldOnes(walk, ids);
  return walkCard(
    buildElement('h2', null, `${plural(count, 'task')} older than a month`),
    makeDiv(
      'decision-answers is-big',
      makeDiv(
        'decisions',
        makeButton('mini-btn', rest, 'Move all to Someday'),
        makeButton('mini-btn', goThrough, 'Go through them'),
        makeButton('mini-btn is-danger', remove, 'Delete all'),
      ),
      makeDiv('decision-links', backButton(store, walk)),
    ),
  );
}
