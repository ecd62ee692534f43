import './note-wall.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { later } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { onLeavePage } from '#shell/cells.ts';

/** How wide cards are, what lies between them, and how many stand side by side at most. */
const narrow = { card: 150, gap: 10, most: 2 };
const wide = { card: 220, gap: 12, most: 5 };
const narrowBelow = 700;

/** So many cards fill any window; the others are drawn as the person comes near them. */
const portion = 24;
const nearPixels = 400;
const farPixels = 1_000_000;
const scrollbarPixels = 20;

// How far a wall was drawn when the page is drawn anew, by its key: whoever has scrolled down stays there.
const drawnBefore = new Map<string, number>();
onLeavePage(() => drawnBefore.clear());

// How wide the last wall was, and in which window: the next one is likely to be as wide.
let lastSeen = { window: 0, wall: 0 };

/** How wide a wall will be about, which only the page knows once the wall stands there. */
function likelyWidth(): number {
  if (lastSeen.window === innerWidth) return lastSeen.wall;
  return isPhoneWidth() ? innerWidth - 32 : Math.max(600, innerWidth - 560);
}

/** The columns that a wall of a width has. */
function noteWallColumns(width: number): number {
  const { card, gap, most } = width < narrowBelow ? narrow : wide;
  return Math.max(1, Math.min(most, Math.floor((width + gap) / (card + gap))));
}

/** About how tall a card is. Measuring would lay the page out once for each of them. */
function estimatedHeight(card: HTMLElement): number {
  const lines = Math.min(8, Math.ceil((card.textContent ?? '').length / 34));
  return 60 + lines * 18 + (card.querySelector('img, canvas') ? 140 : 0);
}

/** What scrolls the wall, or nothing where the whole page does. */
function scrollerOf(element: HTMLElement): HTMLElement | null {
  for (let at = element.parentElement; at && at !== document.body; at = at.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(at).overflowY)) return at;
  }
  return null;
}

/**
 * Cards of different heights on a wall of columns, each put where most room is left. The key tells the walls of a page
 * apart.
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
    // Other columns may make the page so much longer or shorter that its scrollbar comes or goes, and so on for ever.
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
      const element = draw(item);
      if (!element) continue;
      const card = { element, height: estimatedHeight(element) };
      cards.push(card);
      place(card);
    }
    drawn = Math.min(items.length, drawn + count);
    drawnBefore.set(key, drawn);
    // The page is about as long as it will be, so that it can be scrolled back to where it was.
    const height = cards.reduce((sum, card) => sum + card.height, 0);
    const whole = (height / Math.max(1, drawn)) * (items.length / columns.length);
    wall.style.minHeight = drawn < items.length ? `${Math.round(whole)}px` : '';
  };
  deal(likelyWidth());
  drawMore(Math.max(portion, drawnBefore.get(key) ?? 0));

  const drawOn = later(() => drawMore(portion));
  let watcher: IntersectionObserver | undefined;
  const followScrolling = () => {
    // Also when the person has jumped past all that is drawn, and it lies far above.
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
  // Not while sizes are being told: another number of columns changes that of the wall.
  new ResizeObserver(([entry]) => {
    const { width = 0 } = entry?.contentRect ?? {};
    if (width) requestAnimationFrame(() => settle(width));
    // The browser keeps what is watched; a wall that has left the page is let go.
    else if (!wall.isConnected) watcher?.disconnect();
  }).observe(wall);
  return wall;
}
