import './swipe.css';
import { makeDiv } from './element.ts';

/** What a swipe of a row does. */
export interface SwipeAction {
  label: string;
  /** A word for the style: "go" for what moves on, "stop" for what removes. */
  tone: string;
  run: () => void;
}

/** How far a finger must move, in pixels, before it is judged to go sideways or along the page. */
export const swipeLockPx = 10;

/** How far a row must travel, in pixels, for its action to run when the finger leaves. */
export function swipeArmDistance(row: HTMLElement): number {
  return Math.min(96, Math.max(56, row.offsetWidth / 3));
}

/** Whether something around an element scrolls sideways: a swipe is then meant for that. */
export function inHorizontalScroller(element: HTMLElement): boolean {
  for (let at = element.parentElement; at && at !== document.body; at = at.parentElement) {
    const overflow = getComputedStyle(at).overflowX;
    if (at.scrollWidth > at.clientWidth + 1 && (overflow === 'auto' || overflow === 'scroll')) return true;
  }
  return false;
}

/** Gives a row an action for a swipe to the left, to the right, or both. */
export function makeSwipeable<Row extends HTMLElement>(
  row: Row,
  actions: { left?: SwipeAction | undefined; right?: SwipeAction | undefined },
): Row {
  if (!actions.left && !actions.right) return row;
  // Most rows are never swiped.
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
      // As a rule the action redrew the list; a row that is still there was not meant to go.
      if (row.isConnected) putBack();
    }, 140);
  });
  row.addEventListener('touchcancel', () => {
    if (start) putBack();
  });
  return row;
}
