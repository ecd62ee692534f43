import type { WidgetRow } from '#plan/widgets/content-types.ts';

/** The heights of a widget's rows, in pixels. */
const rowHeights = { group: 28, row: 38, more: 28 } as const;

const paddingTop = 4;
/** The height of a heading with one row below it. */
const leastForGroup = rowHeights.group + rowHeights.row;

/**
 * The rows that are shown together with a grid of hours, the number of tasks that don't fit, and the height of
 * everything.
 */
export interface FittingRows {
  rows: readonly WidgetRow[];
  more: number;
  height: number;
}

/** The rows that fit into half of a widget. The other half is for its grid. */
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
