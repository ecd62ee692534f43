import { makeButton, makeDiv, makeGroup } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import type { CoachAction, CoachCard } from '#plan/planning/coach-cards.ts';
import { closeCoachPopup } from '#planning/coach-state.ts';
import { openPlanning } from '#planning/planner-state.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { openScreen } from '#shell/openers.ts';
import { neverSuggest, putOffSuggestion } from './turn-off.ts';

/** Runs the action of a suggestion. */
function runCoachAction({ store, go }: PlanningContext, action: CoachAction): void {
  closeCoachPopup();
  if (action.kind === 'go') {
    go(action.view, action.query);
    return;
  }
  if (action.kind === 'plan') openPlanning(store, action.key, action.day);
  // The popup must be gone before the next window opens. That window can then return the focus to the control that
  // opened the popup.
  drawNow();
  if (action.kind === 'habit') openScreen('openHabitWindow', store, action.habitId);
  if (action.kind === 'timeblock') {
    const seed = { date: action.day, start: '09:00', end: '11:00', name: 'Focus' };
    openScreen('openZoneEditor', store, { seed });
  }
}

/** A suggestion with its buttons. */
export function renderCoachTip(context: PlanningContext, card: CoachCard): HTMLElement {
  const { id, kind, title, body, label, action } = card;
  const run = () => runCoachAction(context, action);
  const putOff = () => {
    putOffSuggestion(context, id);
  };
  const turnOff = () => {
    neverSuggest(context, kind);
  };

  const never = makeButton('ct-quiet', turnOff, 'Don’t suggest');
  never.title = 'Turn this suggestion off. Global Settings › Assistant brings it back.';
  const hide = makeButton('icon-btn ct-hide', putOff, '×');
  hide.title = 'Hide until tomorrow';
  hide.ariaLabel = `Hide “${title}” until tomorrow`;
  // Hidden from screen readers and the Tab key: the group already has this name, and the button below does the same.
  const name = makeButton('ct-title', run, title);
  name.tabIndex = -1;
  name.ariaHidden = 'true';
  const tip = makeGroup(
    'ct',
    title,
    name,
    makeButton('mini-btn ct-short', run, label),
    makeDiv('ct-body', body),
    makeDiv(
      'ct-acts wrap-row',
      makeButton('mini-btn is-main', run, label),
      makeButton('ct-quiet', putOff, 'Not now'),
      never,
    ),
    hide,
  );
  return tip;
}
