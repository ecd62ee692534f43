import './goal-popover.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { leaveFieldFor } from '#foundation/ui/focus.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { effect } from '#foundation/ui/parts.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { routeText } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type GoalView, goalPopoverHead, goalPopoverRows } from './goal-rows.ts';

interface OpenGoal {
  goalId: string;
  close: () => void;
}

let opened: OpenGoal | undefined;
/** The id of the goal that the current press has closed. The same press must not open it again. */
let justClosed: string | undefined;

/** Closes the open goal. Typed text is saved. */
export function closeGoalPopover(): void {
  opened?.close();
}

const sheetQuery = '(width <= 38.75em)';
const margin = 10;

/**
 * Puts the popover into the middle of the window, with a third of the free height above it. Later, it only moves to
 * stay in sight.
 */
function placeInMiddle({ style, offsetWidth, offsetHeight }: HTMLElement): void {
  const free = window.innerHeight - offsetHeight;
  const top = Math.min(Number.parseFloat(style.top) || free / 3, free - margin);
  style.left = `${Math.round((window.innerWidth - offsetWidth) / 2)}px`;
  style.top = `${Math.round(Math.max(margin, top))}px`;
}

/** The buttons below the rows. */
function foot({ store, goal, close }: GoalView): HTMLElement {
  const remove = () => {
    // The page shows it at once, because the details beside the list close, too.
    store.deleteGoal(goal.id);
    close();
    undoToast(store, 'Deleted');
  };
  const openPage = () => {
    close();
    moveToHash(`#${routeText('goal', goal.id)}`);
  };
  const save = makeButton('mini-btn is-main', close, 'Save');
  // The field that is being edited keeps the focus until the click, which then saves it.
  save.addEventListener('mousedown', (event) => event.preventDefault());
  return makeDiv(
    'goal-pop-foot',
    makeButton('mini-btn is-danger', remove, 'Delete'),
    makeButton('mini-btn', openPage, 'Open full page'),
    save,
  );
}

/** Opens the popover with all details of a goal beside the pressed element, or closes it if it is already open. */
export function openGoalPopover(store: PlanStore, goalId: string, anchor?: HTMLElement): void {
  const isToClose = opened?.goalId === goalId || justClosed === goalId;
  closeGoalPopover();
  const current = () => recordById(store.data.goals, goalId);
  if (isToClose || !current()) return;

  const isSheet = matchMedia(sheetQuery).matches;
  const popover = buildElement('section', {
    class: `goal-pop${isSheet ? ' is-sheet' : ''}`,
    role: 'dialog',
    tabIndex: -1,
  });
  const { activeElement, body } = document;
  const focused = activeElement instanceof HTMLElement ? activeElement : body;
  const place = isSheet ? () => {} : anchor?.isConnected ? undefined : () => placeInMiddle(popover);

  effect(popover, () => {
    const goal = current();
    if (!goal) {
      close();
      return;
    }
    popover.ariaLabel = goal.title;
    const view: GoalView = { store, goal, close: () => close() };
    const scrolledTo = popover.querySelector('.goal-pop-body')?.scrollTop ?? 0;
    const rows = makeDiv('goal-pop-body', goalPopoverRows(view));
    setChildren(popover, goalPopoverHead(view), rows, foot(view));
    rows.scrollTop = scrolledTo;
  });
  const close = openFloating({
    element: popover,
    anchor: anchor ?? focused,
    isCovering: isSheet,
    margin,
    place,
    onClosing() {
      const field = document.activeElement;
      // A field is saved when it is left.
      if (field instanceof HTMLElement && popover.contains(field)) field.blur();
    },
    onClose() {
      if (opened === mine) opened = undefined;
      justClosed = goalId;
      afterPointerUp(() => {
        justClosed = undefined;
      });
    },
  });
  const mine: OpenGoal = { goalId, close };
  opened = mine;
  takeEscape(popover, () => {
    const field = document.activeElement;
    const holdsText =
      (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && field.value;
    if (holdsText) leaveFieldFor(popover);
    return Boolean(holdsText);
  });
  popover.focus({ preventScroll: true });
}
