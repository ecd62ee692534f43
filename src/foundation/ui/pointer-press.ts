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
