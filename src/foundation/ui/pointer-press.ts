let isPointerDown = false;
let dragStart: DragEvent | undefined;
const waiting = new Set<() => void>();

function runWaiting(): void {
  const actions = [...waiting];
  waiting.clear();
  for (const action of actions) action();
}

/** Runs the waiting actions, unless the next press has already started. In that case its end will run them. */
function runWaitingUnlessPressed(): void {
  if (!isPointerDown) runWaiting();
}

function onPress(event: MouseEvent): void {
  // Other buttons are ignored, because their release may never be reported: the browser's own context menu consumes it.
  if (event.button !== 0) return;
  isPointerDown = true;
  dragStart = undefined;
  if (event.type === 'pointerdown') holdPressBelow();
}

/**
 * Buttons that have just come over something (`press-below`) don't begin to take presses in the middle of one. It would
 * end on another control than it began on, and so do nothing.
 */
function holdPressBelow(): void {
  for (const wait of document.getAnimations()) {
    if (!(wait instanceof CSSAnimation && wait.animationName === 'press-below')) continue;
    wait.pause();
    afterPointerUp(() => wait.play());
  }
}

function onRelease(): void {
  if (!isPointerDown) return;
  isPointerDown = false;
  // In a new task, so that the click of this press comes first.
  setTimeout(runWaitingUnlessPressed);
}

/**
 * A press that opened a drop-down menu lasts until the menu closes, because a redraw would close it. Firefox reports the
 * end of the press already before, but only as a mouse event.
 */
function onUp({ type, target }: Event): void {
  if (type !== 'mouseup' || !(target instanceof HTMLSelectElement)) onRelease();
}

/** The press that closes a drop-down menu may not be reported, but the choice is, and so is a key. */
function onMenuClosed({ target }: Event): void {
  if (target instanceof HTMLSelectElement) onRelease();
}

function onDragStart(event: DragEvent): void {
  dragStart = event;
}

/**
 * When a press turns into a native drag, most browsers cancel the pointer, although the drag goes on until the drop. A
 * redraw would remove the dragged element or the drop target, so the press only ends with the drag.
 */
function onCancel(): void {
  if (!dragStart || dragStart.defaultPrevented) onRelease();
}

function onMove(event: PointerEvent): void {
  // If the dragged element has been removed, there is no `dragend`. But then the pointer moves again without a pressed
  // button.
  if (dragStart && event.buttons === 0) onRelease();
  // Safari takes the mouse for still pressed after a native drag, and only reports that the next press has changed its
  // buttons. Everything that begins with a press would wait for another one.
  const isPress = event.button === 0 && event.buttons === 1;
  if (isPress) event.target?.dispatchEvent(new PointerEvent('pointerdown', event));
}

if (typeof document !== 'undefined') {
  // After a touch, the browser also fires mouse events, and only then moves the focus. So these start and end a press,
  // too.
  for (const type of ['pointerdown', 'mousedown'] as const) document.addEventListener(type, onPress, true);
  for (const type of ['pointerup', 'mouseup', 'drop', 'dragend'] as const) {
    document.addEventListener(type, onUp, true);
  }
  for (const type of ['change', 'keyup'] as const) document.addEventListener(type, onMenuClosed, true);
  document.addEventListener('pointercancel', onCancel, true);
  document.addEventListener('pointermove', onMove, true);
  document.addEventListener('dragstart', onDragStart, true);
}

/** Whether the person is in the middle of a press. On a touch screen, that is when a tap moves the focus. */
export const isPressing = (): boolean => isPointerDown;

const typedIn = 'textarea, input:not([type="checkbox"], [type="radio"], [type="range"], [type="color"])';

/** Whether the event that is being handled comes from the focus moving from a field to another control. */
export function isLeavingField(): boolean {
  // Only this global says which event is being handled.
  const { event } = globalThis;
  // Events that were dispatched by code don't move the focus.
  if (!event?.isTrusted) return false;
  if (event.type === 'blur' || event.type === 'focusout') return true;
  return event.type === 'change' && event.target instanceof Element && event.target.matches(typedIn);
}

/**
 * Runs an action as soon as it doesn't disturb the person: at once, or else after the current press with its click, and
 * after the focus has moved. A redraw in the middle would remove what is being pressed or focused. An action that is
 * already waiting runs only once.
 */
export function afterPointerUp(action: () => void): void {
  if (isPointerDown) waiting.add(action);
  else if (isLeavingField()) {
    waiting.add(action);
    setTimeout(runWaitingUnlessPressed);
  } else action();
}

/**
 * Runs an action after the click that follows the release of a press. On a busy page the next press may start before a
 * timer runs, so that ends the waiting, too.
 */
export function afterClickOfRelease(action: () => void): void {
  const isOver = new AbortController();
  const end = () => {
    if (isOver.signal.aborted) return;
    isOver.abort();
    action();
  };
  window.addEventListener('pointerdown', end, { capture: true, signal: isOver.signal });
  setTimeout(end);
}

/**
 * Calls back when the person presses outside the window that is on a scrim. A press that starts or ends within the
 * window doesn't count, for example when selecting text.
 */
export function onPressBeside(scrim: HTMLElement, action: () => void): void {
  let isPressBeside = false;
  scrim.addEventListener('pointerdown', (event) => {
    isPressBeside = event.target === scrim;
  });
  scrim.addEventListener('pointerup', (event) => {
    isPressBeside &&= event.target === scrim;
  });
  // The field in the window keeps the focus until it is clear that this is a press outside.
  scrim.addEventListener('mousedown', (event) => {
    if (event.target === scrim) event.preventDefault();
  });
  scrim.addEventListener('click', (event) => {
    if (event.target === scrim && isPressBeside) action();
  });
}

/**
 * Keeps the browser's menu closed until a press is over. While a finger rests, some browsers would open it, and cancel
 * the press.
 */
export function keepMenuClosed(signal: AbortSignal): void {
  window.addEventListener('contextmenu', (event) => event.preventDefault(), { capture: true, signal });
}

/** The elements that do something when they are pressed. */
export const controls =
  'a, button, input, select, textarea, label, summary, [contenteditable="true"], [role="button"]';

/**
 * Ends the current press without a click, unless the pointer is over a control. Used when the press has already done
 * something, such as closing a menu.
 */
export function endPressHere({ target }: Event): void {
  if (!(target instanceof Element && target.closest(controls))) endPress();
}

/** Ends the current press without a click. */
export function endPress(): void {
  if (!isPointerDown) return;
  const isOver = new AbortController();
  const keep = (event: MouseEvent) => {
    // A click with detail 0 comes from a key or from code, not from this press.
    if (event.detail === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const listening = { capture: true, signal: isOver.signal };
  window.addEventListener('click', keep, listening);
  // On a busy page, the next press may start before a waiting action runs.
  window.addEventListener('pointerdown', () => isOver.abort(), listening);
  // After a touch, the click comes a moment later than the release.
  afterPointerUp(() => setTimeout(() => isOver.abort(), 300));
}
