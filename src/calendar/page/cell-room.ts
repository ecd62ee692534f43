import type { AgendaItem } from '#plan/calendar/day-agenda.ts';

/** What stands in the cell of a day. */
export interface CellContent {
  /** The habits as marks beside the day's number: they come back too often to be read each time. */
  readonly marks: readonly AgendaItem[];
  readonly chips: readonly AgendaItem[];
  /** Whether there are tasks without a time; they share one chip. */
  readonly hasTasks: boolean;
  /** How many things the cell has no room for. */
  readonly more: number;
}

const isUntimedTask = ({ kind, at }: AgendaItem) => kind === 'task' && !at;
const isHabit = ({ kind }: AgendaItem) => kind === 'habit';

/** Shares the room of a cell between its things, the chip for tasks without a time, and what leads to the rest. */
export function fitInCell(items: readonly AgendaItem[], room: number): CellContent {
  const hasTasks = items.some(isUntimedTask);
  const others = items.filter((item) => !isUntimedTask(item) && !isHabit(item));
  const left = room - (hasTasks ? 1 : 0);
  const chips = others.length <= left ? others : others.slice(0, Math.max(0, left - 1));
  return { marks: items.filter(isHabit), chips, hasTasks, more: others.length - chips.length };
}
