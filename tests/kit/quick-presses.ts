import { drawHeldRows } from '#foundation/ui/redraw.ts';

/** Presses buttons as quickly as a hand can, each where it was at first. The screen is drawn again after each press. */
export async function pressQuickly(...buttons: HTMLElement[]): Promise<void> {
  const places = buttons.map((button) => button.getBoundingClientRect());
  for (const { x, y } of places) {
    const at = { clientX: x + 5, clientY: y + 5, detail: 1, bubbles: true };
    const pressed = document.elementFromPoint(at.clientX, at.clientY);
    for (const type of ['pointerdown', 'pointerup', 'click']) {
      pressed?.dispatchEvent(new PointerEvent(type, at));
    }
    await new Promise((resolve) => setTimeout(resolve));
  }
  // Other presses of tests come without a pointer.
  window.dispatchEvent(new KeyboardEvent('keydown'));
  drawHeldRows();
}
