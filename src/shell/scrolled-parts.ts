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
 * Reads where lists and hours within the page are scrolled to. Returns a function that scrolls them there again after a
 * redraw: Safari first lays them out without their new elements, and they could have been too short for a moment.
 */
export function keepScrolledParts(): () => void {
  const places = [...scrolledParts].map((part) => [part, part.scrollTop] as const);
  for (const [part, top] of places) if (top === 0) scrolledParts.delete(part);
  return () => {
    for (const [part, top] of places) if (part.scrollTop < top) part.scrollTop = top;
  };
}
