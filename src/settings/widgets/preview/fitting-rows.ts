import type { WidgetRow } from '#plan/widgets/content-types.ts';

/** How high the rows of a widget are, in pixels. */
export const rowHeights = { group: 28, row: 38, more: 28 } as const;

const paddingTop = 4;
/** A heading and a row under it. */
const leastForGroup = rowHeights.group + rowHeights.row;

/** The rows that stand beside a grid of hours, how many tasks were left out, and the height that all of it takes. */
export interface FittingRows {
  rows: readonly WidgetRow[];
  more: number;
  height: number;
}

/** The rows that half of a widget's room can hold: the other half belongs to its grid. */
export function fittingRows(rows: readonly WidgetRow[], room: number): FittingRows {
  const half = room / 2;
  const lastTask = rows.findLastIndex(({ t }) => t === 'task');
  let height = paddingTop;
  let count = 0;
  for (const { t } of rows) {
    const own = t === 'group' ? rowHeights.group : rowHeights.row;
    const rest = count === lastTask ? 0 : rowHeights.more;
    if (count > 0 && height + own + rest > half) break;
    if (t === 'group' && half - height < leastForGroup) break;
    height += own;
    count += 1;
  }
  const more = rows.slice(count).filter(({ t }) => t === 'task').length;
  return { rows: rows.slice(0, count), more, height: height + (more > 0 ? rowHeights.more : 0) };
}
