import { layoutOverlaps } from '#plan/calendar/overlaps.ts';
import type {
  WidgetGrid,
  WidgetGridBlock,
  WidgetGridColumn,
  WidgetGridItem,
} from '#plan/widgets/content-types.ts';

/** A rectangle on the grid, in pixels from its upper left corner. */
export interface PreviewBox {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The positions of everything on a widget's grid of hours. */
export interface GridLayout {
  height: number;
  /** The columns with their headings, in the full height of the grid. */
  columns: readonly { column: WidgetGridColumn; box: PreviewBox }[];
  /** The items without a time. If `more` is not 0, the box shows it as "+3" instead of the item. */
  allDay: readonly { item: WidgetGridItem; more: number; box: PreviewBox }[];
  hours: readonly { hour: number; top: number }[];
  blocks: readonly { block: WidgetGridBlock; box: PreviewBox }[];
  /** The line for the current time, if today and this hour are shown. */
  now: PreviewBox | undefined;
}

/** The sizes of the grids, in pixels. A lane is a line for items without a time. */
const sizes = {
  week: { gutter: 22, head: 30, lane: 16, lanes: 2, leastHour: 15, leastBlock: 12 },
  day: { gutter: 42, head: 0, lane: 20, lanes: 3, leastHour: 32, leastBlock: 16 },
} as const;

const leastHeight = 60;
const laneGap = 2;

/** The hours that fit into a height. If that isn't all, they begin shortly before the current time. */
export function hoursInRoom(
  { cols, from, to }: Pick<WidgetGrid, 'cols' | 'from' | 'to'>,
  room: number,
  leastHour: number,
  now: number,
): { from: number; to: number } {
  if (room >= leastHour * (to - from)) return { from, to };
  const count = Math.max(1, Math.floor(room / leastHour));
  const wanted = cols.some(({ today }) => today) ? Math.floor(now / 60) - 1 : from;
  const first = Math.max(from, Math.min(wanted, to - count));
  return { from: first, to: first + count };
}

/** Calculates the positions on a grid of hours. `now` is in minutes after midnight. */
export function layoutGrid(grid: WidgetGrid, width: number, givenHeight: number, now: number): GridLayout {
  const { cols } = grid;
  const size = cols.length > 1 ? sizes.week : sizes.day;
  const height = Math.max(leastHeight, givenHeight);
  const columnWidth = (width - size.gutter) / cols.length;
  const leftOf = (col: number) => size.gutter + col * columnWidth;

  const untimed = cols.map((_, col) => grid.allDay.filter((item) => item.col === col));
  const lanes = Math.min(size.lanes, Math.max(0, ...untimed.map(({ length }) => length)));
  const allDay = untimed.flatMap((items) =>
    items.slice(0, lanes).map((item, lane) => ({
      item,
      more: lane === lanes - 1 && items.length > lanes ? items.length - lanes + 1 : 0,
      box: {
        left: leftOf(item.col),
        top: size.head + lane * (size.lane + laneGap),
        width: columnWidth,
        height: size.lane,
      },
    })),
  );

  const hoursTop = size.head + (lanes > 0 ? lanes * (size.lane + laneGap) + 4 : 0);
  const room = Math.max(0, height - hoursTop - 2);
  const { from, to } = hoursInRoom(grid, room, size.leastHour, now);
  const perMinute = room / (to - from) / 60;
  const topOf = (minutes: number) => hoursTop + (minutes - from * 60) * perMinute;
  const isShown = (start: number, end: number) => start < to * 60 && end > from * 60;

  const blocks = cols.flatMap((_, col) => {
    const timed = grid.blocks.filter((block) => block.col === col);
    const places = layoutOverlaps(timed.map(({ start, end }) => ({ from: start, to: end })));
    return timed.flatMap((block, index) => {
      const place = places[index];
      if (!place || !isShown(block.start, block.end)) return [];
      const top = topOf(Math.max(block.start, from * 60));
      const box = {
        left: leftOf(col) + (place.col * columnWidth) / place.of,
        top,
        width: columnWidth / place.of,
        height: Math.max(size.leastBlock, topOf(Math.min(block.end, to * 60)) - top),
      };
      return [{ block, box }];
    });
  });

  const today = cols.findIndex((column) => column.today);
  return {
    height,
    columns: cols.map((column, col) => ({
      column,
      box: { left: leftOf(col), top: 0, width: columnWidth, height },
    })),
    allDay,
    hours: Array.from({ length: to - from + 1 }, (_, index) => ({
      hour: from + index,
      top: topOf((from + index) * 60),
    })),
    blocks,
    now:
      today >= 0 && isShown(now, now + 1)
        ? { left: leftOf(today), top: topOf(now), width: columnWidth, height: 2 }
        : undefined,
  };
}
