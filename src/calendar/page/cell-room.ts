import type { DayKey } from '#foundation/basic-types.ts';
import { type AgendaItem, chipItems, hasUntimedTasks } from '#plan/calendar/day-agenda.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The content of a day's cell. */
export interface CellContent {
  /** The items with their own chips, from top to bottom. */
  readonly chips: readonly AgendaItem[];
  /** Whether there are untimed tasks. They share one chip. */
  readonly hasTasks: boolean;
  /** How many items don't fit into the cell. */
  readonly more: number;
}

/** Distributes the room of a cell among the items of a day, the chip for untimed tasks, and the link to the rest. */
export function cellContent(plan: PlanDocument, day: DayKey, room: number): CellContent {
  const hasTasks = hasUntimedTasks(plan, day);
  const items = chipItems(plan, day);
  const left = room - (hasTasks ? 1 : 0);
  const chips = items.length <= left ? items : items.slice(0, Math.max(0, left - 1));
  return { chips, hasTasks, more: items.length - chips.length };
}
