import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import type { PlayItem, PlayPeriod } from '#plan/play/play-items.ts';
import { cell, type SiteGround } from './site-ground.ts';
import { type BeltLayout, brickSize, type SkylineState, workedOut } from './site-state.ts';

/** The planned items that the belt shows. */
export interface BeltWindow {
  readonly label: string;
  readonly items: PlayItem[];
}

const windows: readonly { label: string; days: number }[] = [
  { label: 'Today', days: 0 },
  { label: 'Next few days', days: 3 },
  { label: 'This week', days: 7 },
];

const gap = 3;

/** Chooses as many days ahead as the belt has room for, but at least today. Overdue items come first. */
export function beltWindow(items: readonly PlayItem[], yardCells: number, period: PlayPeriod): BeltWindow {
  const today = todayKey();
  const within = (last: DayKey) => items.filter(({ overdue, when = today }) => overdue || when <= last);
  const cellsOf = (some: readonly PlayItem[]) => some.reduce((sum, item) => sum + brickSize(item).w, 0);
  const inWindows = (period === 'day' ? windows.slice(0, 1) : windows).map(({ label, days }) => ({
    label,
    items: within(addDays(today, days)),
  }));
  const chosen = inWindows.findLast((window) => cellsOf(window.items) <= yardCells) ?? inWindows[0];
  const sorted = [...(chosen?.items ?? [])].sort(
    (a, b) =>
      Number(b.overdue ?? false) - Number(a.overdue ?? false) || compareKeys(a.when ?? '', b.when ?? ''),
  );
  return { label: chosen?.label ?? '', items: sorted };
}

/** The left edge of each item that fits on the belt. The first item is at the end beside the crane. */
function beltPlaces(items: readonly PlayItem[], ground: SiteGround): Map<string, number> {
  const places = new Map<string, number>();
  let end = ground.beltRight;
  for (const item of items) {
    const left = end - brickSize(item).w * cell;
    // A narrower item after this one may still fit.
    if (left < ground.beltLeft - 1) continue;
    places.set(item.id, left);
    end = left - gap;
  }
  return places;
}

function beltLayout({ yardItems }: SkylineState, ground: SiteGround, period: PlayPeriod): BeltLayout {
  const window = beltWindow([...yardItems.values()], ground.yardCells, period);
  const places = beltPlaces(window.items, ground);
  const unseen = yardItems.size - places.size;
  return { places, label: unseen > 0 ? `${window.label} · +${unseen}` : window.label };
}

/** Moves all items on the belt on by one step. */
export function moveBelt(state: SkylineState, ground: SiteGround, period: PlayPeriod): void {
  const { yardItems, yardAt } = state;
  state.belt = workedOut(state.belt, [yardItems, yardItems.size, ground, period, todayKey()], () =>
    beltLayout(state, ground, period),
  );
  const { places } = state.belt.value;
  for (const id of yardAt.keys()) if (!places.has(id)) yardAt.delete(id);
  for (const [id, left] of places) {
    const item = yardItems.get(id);
    if (!item) continue;
    const { w, h } = brickSize(item);
    const top = ground.beltTop - h * cell;
    const at = yardAt.get(id) ?? { x: ground.beltLeft - w * cell, y: top };
    yardAt.set(id, { x: at.x + (left - at.x) * 0.12, y: at.y + (top - at.y) * 0.2 });
  }
}
