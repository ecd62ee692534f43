import { isSafari } from '#foundation/is-safari.ts';

/** What scrolls by itself within the page and is scrolled, known from its scroll events. */
const scrolledParts = new Set<Element>();

if (isSafari) {
  const note = ({ target }: Event) => {
    if (target instanceof Element && target.parentElement?.closest('main')) scrolledParts.add(target);
  };
  document.addEventListener('scroll', note, { capture: true, passive: true });
}

/**
 * Reads where the page is scrolled to by `scrollers`, and lists and hours within it. Returns a function that scrolls them
 * there again after a redraw. Safari first lays a page out without its new elements, because their style depends on the
 * page's width, and all of these could be too short for a moment. Other browsers can do without, which is faster.
 */
export function keepScrolledParts(scrollers: readonly Element[]): () => void {
  const scrolled = isSafari ? [...scrollers, ...scrolledParts] : [];
  const places = scrolled.map((part) => [part, part.scrollTop] as const);
  for (const [part, top] of places) if (top === 0) scrolledParts.delete(part);
  return () => {
    for (const [part, top] of places) if (part.scrollTop < top) part.scrollTop = top;
  };
}
