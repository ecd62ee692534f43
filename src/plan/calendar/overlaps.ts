/** A stretch of a day that something takes, in minutes after midnight. */
export interface TimeSpan {
  from: number;
  to: number;
  /** Whether it is placed before the others of its group. */
  lead?: boolean;
}

/** Where something is placed beside whatever overlaps it in time. */
export interface GridPlacement {
  /** Its column, counted from 0, and the number of columns. */
  col: number;
  of: number;
  /** How many columns it can take up, its own included. */
  span: number;
}

interface Placed extends Required<TimeSpan> {
  /** Its position in the given list. */
  index: number;
  col: number;
}

/** Whether two spans have some time in common. */
const doOverlap = (one: TimeSpan, other: TimeSpan) => other.from < one.to && other.to > one.from;

/** The columns of a group from left to right: those that hold a leading span come first. */
function columnOrder(group: readonly Placed[], count: number): number[] {
  const leading = new Set(group.filter(({ lead }) => lead).map(({ col }) => col));
  const columns = Array.from({ length: count }, (_, col) => col);
  return [...columns.filter((col) => leading.has(col)), ...columns.filter((col) => !leading.has(col))];
}

/**
 * Gives the columns of a group of overlapping spans to its spans. Each span also gets the free columns to its right.
 */
function settle(group: readonly Placed[], placements: GridPlacement[]): void {
  const of = Math.max(0, ...group.map(({ col }) => col + 1));
  const order = columnOrder(group, of);
  const byColumn = order.map((column) => group.filter(({ col }) => col === column));
  for (const item of group) {
    const col = order.indexOf(item.col);
    let end = col + 1;
    while (end < of && !byColumn[end]?.some((other) => doOverlap(item, other))) end++;
    placements[item.index] = { col, of, span: end - col };
  }
}

/** Places spans that overlap in time side by side. The placements are in the order of the spans. */
export function layoutOverlaps(spans: readonly TimeSpan[]): GridPlacement[] {
  const placements: GridPlacement[] = [];
  const inOrder = spans
    .map(({ from, to, lead = false }, index): Placed => {
      return { from, to: Math.max(from + 1, to), lead, index, col: 0 };
    })
    .sort((a, b) => a.from - b.from || b.to - a.to || a.index - b.index);
  let group: Placed[] = [];
  /** When each column of the group is free again. */
  let ends: number[] = [];
  for (const item of inOrder) {
    if (ends.every((end) => end <= item.from)) {
      settle(group, placements);
      group = [];
      ends = [];
    }
    const free = ends.findIndex((end) => end <= item.from);
    item.col = free < 0 ? ends.length : free;
    ends[item.col] = item.to;
    group.push(item);
  }
  settle(group, placements);
  return placements;
}
