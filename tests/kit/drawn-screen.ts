import { effect, placeChildren } from '#foundation/ui/parts.ts';

/**
 * Draws something as the shell draws a page, in parts that follow the plan. Returns a function that draws all of it
 * again.
 */
export function showInParts(root: HTMLElement, draw: () => HTMLElement): () => void {
  root.style.container = 'page / inline-size';
  // A place of its own, which is removed when the next test shows something.
  const place = document.createElement('div');
  place.style.display = 'contents';
  root.replaceChildren(place);
  return effect(place, () => placeChildren(place, [draw()]));
}
