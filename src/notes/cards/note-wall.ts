import './note-wall.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';

/** How wide cards are, what lies between them, and how many stand side by side at most. */
const narrow = { card: 150, gap: 10, most: 2 };
const wide = { card: 220, gap: 12, most: 5 };
const narrowBelow = 700;

/** The columns that a wall of a width has. */
export function noteWallColumns(width: number): number {
  const { card, gap, most } = width < narrowBelow ? narrow : wide;
  return Math.max(1, Math.min(most, Math.floor((width + gap) / (card + gap))));
}

/** About how tall a card is. Measuring would lay the page out once for each of them. */
function estimatedHeight(card: HTMLElement): number {
  const lines = Math.min(8, Math.ceil((card.textContent ?? '').length / 34));
  return 60 + lines * 18 + (card.querySelector('img') ? 140 : 0);
}

/** Cards of different heights on a wall of columns, each put where most room is left. */
export function renderNoteWall(cards: readonly HTMLElement[]): HTMLElement {
  const wall = makeDiv('note-wall');
  let dealt = 0;
  const deal = (width: number) => {
    const count = noteWallColumns(width);
    if (count === dealt) return;
    dealt = count;
    const columns = Array.from({ length: count }, () => ({ element: makeDiv('note-wall-col'), height: 0 }));
    for (const card of cards) {
      const lowest = columns.reduce((a, b) => (b.height < a.height ? b : a));
      lowest.element.append(card);
      lowest.height += estimatedHeight(card);
    }
    wall.replaceChildren(...columns.map(({ element }) => element));
  };
  // Until the wall stands on the page, the window tells how wide it will be about.
  deal(isPhoneWidth() ? innerWidth - 32 : Math.max(600, innerWidth - 560));
  new ResizeObserver(([entry]) => {
    if (entry?.contentRect.width) deal(entry.contentRect.width);
  }).observe(wall);
  return wall;
}
