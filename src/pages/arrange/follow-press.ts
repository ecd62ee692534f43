import { keepMenuClosed } from '#foundation/ui/pointer-press.ts';

/**
 * Follows the pointer of a press until it ends, even if a redraw removes the pressed element. `onEnd` is told whether
 * the pointer was released, as opposed to being cancelled by the browser.
 */
export function followPress(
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
  keepMenuClosed(ending.signal);
}
