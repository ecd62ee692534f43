import { makeDiv } from '#foundation/ui/element.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';

/**
 * Keeps the place of what a file registers, and has the page drawn anew once that is there: not in the middle of a press
 * or a drag, whose element would go.
 */
export function placeFor(load: () => Promise<unknown>, rerender: () => void): HTMLElement {
  void load().then(() => afterPointerUp(rerender));
  return makeDiv('view');
}
