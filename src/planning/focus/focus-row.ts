import './focus-row.css';
import { minutesNow, todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import { isPutOff } from '#plan/planning/coach-cards.ts';
import { type FocusPick, topFocusCandidate } from '#plan/planning/focus-picks.ts';
import { focusedTask, focusSession, focusStatusText } from '#plan/planning/focus-session.ts';
import { isDayPlanned } from '#plan/reminders/plan-reminders.ts';
import { putOffSuggestion } from '#planning/coach/turn-off.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { focusScreen, skippedTasks } from './focus-state.ts';
import { followFocusSession, statusMark } from './focus-ticker.ts';
import { focusPlaceText } from './pick-screen.ts';
import { clockNow, endFocusSession, startFocus } from './session-changes.ts';

const suggestion = 'focus';

function runningRow(context: PlanningContext, session: SavedFocusSession): HTMLElement {
  const { store, rerender } = context;
  followFocusSession(store);
  const open = () => {
    focusScreen.value = 'run';
    rerender();
  };
  return makeDiv(
    'fr is-live',
    makeDiv(
      'fr-text',
      makeSpan('fr-label', 'FOCUSING'),
      buildElement('b', null, focusedTask(store.data, session)?.title),
      buildElement('span', { class: 'fr-place', [statusMark]: '' }, focusStatusText(clockNow(session))),
    ),
    makeDiv(
      'fr-buttons',
      makeButton('mini-btn is-main', open, 'Open'),
      makeButton('mini-btn', () => endFocusSession(context, session), 'End'),
    ),
  );
}

/** The task that is offered to be focused on: on a planned day, unless the person does not want to be asked. */
function offeredTask(plan: PlanDocument): FocusPick | undefined {
  const today = todayKey();
  const isWanted = !isPutOff(plan, suggestion, today) && !plan.settings.coachNever?.includes(suggestion);
  return isDayPlanned(plan, today) && isWanted ? topFocusCandidate(plan, today, minutesNow()) : undefined;
}

/** What to focus on next, or the session that is going on; nothing while there is neither. */
export function renderFocusRow(context: PlanningContext): HTMLElement | undefined {
  const { store, rerender } = context;
  const session = focusSession(store.data);
  if (session) return runningRow(context, session);
  const task = offeredTask(store.data)?.task;
  if (!task) return undefined;

  const place = focusPlaceText(store, task);
  const chooseOther = () => {
    skippedTasks.value = new Set();
    focusScreen.value = 'pick';
    rerender();
  };
  const hide = makeButton('icon-btn fr-hide', () => putOffSuggestion(context, suggestion), '×');
  hide.title = 'Hide until tomorrow';
  hide.ariaLabel = 'Hide Focus until tomorrow';
  return makeDiv(
    'fr',
    makeDiv('fr-text', buildElement('b', null, task.title), place && makeSpan('fr-place', place)),
    makeDiv(
      'fr-buttons',
      makeButton('mini-btn is-main', () => startFocus(context, task), 'Start Focus'),
      makeButton('mini-btn', chooseOther, 'Other'),
    ),
    hide,
  );
}
