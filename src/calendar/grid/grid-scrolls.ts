import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { registerScrollKeeper } from '#shell/layers.ts';

/** What scrolls a grid of hours within a page; whoever puts a grid into a box that scrolls names it so. */
const scrollers = '.tg-scroll';

/** The places to which the grids in an element are scrolled, in their order. */
export function saveGridScrolls(container: HTMLElement): number[] {
  return [...container.querySelectorAll(scrollers)].map(({ scrollTop }) => scrollTop);
}

/** Where a scroller stands when the present time is in sight, with some room before it; nothing on other days. */
export function nowScrollTop(scroller: HTMLElement, lead?: number): number | undefined {
  const line = scroller.querySelector('.tg-now:not([hidden])');
  if (!line) return undefined;
  const hour = scroller.querySelector('.tg-hour:not(.is-night)') ?? scroller.querySelector('.tg-hour');
  const room = lead ?? hour?.getBoundingClientRect().height ?? 44;
  const covered = scroller.querySelector('.tg-top')?.getBoundingClientRect().height ?? 0;
  const offset = line.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
  return Math.max(0, Math.round(offset - room - covered));
}

const seenPlaces = new WeakMap<Element, { top: number; left: number }>();
const drawnOn = new WeakMap<Element, DayKey>();

/** How far a scroller stands to the side when today is its first day in sight. */
const todayScrollLeft = (scroller: HTMLElement) =>
  scroller.querySelector<HTMLElement>('.tg-day.is-today')?.offsetLeft ?? 0;

/**
 * A box in which a grid scrolls by itself. It begins at the present time, and stays where it is through redraws; when it
 * was left open overnight it begins anew, or the morning would show the evening.
 */
export function scrollingGrid(grid: HTMLElement): HTMLElement {
  const box = standingDiv('tg-scroll', [grid], (made) =>
    made.addEventListener('scroll', () =>
      seenPlaces.set(made, { top: made.scrollTop, left: made.scrollLeft }),
    ),
  );
  const { parentElement } = box;
  const today = todayKey();
  const isNewDay = (drawnOn.get(box) ?? today) !== today;
  drawnOn.set(box, today);
  // What is put somewhere else on the page is scrolled back to its beginning.
  queueMicrotask(() => {
    if (box.parentElement === parentElement && !isNewDay) return;
    const seen = isNewDay ? undefined : seenPlaces.get(box);
    box.scrollTop = seen?.top ?? nowScrollTop(box) ?? 0;
    box.scrollLeft = seen?.left ?? todayScrollLeft(box);
  });
  return box;
}

/**
 * Scrolls the grids in an element to where they were, or to the present time when the person has just come to them. On a
 * wide screen the page itself then goes there too if its own grid is taller than it.
 */
export function placeGridScrolls(
  container: HTMLElement,
  page: HTMLElement,
  toNow: boolean,
  saved: readonly number[] = [],
): void {
  container.querySelectorAll<HTMLElement>(scrollers).forEach((scroller, index) => {
    const place = toNow ? undefined : saved[index];
    scroller.scrollTop = place ?? nowScrollTop(scroller) ?? scroller.scrollTop;
  });
  // On a phone a page begins at its top: the bar there goes out of sight with scrolling.
  if (!toNow || page === document.documentElement) return;
  const isOwnGrid = container.querySelector(`.tg:not(${scrollers} *)`) !== null;
  if (!isOwnGrid || page.scrollHeight <= page.clientHeight + 4) return;
  page.scrollTop = nowScrollTop(page, page.clientHeight * 0.4) ?? page.scrollTop;
}

/** What scrolls the whole page: on a phone that is the document. */
function pageScroller(main: HTMLElement): HTMLElement {
  return document.documentElement.classList.contains('is-phone') ? document.documentElement : main;
}

/** Shows a page from where it begins, after something else has come to stand in it: a grid of hours at the present time. */
export function scrollToBeginning(main: HTMLElement): void {
  const page = pageScroller(main);
  page.scrollTop = 0;
  placeGridScrolls(main, page, true);
}

registerScrollKeeper<number[] | undefined>({
  // A grid that was not there yet, because its page has only now loaded, begins at the present time.
  read: (root) => (root.querySelector('.tg') ? saveGridScrolls(root) : undefined),
  place: (root, places) => placeGridScrolls(root, pageScroller(root), places === undefined, places),
});
