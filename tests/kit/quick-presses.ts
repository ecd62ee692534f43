import { drawHeldRows } from '#foundation/ui/redraw.ts';
import { buttonsNamed } from './screen.ts';

/**
 * Presses the first two buttons with a name as quickly as a hand can: each where it was at first. The screen is drawn
 * again after each press.
 */
export async function pressFirstTwo(name: string): Promise<void> {
  const places = buttonsNamed(name).map((button) => button.getBoundingClientRect());
  for (const { x, y } of places.slice(0, 2)) {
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
