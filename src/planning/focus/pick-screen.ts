import { clockText, todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type FocusPick, focusCandidates, topFocusCandidate } from '#plan/planning/focus-picks.ts';
import { taskPlaceLabel } from '#planning/decisions/decision-chips.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { skippedTasks } from './focus-state.ts';
import { shownMinute } from './focus-ticker.ts';
import { startFocus } from './session-changes.ts';

/** The place of a task and its time. */
export function focusPlaceText(store: PlanStore, task: Task): string {
  return [taskPlaceLabel(store, task), clockText(task.scheduledStart)].filter(Boolean).join(' · ');
}

const mostPicks = 3;

/**
 * The tasks to choose from, and the ones that were skipped. After all tasks have been skipped, the choice starts again.
 */
function currentPicks({ store }: PlanningContext): { picks: FocusPick[]; passed: ReadonlySet<string> } {
  const picksWithout = (passed: ReadonlySet<string>) => ({
    picks: focusCandidates(store.data, todayKey(), shownMinute.value, passed, mostPicks),
    passed,
  });
  const next = picksWithout(skippedTasks.value);
  return next.picks.length > 0 ? next : picksWithout(new Set());
}

function pickRow(context: PlanningContext, { task, tag }: FocusPick): HTMLElement {
  const place = focusPlaceText(context.store, task);
  const start = makeButton('mini-btn', () => startFocus(context, task), 'Start Focus');
  start.ariaLabel = `Start Focus: ${task.title}`;
  return buildElement(
    'li',
    { class: 'fm-pick', dataset: { record: `task:${task.id}` } },
    makeDiv(
      'fm-pick-text',
      makeSpan(`fm-tag t-${tag.toLowerCase().replaceAll(' ', '-')}`, tag),
      makeSpan('fm-pick-title', task.title),
      place && makeSpan('fm-place', place),
    ),
    start,
  );
}

function nothingLeft({ go }: PlanningContext, close: () => void, leave: string): HTMLElement {
  const planTomorrow = () => {
    close();
    go('planner', 'tomorrow');
  };
  return makeDiv(
    'fm-head',
    buildElement('h2', null, 'All caught up'),
    buildElement('p', null, 'Nothing is left on today.'),
    makeDiv(
      'fm-buttons',
      makeButton('mini-btn', close, leave),
      makeButton('mini-btn is-main', planTomorrow, 'Plan tomorrow'),
    ),
  );
}

/**
 * The tasks to choose from, below a heading. If `leave` is given, there is also a button with this label that closes
 * focus mode.
 */
export function renderPickList(
  context: PlanningContext,
  close: () => void,
  heading: HTMLElement,
  leave?: string,
): HTMLElement {
  const { picks, passed } = currentPicks(context);
  if (picks.length === 0) return nothingLeft(context, close, leave ?? 'Close');
  const shown = new Set(picks.map(({ task }) => task.id));
  const hasOthers = topFocusCandidate(context.store.data, todayKey(), shownMinute.value, shown);
  const showMore = () => {
    skippedTasks.value = new Set([...passed, ...shown]);
  };
  return makeDiv(
    'fm-choice',
    heading,
    buildElement(
      'ul',
      { class: 'fm-picks' },
      picks.map((pick) => pickRow(context, pick)),
    ),
    hasOthers && makeButton('text-btn fm-more', showMore, 'Not these? Show 3 more'),
    leave && makeDiv('fm-buttons', makeButton('mini-btn', close, leave)),
  );
}

/** The screen that asks what to focus on. */
export function renderPickScreen(context: PlanningContext, close: () => void): HTMLElement {
  const heading = makeDiv(
    'fm-head',
    buildElement('h2', null, 'What’s the one thing?'),
    buildElement('p', null, 'Pick one and give it your full attention.'),
  );
  return renderPickList(context, close, heading);
}
