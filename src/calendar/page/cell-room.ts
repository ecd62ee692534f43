import type { AgendaItem } from '#plan/calendar/day-agenda.ts';

/** What stands in the cell of a day. */
export interface CellContent {
  /** The habits without a time as marks beside the day's number: they are there every day. */
  readonly marks: readonly AgendaItem[];
  readonly chips: readonly AgendaItem[];
  /** Whether there are tasks without a time; they share one chip. */
  readonly hasTasks: boolean;
  /** How many things the cell has no room for. */
  readonly more: number;
}

// What gives way first where there is no room for all: what comes back every day says least about this one.
const weights = { event: 2, task: 1, habit: 0 };

/** The weightiest things, in the order of the day. */
function weightiest(items: readonly AgendaItem[], count: number): AgendaItem[] {
  const chosen = new Set(items.toSorted((a, b) => weights[b.kind] - weights[a.kind]).slice(0, count));
  return items.filter((item) => chosen.has(item));
}

const isOfKind = (kind: AgendaItem['kind']) => (item: AgendaItem) => item.kind === kind && !item.at;
const isUntimedTask = isOfKind('task');
const isUntimedHabit = isOfKind('habit');

/** Shares the room of a cell between its things, the chip for tasks without a time, and what leads to the rest. */
export function fitInCell(items: readonly AgendaItem[], room: number): CellContent {
  const marks = items.filter(isUntimedHabit);
  const hasTasks = items.some(isUntimedTask);
  const others = items.filter((item) => !isUntimedTask(item) && !isUntimedHabit(item));
  const left = room - (hasTasks ? 1 : 0);
  const chips = others.length <= left ? others : weightiest(others, Math.max(0, left - 1));
  return { marks, chips, hasTasks, more: others.length - chips.length };
}
