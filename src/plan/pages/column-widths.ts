import type { DashboardColumn, DashboardRow } from '#plan/document/layout-types.ts';

/** The shares of its row that a column can be given: `part` of `whole`. */
const widthPresets = [
  { id: '3/4', part: 3, whole: 4 },
  { id: '2/3', part: 2, whole: 3 },
  { id: '1/2', part: 1, whole: 2 },
  { id: '1/3', part: 1, whole: 3 },
  { id: '1/4', part: 1, whole: 4 },
] as const;

type WidthPreset = (typeof widthPresets)[number];

/** A share of a row that columns can be given. */
export type WidthPresetId = WidthPreset['id'];

// The largest span that is used. Beyond it, the spans of a row would be hard to understand.
const widestSpan = 8;

/** The width of a column relative to the others of its row. */
export function spanOf({ span }: Pick<DashboardColumn, 'span'>): number {
  return span && span > 0 ? span : 1;
}

/** The columns of a row that hold something. */
export function filledColumns({ columns }: Pick<DashboardRow, 'columns'>): DashboardColumn[] {
  return columns.filter(({ blocks }) => blocks.length > 0);
}

function totalSpan(columns: readonly DashboardColumn[]): number {
  return columns.reduce((sum, column) => sum + spanOf(column), 0);
}

function greatestDivisor(a: number, b: number): number {
  return b === 0 ? a : greatestDivisor(b, a % b);
}

/** The smallest whole numbers that have the same proportions. */
function reduceSpans(spans: readonly number[]): number[] {
  const divisor = spans.reduce(greatestDivisor, 0) || 1;
  return spans.map((span) => span / divisor);
}

function isPresetShare(part: number, whole: number): boolean {
  return widthPresets.some((preset) => preset.part * whole === preset.whole * part);
}

/** What a column's width is called: its share of the row, "full" when it has the row to itself, else "custom". */
export function widthLabel(row: DashboardRow, columnIndex: number): WidthPresetId | 'full' | 'custom' {
  const filled = filledColumns(row);
  const column = row.columns[columnIndex];
  if (filled.length < 2 || !column || !filled.includes(column)) return 'full';
  const share = spanOf(column) / totalSpan(filled);
  return widthPresets.find(({ part, whole }) => Math.abs(share - part / whole) <= 0.01)?.id ?? 'custom';
}

/**
 * The other columns keep their share of the row if it has a name, and the rest divide what is left. Undefined if that
 * is not possible.
 */
function keepNamedShares(
  filled: readonly DashboardColumn[],
  chosen: DashboardColumn,
  { part, whole }: WidthPreset,
): number[] | undefined {
  const total = totalSpan(filled);
  const isKept = (column: DashboardColumn) => column !== chosen && isPresetShare(spanOf(column), total);
  const kept = filled.filter(isKept);
  const free = filled.filter((column) => column !== chosen && !isKept(column));
  const rest = (whole - part) * total - whole * totalSpan(kept);
  if (kept.length === 0 || free.length === 0 || rest <= 0) return undefined;
  const freeTotal = totalSpan(free);
  return filled.map((column) => {
    if (column === chosen) return part * total * freeTotal;
    return spanOf(column) * (isKept(column) ? whole * freeTotal : rest);
  });
}

/** The other columns become equally wide. Undefined if their share of the row then has no name. */
function shareEqually(
  filled: readonly DashboardColumn[],
  chosen: DashboardColumn,
  { part, whole }: WidthPreset,
): number[] | undefined {
  const others = filled.length - 1;
  if (!isPresetShare(whole - part, whole * others)) return undefined;
  return filled.map((column) => (column === chosen ? part * others : whole - part));
}

/** The other columns keep their proportions to each other. */
function keepProportions(
  filled: readonly DashboardColumn[],
  chosen: DashboardColumn,
  { part, whole }: WidthPreset,
): number[] {
  const others = totalSpan(filled) - spanOf(chosen);
  return filled.map((column) => (column === chosen ? part * others : (whole - part) * spanOf(column)));
}

/**
 * The spans of the filled columns that give one of them a share of the row, or undefined if that takes too large
 * numbers.
 */
export function solveColumnSpans(
  row: DashboardRow,
  columnIndex: number,
  presetId: string,
): number[] | undefined {
  const filled = filledColumns(row);
  const chosen = row.columns[columnIndex];
  const preset = widthPresets.find(({ id }) => id === presetId);
  if (!preset || filled.length < 2 || !chosen || !filled.includes(chosen)) return undefined;
  for (const solve of [keepNamedShares, shareEqually, keepProportions]) {
    const shares = solve(filled, chosen, preset);
    const spans = shares && reduceSpans(shares);
    if (spans?.every((span) => span <= widestSpan)) return spans;
  }
  return undefined;
}

/** The shares that a column can be given. */
export function offeredWidths(row: DashboardRow, columnIndex: number): WidthPresetId[] {
  return widthPresets.map(({ id }) => id).filter((id) => solveColumnSpans(row, columnIndex, id));
}

/** Gives a column a share of its row and removes empty columns. Returns whether that was possible. */
export function applyColumnWidth(row: DashboardRow, columnIndex: number, presetId: string): boolean {
  const spans = solveColumnSpans(row, columnIndex, presetId);
  if (!spans) return false;
  row.columns = filledColumns(row);
  for (const [index, column] of row.columns.entries()) {
    column.span = spans[index] ?? 1;
    column.sized = true;
  }
  return true;
}

// While columns are dragged, their row is divided into up to this many parts, which keeps the widths simple.
const finestTotal = 12;

/** The spans of a row after the line between two columns was dragged; the left one gets `ratio` of both. */
export function resplitSpans(spans: readonly number[], leftIndex: number, ratio: number): number[] {
  const whole = spans.map((span) => Math.max(1, span));
  const total = whole.reduce((sum, span) => sum + span, 0);
  const factor = [6, 4, 3, 2].find((each) => total * each <= finestTotal) ?? 1;
  const scaled = whole.map((span) => span * factor);
  const pair = (scaled[leftIndex] ?? 0) + (scaled[leftIndex + 1] ?? 0);
  const left = Math.min(pair - 1, Math.max(1, Math.round(ratio * pair)));
  scaled.splice(leftIndex, 2, left, pair - left);
  return reduceSpans(scaled);
}
