import './focus-row.css';
import { minutesNow, todayKey } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import { isSuggestionPutOff } from '#plan/planning/coach-cards.ts';
import { topFocusCandidate } from '#plan/planning/focus-picks.ts';
import { focusedTask, focusSession, focusStatusText } from '#plan/planning/focus-session.ts';
import { isDayPlanned } from '#plan/planning/planned-periods.ts';
import { putOffSuggestion } from '#planning/coach/turn-off.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { focusScreen, skippedTasks } from './focus-state.ts';
import { followFocusSession, statusMark } from './focus-ticker.ts';
import { openFocusForTask } from './open-focus.ts';
import { focusPlaceText } from './pick-screen.ts';
import { clockNow, endFocusSession } from './session-changes.ts';

const suggestion = 'focus';

/** The running session, or the task to suggest. These are plain values, so that they can be compared. */
interface FocusFacts {
  readonly session: SavedFocusSession | undefined;
  readonly taskId: string;
  readonly title: string;
  readonly place: string;
}

/** What the row shows. A task is suggested only once the day is planned, and not if the person has turned this off. */
function focusFacts(store: PlanStore): FocusFacts | undefined {
  const plan = store.data;
  const today = todayKey();
  const session = focusSession(plan);
  const isWanted =
    !isSuggestionPutOff(plan, suggestion, today) && !plan.settings.coachNever?.includes(suggestion);
  const offered = () =>
    isDayPlanned(plan, today) && isWanted ? topFocusCandidate(plan, today, minutesNow())?.task : undefined;
  const task = session ? focusedTask(plan, session) : offered();
  return task && { session, taskId: task.id, title: task.title, place: focusPlaceText(store, task) };
}

function runningRow(context: PlanningContext, session: SavedFocusSession, title: string): HTMLElement {
  const { store } = context;
  followFocusSession(store);
  const open = () => {
    focusScreen.value = 'run';
  };
  return makeDiv(
    'fr is-live',
    makeDiv(
      'fr-text',
      makeSpan('fr-label', 'FOCUSING'),
      buildElement('b', null, title),
      buildElement('span', { class: 'fr-place', [statusMark]: '' }, focusStatusText(clockNow(session))),
    ),
    makeDiv(
      'fr-buttons',
      makeButton('mini-btn is-main', open, 'Open'),
      makeButton('mini-btn', () => endFocusSession(context, session), 'End'),
    ),
  );
}

/** The row with the running focus session or the next task to focus on. Undefined if there is neither. */
export function renderFocusRow(context: PlanningContext): HTMLElement | undefined {
  const { store } = context;
  const facts = computed(() => focusFacts(store));
  if (!facts) return undefined;
  const { session, taskId, title, place } = facts;
  if (session) return runningRow(context, session, title);

  const chooseOther = () => {
    skippedTasks.value = new Set();
    focusScreen.value = 'pick';
  };
  const hide = makeButton('icon-btn fr-hide', () => putOffSuggestion(context, suggestion), '×');
  hide.title = 'Hide until tomorrow';
  hide.ariaLabel = 'Hide Focus until tomorrow';
  return makeDiv(
    'fr',
    makeDiv('fr-text', buildElement('b', null, title), place && makeSpan('fr-place', place)),
    makeDiv(
      'fr-buttons',
      makeButton('mini-btn is-main', () => openFocusForTask(context, taskId), 'Start Focus'),
      makeButton('mini-btn', chooseOther, 'Other'),
    ),
    hide,
  );
}
