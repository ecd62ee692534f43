let isPointerDown = false;
const waiting = new Set<() => void>();

function onPress(event: PointerEvent): void {
  // The release of another button may never be told: the system's own menu takes it.
  if (event.button === 0) isPointerDown = true;
}

function onRelease(): void {
  if (!isPointerDown) return;
  isPointerDown = false;
  // On the next task: the click that belongs to the press comes first.
  setTimeout(() => {
    const actions = [...waiting];
    waiting.clear();
    for (const action of actions) action();
  });
}

if (typeof document !== 'undefined') {
  document.addEventListener('pointerdown', onPress, true);
  document.addEventListener('pointerup', onRelease, true);
  document.addEventListener('pointercancel', onRelease, true);
}

/**
 * Runs an action now, or once the pointer press that is going on has ended, click included: a redraw in the
 * middle of a press would take away what is being pressed. An action that waits already waits once.
 */
export function afterPointerUp(action: () => void): void {
  if (isPointerDown) waiting.add(action);
  else action();
}

/**
 * Calls back when the person presses beside the window that lies on a scrim. A press that begins in the window, as in
 * marking its text, or ends there, is none.
 */
export function onPressBeside(scrim: HTMLElement, action: () => void): void {
  let isPressBeside = false;
  scrim.addEventListener('pointerdown', (event) => {
    isPressBeside = event.target === scrim;
  });
  scrim.addEventListener('pointerup', (event) => {
    isPressBeside &&= event.target === scrim;
  });
  scrim.addEventListener('click', (event) => {
    if (event.target === scrim && isPressBeside) action();
  });
}

const controls =
  'a, button, input, select, textarea, label, summary, [contenteditable="true"], [role="button"]';

/**
 * Ends the press that is going on with what it has done by now: what lies under the pointer is not pressed too,
 * unless it is a control.
 */
export function endPressHere({ target }: Event): void {
  if (!isPointerDown || (target instanceof Element && target.closest(controls))) return;
  const isOver = new AbortController();
  const keep = (event: MouseEvent) => {
    // A key has clicked, or the program.
    if (event.detail === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('click', keep, { capture: true, signal: isOver.signal });
  afterPointerUp(() => isOver.abort());
}
