import { keepFilled, placeChildren } from '#foundation/ui/parts.ts';

/** Draws something as the shell draws a page, in parts that follow the plan, and gives what draws it anew. */
export function showInParts(root: HTMLElement, draw: () => HTMLElement): () => void {
  // One of its own, which goes with what the next test shows.
  const place = document.createElement('div');
  place.style.display = 'contents';
  root.replaceChildren(place);
  return keepFilled(place, () => placeChildren(place, [draw()]));
}
