import { makeDiv } from '#foundation/ui/element.ts';

/** Keeps the place of what a file registers, and has the page drawn anew once that is there. */
export function placeFor(load: () => Promise<unknown>, rerender: () => void): HTMLElement {
  void load().then(rerender);
  return makeDiv('view');
}
