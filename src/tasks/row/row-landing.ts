import { isFocusSeen, keepFocus, showFocus } from '#foundation/ui/focus.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';

const landMs = 380;
const farthestPx = 1_500;
const mostRows = 300;
/** The longest delay until an animation starts. */
const startMs = 50;
/**
 * How long the animation continues after the row has arrived. Cancelling it during this time costs one frame, but
 * letting it end would cost three.
 */
const lingerMs = 300;

interface Place {
  row: HTMLElement;
  record: string | undefined;
  top: number;
}

function placesOfTasks(): Place[] {
  const rows = [...document.querySelectorAll<HTMLElement>('main .task')].slice(0, mostRows);
  return rows.map((row) => ({ row, record: row.dataset.record, top: row.getBoundingClientRect().top }));
}

/** How far below its place a row was before. It may have been redrawn, and its task can be in several lists. */
function wayOf({ record, top }: Place, before: readonly Place[]): number {
  const ways = before.flatMap((each) => (each.record === record ? each.top - top : []));
  return ways.sort((one, other) => Math.abs(one) - Math.abs(other))[0] ?? 0;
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
 * Runs a change that moves tasks, and animates them from their old places. The page is only drawn once for this, because
 * the compositor does the rest.
 */
export function landRows(change: () => void): void {
  const wasFocusSeen = isFocusSeen();
  const before = prefersReducedMotion() ? [] : placesOfTasks();
  const land = () => {
    // All places are measured before the first animation starts. Otherwise, each measurement would force a new layout.
    const moved = placesOfTasks().flatMap((place) => {
      const way = wayOf(place, before);
      const isSeen = Math.min(place.top, place.top + way) < innerHeight;
      return isSeen && Math.abs(way) >= 1 && Math.abs(way) <= farthestPx ? { row: place.row, way } : [];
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
    change();
    drawNow();
    queueMicrotask(land);
  };
  // The focus is moved before its row is removed. Otherwise the browser would recalculate all styles in the middle of the
  // redraw.
  const around = document.activeElement
    ?.closest('.is-ticking')
    ?.closest<HTMLElement>('main, [role="dialog"]');
  if (around) keepFocus(around, run, true);
  else run();
}
