import { makeDiv } from '#foundation/ui/element.ts';
import { follow } from '#foundation/ui/following.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';

/**
 * Keeps the place of what a file registers, and has the page drawn anew once that is there: not in the middle of a press
 * or a drag, whose element would go.
 */
export function placeFor(load: () => Promise<unknown>): HTMLElement {
  void load().then(() => afterPointerUp(follow));
  return makeDiv('view');
}
