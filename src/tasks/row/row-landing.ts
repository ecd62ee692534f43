import { isFocusSeen, keepFocus, showFocus } from '#foundation/ui/focus.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';

const landMs = 380;
const farthestPx = 1_500;
/** How far below the window rows can be that come into sight. */
const comingPx = 300;
/** The longest delay until an animation starts. */
const startMs = 50;
/**
 * How long the animation continues after the row has arrived. Cancelling it during this time costs one frame, but
 * letting it end would cost three.
 */
const lingerMs = 300;

/** The places of tasks, by their record. */
type Places = Map<string | undefined, number[]>;

const topOf = (row: HTMLElement) => row.getBoundingClientRect().top;

/** Where the tasks are that can move when some rows do: those in sight in the same lists. A task can be in several. */
function placesAround(rows: ReadonlySet<Element>): Places {
  const places: Places = new Map();
  for (const list of new Set([...rows].map((row) => row.closest('.task-rows') ?? row.parentElement))) {
    for (const row of list?.querySelectorAll<HTMLElement>('.task') ?? []) {
      const top = topOf(row);
      if (top > innerHeight + comingPx) break;
      const { record } = row.dataset;
      places.set(record, [...(places.get(record) ?? []), top]);
    }
  }
  return places;
}

/** Animates a row from `way` pixels below its place. */
function glideFrom(way: number, row: HTMLElement): Animation {
  const duration = landMs + lingerMs;
  const steps = [
    { transform: `translateY(${way}px)`, easing: 'cubic-bezier(.2, .8, .2, 1)' },
    { transform: 'none', offset: landMs / duration },
    { transform: 'none' },
  ];
  return row.animate(steps, { duration });
}

/**
 * Draws a change that moves some rows, and animates the tasks from their old places. The page is only drawn once for
 * this, because the compositor does the rest.
 */
export function landRows(rows: ReadonlySet<Element>, draw: () => void): void {
  const wasFocusSeen = isFocusSeen();
  const before: Places = prefersReducedMotion() ? new Map() : placesAround(rows);
  const land = () => {
    // All places are measured before the first animation starts. Otherwise, each measurement would force a new layout.
    const moved = [...document.querySelectorAll<HTMLElement>('main .task')].flatMap((row) => {
      const tops = before.get(row.dataset.record);
      if (!tops) return [];
      const top = topOf(row);
      // The row may have been redrawn.
      const [way = 0] = tops.map((each) => each - top).sort((one, other) => Math.abs(one) - Math.abs(other));
      const isSeen = Math.min(top, top + way) < innerHeight;
      return isSeen && Math.abs(way) >= 1 && Math.abs(way) <= farthestPx ? { row, way } : [];
    });
    // The focus is moved first, while the measured layout is still valid.
    queueMicrotask(() => {
      const movements = moved.map(({ row, way }) => glideFrom(way, row));
      setTimeout(() => {
        for (const movement of movements) movement.cancel();
        // The focus ring is only shown now, because the focused row has just arrived.
        if (wasFocusSeen) showFocus();
      }, landMs + startMs);
    });
  };
  const run = () => {
    draw();
    queueMicrotask(land);
  };
  // The focus is moved before its row is removed. Otherwise the browser would recalculate all styles in the middle of
  // the redraw.
  const { activeElement } = document;
  const isWithin = [...rows].some((row) => row.contains(activeElement));
  const around = isWithin && activeElement?.closest<HTMLElement>('main, [role="dialog"]');
  if (around) keepFocus(around, run);
  else run();
}
