import { surroundings } from '#foundation/reads.ts';
import { makeDiv } from '#foundation/ui/element.ts';

/** Keeps the place of what a file registers, and has the page drawn anew once that is there. */
export function placeFor(load: () => Promise<unknown>): HTMLElement {
  void load().then(() => surroundings.note());
  return makeDiv('view');
}
