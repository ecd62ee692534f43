/**
 * Follows the pointer of a press until that ends, even when a redraw takes away what was pressed. Told at the end is
 * whether the press was let go, not taken away by the browser.
 */
export function followPointer(
  press: PointerEvent,
  onMove: (event: PointerEvent) => void,
  onEnd: (wasReleased: boolean) => void,
): void {
  const ending = new AbortController();
  const listen = (type: 'pointermove' | 'pointerup' | 'pointercancel', run: (event: PointerEvent) => void) =>
    window.addEventListener(
      type,
      (event) => {
        if (event.pointerId === press.pointerId) run(event);
      },
      { signal: ending.signal },
    );
  listen('pointermove', onMove);
  for (const type of ['pointerup', 'pointercancel'] as const) {
    listen(type, () => {
      ending.abort();
      onEnd(type === 'pointerup');
    });
  }
}
