import './note-wall.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { laterInPart } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { onLeavePage } from '#shell/shell-state.ts';

/** The minimum width of cards, the gap between them, in pixels, and the maximum number of columns. */
const narrow = { card: 150, gap: 10, most: 2 };
const wide = { card: 220, gap: 12, most: 5 };
const narrowBelow = 700;

/**
 * How many cards are drawn at a time. This fills any window, and more are drawn when the person scrolls near the end.
 */
const portion = 24;
const nearPixels = 400;
const farPixels = 1_000_000;
const scrollbarPixels = 20;

// How many cards of each wall were drawn before a redraw, by the wall's key. Somebody who has scrolled down then stays
// there.
const drawnBefore = new Map<string, number>();
onLeavePage(() => drawnBefore.clear());

// The widths of the last wall and of the window that it was in. The next wall is probably as wide.
let lastSeen = { window: 0, wall: 0 };

/** Estimates the width of a wall. The real one is only known when the wall is on the page. */
function likelyWidth(): number {
  if (lastSeen.window === innerWidth) return lastSeen.wall;
  return isPhoneWidth() ? innerWidth - 32 : Math.max(600, innerWidth - 560);
}

/** The number of columns of a wall with this width. */
function noteWallColumns(width: number): number {
  const { card, gap, most } = width < narrowBelow ? narrow : wide;
  return Math.max(1, Math.min(most, Math.floor((width + gap) / (card + gap))));
}

/** Estimates the height of a card. Measuring would force a layout for each card. */
function estimatedHeight(card: HTMLElement): number {
  const lines = Math.min(8, Math.ceil((card.textContent ?? '').length / 34));
  return 60 + lines * 18 + (card.querySelector('img, canvas') ? 140 : 0);
}

/** The element in which a wall scrolls, or null if the whole page scrolls. */
function scrollerOf(element: HTMLElement): HTMLElement | null {
  for (let at = element.parentElement; at && at !== document.body; at = at.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(at).overflowY)) return at;
  }
  return null;
}

/**
 * A wall of cards with different heights in several columns. Each card goes to the shortest column. The key identifies
 * the wall if a page has several.
 */
export function renderNoteWall<Item>(
  key: string,
  items: readonly Item[],
  draw: (item: Item) => HTMLElement | undefined,
): HTMLElement {
  const wall = makeDiv('note-wall');
  const cards: { element: HTMLElement; height: number }[] = [];
  let columns: { element: HTMLElement; height: number }[] = [];
  let drawn = 0;

  const place = (card: (typeof cards)[number]) => {
    const lowest = columns.reduce((a, b) => (b.height < a.height ? b : a));
    lowest.element.append(card.element);
    lowest.height += card.height;
  };
  let dealtWidth = 0;
  const deal = (width: number) => {
    // Small differences are ignored: with other columns the page can become longer or shorter, so that its scrollbar
    // appears or disappears, which changes the width again, and so on.
    if (Math.abs(width - dealtWidth) <= scrollbarPixels) return;
    dealtWidth = width;
    const count = noteWallColumns(width);
    if (count === columns.length) return;
    columns = Array.from({ length: count }, () => ({ element: makeDiv('note-wall-col'), height: 0 }));
    cards.forEach(place);
    wall.replaceChildren(...columns.map(({ element }) => element));
  };
  const drawMore = (count: number) => {
    for (const item of items.slice(drawn, drawn + count)) {
      const drawnItem = draw(item);
      if (!drawnItem) continue;
      // In an element of its own, because a card may be redrawn alone, and that replaces it.
      const card = { element: makeDiv('', drawnItem), height: estimatedHeight(drawnItem) };
      cards.push(card);
      place(card);
    }
    drawn = Math.min(items.length, drawn + count);
    drawnBefore.set(key, drawn);
    // The wall gets its estimated final height at once, so that the page can be scrolled back to its previous position.
    const height = cards.reduce((sum, card) => sum + card.height, 0);
    const whole = (height / Math.max(1, drawn)) * (items.length / columns.length);
    wall.style.minHeight = drawn < items.length ? `${Math.round(whole)}px` : '';
  };
  deal(likelyWidth());
  drawMore(Math.max(portion, drawnBefore.get(key) ?? 0));

  const drawOn = laterInPart(() => drawMore(portion));
  let watcher: IntersectionObserver | undefined;
  const followScrolling = () => {
    // The margin above is large, so that this also works after somebody has jumped far beyond the drawn cards.
    const near = { root: scrollerOf(wall), rootMargin: `${farPixels}px 0px ${nearPixels}px` };
    watcher = new IntersectionObserver((entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
      watcher?.disconnect();
      drawOn();
      watchLast();
    }, near);
    const watchLast = () => {
      const last = cards.at(-1);
      if (last && drawn < items.length) watcher?.observe(last.element);
    };
    watchLast();
  };
  let isFollowing = false;
  const settle = (width: number) => {
    if (!wall.isConnected) return;
    lastSeen = { window: innerWidth, wall: width };
    deal(width);
    if (!isFollowing && drawn < items.length) followScrolling();
    isFollowing = true;
  };
  // In the next frame, because changing the columns changes the observed size, which isn't allowed within the callback.
  new ResizeObserver(([entry]) => {
    const { width = 0 } = entry?.contentRect ?? {};
    if (width) requestAnimationFrame(() => settle(width));
    // Otherwise the browser would keep the observed wall in memory after it was removed.
    else if (!wall.isConnected) watcher?.disconnect();
  }).observe(wall);
  return wall;
}
