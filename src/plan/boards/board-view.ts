import { type Grouping, groupings } from './column-groupings.ts';
import { noBoardValueId, noValueId } from './item-groups.ts';

/** One choice with the hint that explains it. */
export interface ViewOption {
  id: string;
  label: string;
  hint: string;
}

/** How a board's tasks can be grouped. */
export const boardGroupOptions: readonly ViewOption[] = [
  {
    id: 'column',
    label: 'Custom',
    hint: 'The list’s own columns — the ones you made and dragged into order.',
  },
  ...Object.entries<Grouping>(groupings).flatMap(([id, { label, board }]) =>
    board?.hint ? { id, label, hint: board.hint } : [],
  ),
];

/** How the tasks of a column can be sorted. */
export const boardSortOptions: readonly ViewOption[] = [
  { id: 'manual', label: 'Custom', hint: 'The order you dragged them into.' },
  { id: 'priority', label: 'Priority Pin', hint: 'Priority Pin first, then your order.' },
  { id: 'impact', label: 'Impact', hint: 'High first.' },
  { id: 'due', label: 'Date & Time', hint: 'Soonest first, by start time within a day; no date at the end.' },
  { id: 'time', label: 'Time of day', hint: 'Morning first; no time at the end.' },
  { id: 'deadline', label: 'Deadline', hint: 'Soonest deadline first; none at the end.' },
  { id: 'title', label: 'Name', hint: 'A to Z.' },
  { id: 'created', label: 'Newest first', hint: 'Most recently added at the top.' },
  { id: 'estimate', label: 'Duration', hint: 'Longest first.' },
];

/** How the columns themselves can be ordered. */
export const columnOrderOptions: readonly ViewOption[] = [
  { id: 'custom', label: 'Custom', hint: 'The order you put them in.' },
  { id: 'label', label: 'Name', hint: 'A to Z by heading.' },
  { id: 'count', label: 'Fullest first', hint: 'Most items at the left.' },
];

/** The groupings by which a column can be split into sections. */
export const splitOptions: readonly { id: string; label: string }[] = (
  ['starred', 'due', 'deadline', 'time', 'impact', 'pillar', 'list'] as const
).map((id) => ({ id, label: groupings[id].label }));

/** How a board is shown, as its main block stores it. Absent values have their defaults. */
export interface StoredBoardView {
  group?: string;
  columns?: string;
  sort?: string;
  dir?: string;
  /** False: starred tasks do not go first. */
  pinnedFirst?: boolean;
  split?: string;
  /** The person's order of the columns, for each grouping. */
  groupSeqs?: Record<string, string[]>;
  /** The grouping of the swimlane rows; absent: the board's own rows. */
  laneGroup?: string;
  /** The person's order of the swimlane rows, for each of their groupings. */
  laneSeqs?: Record<string, string[]>;
}

/** A view as it comes out of a block's settings, not checked yet. */
export type RawBoardView = { [Key in keyof StoredBoardView]?: unknown } | null | undefined;

/** How a board is shown, checked and with its defaults. */
export interface BoardView {
  group: string;
  columns: string;
  sort: string;
  dir: 'asc' | 'desc';
  pinnedFirst?: false;
  split?: string;
  /** The person's order of the columns of this grouping. */
  seq?: string[];
}

function optionId(options: readonly { id: string }[], value: unknown, fallback: string): string {
  return options.find((option) => option.id === value)?.id ?? fallback;
}

/** The person's order of the columns or rows of a grouping; empty when there is none. */
export function savedSequence(saved: unknown, group: string): string[] {
  const ids: unknown = saved && typeof saved === 'object' ? Reflect.get(saved, group) : undefined;
  const texts = Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [];
  // For a time, boards had the id that other pages have.
  return texts.map((id) => (id === noValueId ? noBoardValueId : id));
}

/** The person's order of the columns of a grouping, when there is one. */
export function groupSequence(raw: RawBoardView, group: string): Pick<BoardView, 'seq'> {
  const seq = savedSequence(raw?.groupSeqs, group);
  return seq.length > 0 ? { seq } : {};
}

/** A board's view as it was stored, checked and with its defaults. */
export function normalizeBoardView(raw: RawBoardView): BoardView {
  const group = optionId(boardGroupOptions, raw?.group, 'column');
  const split = raw?.split;
  return {
    group,
    columns: optionId(columnOrderOptions, raw?.columns, 'custom'),
    sort: optionId(boardSortOptions, raw?.sort, 'manual'),
    dir: raw?.dir === 'desc' ? 'desc' : 'asc',
    ...(raw?.pinnedFirst === false ? { pinnedFirst: false as const } : {}),
    ...(typeof split === 'string' && split && split !== 'none' ? { split } : {}),
    ...groupSequence(raw, group),
  };
}

/** Whether a view is the one that a board has before the person has changed anything. */
export function isDefaultBoardView(view: BoardView): boolean {
  return (
    view.group === 'column' &&
    view.columns === 'custom' &&
    view.sort === 'manual' &&
    view.dir === 'asc' &&
    view.pinnedFirst !== false &&
    !view.seq &&
    !view.split
  );
}

/**
 * What the swimlane rows are grouped by, which is never the same as for the columns; "custom" is the board's own rows.
 */
export function swimlaneGroupOf(raw: RawBoardView, group: string): string {
  const chosen = optionId(boardGroupOptions, raw?.laneGroup, 'column');
  return chosen === 'column' || chosen === group ? 'custom' : chosen;
}

/** What the columns are split by, which is never what they are grouped by, or "none". */
export function splitOf(raw: RawBoardView, group: string): string {
  const chosen = optionId(splitOptions, raw?.split, 'none');
  return chosen === group ? 'none' : chosen;
}
