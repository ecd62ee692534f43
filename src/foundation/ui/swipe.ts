import './swipe.css';
import { makeDiv } from './element.ts';
import { drawNow } from './redraw.ts';

/** The action that is run by swiping a row. */
export interface SwipeAction {
  label: string;
  /** The style of the hint: "go" for actions that go ahead with the item, "stop" for those that remove it. */
  tone: string;
  run: () => void;
}

/** How far a finger must move before it is clear whether it swipes or scrolls, in pixels. */
export const swipeLockPx = 10;

/** How far a row must be swiped to run its action, in pixels. */
export function swipeArmDistance(row: HTMLElement): number {
  return Math.min(96, Math.max(56, row.offsetWidth / 3));
}

/** Whether an element is inside something that scrolls sideways, because swiping then scrolls. */
export function inHorizontalScroller(element: HTMLElement): boolean {
  for (let at = element.parentElement; at && at !== document.body; at = at.parentElement) {
    const overflow = getComputedStyle(at).overflowX;
    if (at.scrollWidth > at.clientWidth + 1 && (overflow === 'auto' || overflow === 'scroll')) return true;
  }
  return false;
}

/** Adds an action to a row for swiping to the left, to the right, or both. */
export function makeSwipeable<Row extends HTMLElement>(
  row: Row,
  actions: { left?: SwipeAction | undefined; right?: SwipeAction | undefined },
): Row {
  if (!actions.left && !actions.right) return row;
  // Created on the first swipe, because most rows are never swiped.
  let hint: HTMLElement | undefined;
  const makeHint = () => {
    const made = makeDiv('swipe-hint');
    made.setAttribute('aria-hidden', 'true');
    return made;
  };
  let start: { x: number; y: number } | undefined;
  let isSideways = false;
  let armed: SwipeAction | undefined;

  const putBack = () => {
    start = undefined;
    armed = undefined;
    row.style.transition = '';
    row.style.transform = '';
    row.classList.remove('is-swiped');
    hint?.remove();
  };

  row.addEventListener(
    'touchstart',
    (event) => {
      const touch = event.touches[0];
      if (event.touches.length > 1 || !touch || inHorizontalScroller(row)) {
        if (start) putBack();
        return;
      }
      start = { x: touch.clientX, y: touch.clientY };
      isSideways = false;
      armed = undefined;
      row.style.transition = 'none';
    },
    { passive: true },
  );

  row.addEventListener(
    'touchmove',
    (event) => {
      const touch = event.touches[0];
      if (!start || !touch) return;
      const across = touch.clientX - start.x;
      const down = touch.clientY - start.y;
      if (!isSideways) {
        if (Math.max(Math.abs(across), Math.abs(down)) < swipeLockPx) return;
        if (Math.abs(across) <= Math.abs(down)) {
          putBack();
          return;
        }
        isSideways = true;
      }
      const side = across > 0 ? 'right' : 'left';
      const action = actions[side];
      if (!action) {
        armed = undefined;
        row.style.transform = '';
        hint?.remove();
        return;
      }
      if (event.cancelable) event.preventDefault();
      armed = Math.abs(across) >= swipeArmDistance(row) ? action : undefined;
      row.classList.add('is-swiped');
      row.style.transform = `translateX(${across}px)`;
      hint ??= makeHint();
      hint.className = `swipe-hint is-${side} tone-${action.tone}${armed ? ' is-armed' : ''}`;
      hint.style.width = `${Math.abs(across)}px`;
      hint.textContent = action.label;
      if (!hint.isConnected) row.append(hint);
    },
    { passive: false },
  );

  row.addEventListener('touchend', () => {
    if (!start) return;
    const action = armed;
    if (!action) {
      putBack();
      return;
    }
    start = undefined;
    const width = row.offsetWidth;
    row.style.transition = 'transform 0.16s';
    row.style.transform = `translateX(${action === actions.right ? width : -width}px)`;
    setTimeout(() => {
      action.run();
      // The swipe is over, so nothing else tells that the person waits for the result.
      drawNow();
      // If the row is still there, it moves back into place.
      if (row.isConnected) putBack();
    }, 140);
  });
  row.addEventListener('touchcancel', () => {
    if (start) putBack();
  });
  return row;
}
