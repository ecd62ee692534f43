import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { registerScrollKeeper } from '#shell/layers.ts';

/** Selects the elements in which a grid scrolls by itself. Every scrolling box around a grid needs this class. */
const scrollers = '.tg-scroll';

/** The scroll positions of all grids within an element, in order. */
export function saveGridScrolls(container: HTMLElement): number[] {
  return [...container.querySelectorAll(scrollers)].map(({ scrollTop }) => scrollTop);
}

/**
 * The scroll position at which the current time is visible, with some room above it. Undefined if today isn't shown.
 */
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
/** The day on which a box was drawn last, and the first day that it showed. */
const drawn = new WeakMap<Element, { today: DayKey; first: DayKey | undefined }>();

/** The horizontal scroll position at which today is the first visible day. */
const todayScrollLeft = (scroller: HTMLElement) =>
  scroller.querySelector<HTMLElement>('.tg-day.is-today')?.offsetLeft ?? 0;

/**
 * A box in which a grid scrolls by itself. It starts at the current time and keeps its position through redraws. On a
 * new day it starts at the current time again, because otherwise the morning would show the hours of last evening.
 * Another week starts with its first day, which would otherwise be out of sight if today is late in this one.
 */
export function scrollingGrid(grid: HTMLElement): HTMLElement {
  const box = standingDiv('tg-scroll', [grid], (made) =>
    made.addEventListener('scroll', () =>
      seenPlaces.set(made, { top: made.scrollTop, left: made.scrollLeft }),
    ),
  );
  const { parentElement } = box;
  const now = { today: todayKey(), first: grid.querySelector<HTMLElement>('.tg-day')?.dataset.date };
  const before = drawn.get(box) ?? now;
  drawn.set(box, now);
  const isNewDay = before.today !== now.today;
  const areOtherDays = before.first !== now.first;
  // Elements that are moved on the page lose their scroll position.
  queueMicrotask(() => {
    if (box.parentElement === parentElement && !isNewDay && !areOtherDays) return;
    const seen = isNewDay ? undefined : seenPlaces.get(box);
    box.scrollTop = seen?.top ?? nowScrollTop(box) ?? 0;
    box.scrollLeft = (areOtherDays ? undefined : seen?.left) ?? todayScrollLeft(box);
  });
  return box;
}

/**
 * Scrolls the grids in an element to their previous positions, or to the current time if the person has just opened the
 * page. On a wide screen, the page itself scrolls there as well if its own grid is taller than the window.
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
  // On a phone, a page starts at its top, because the bar there disappears when scrolling.
  if (!toNow || page === document.documentElement) return;
  const isOwnGrid = container.querySelector(`.tg:not(${scrollers} *)`) !== null;
  if (!isOwnGrid || page.scrollHeight <= page.clientHeight + 4) return;
  page.scrollTop = nowScrollTop(page, page.clientHeight * 0.4) ?? page.scrollTop;
}

/** The element that scrolls the whole page. On a phone, this is the document. */
function pageScroller(main: HTMLElement): HTMLElement {
  return document.documentElement.classList.contains('is-phone') ? document.documentElement : main;
}

/** Scrolls to the start of a page after its content was replaced. Grids start at the current time. */
export function scrollToBeginning(main: HTMLElement): void {
  const page = pageScroller(main);
  page.scrollTop = 0;
  placeGridScrolls(main, page, true);
}

registerScrollKeeper<number[] | undefined>({
  // If the grid wasn't there yet because the page was still loading, it starts at the current time.
  read: (root) => (root.querySelector('.tg') ? saveGridScrolls(root) : undefined),
  place: (root, places) => placeGridScrolls(root, pageScroller(root), places === undefined, places),
});
