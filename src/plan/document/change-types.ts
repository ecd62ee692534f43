import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import type { Goal } from './goal-types.ts';
import type { Habit, HabitEntry } from './habit-types.ts';
import type { Note } from './note-types.ts';
import type { Task } from './task-types.ts';

/** How the elements of a collection are told apart. */
export type ElementKey = 'id' | 'mark' | 'week';

/** One difference between two copies of a plan, with what is needed to undo it. */
export type ChangeEntry =
  | {
      k: 'item';
      key: string;
      by: ElementKey;
      id: string;
      /** Absent when the element was added. */
      before?: unknown;
      /** Present only when the element existed on both sides. */
      after?: unknown;
      /** Position in the old collection; -1 when it was added. */
      index: number;
    }
  | { k: 'order'; key: string; by: ElementKey; ids: string[] }
  | {
      k: 'field';
      key: string;
      sub: string;
      had: boolean;
      before?: unknown;
      /** Absent when the field was removed. */
      after?: unknown;
    }
  | { k: 'whole'; key: string; had: boolean; before?: unknown };

/** A deletion that can be undone for 30 days. */
export interface TrashEntry {
  id: string;
  kind: string;
  title: string;
  count: number;
  deletedAt: IsoTime;
  changes: ChangeEntry[];
}

/** What is needed to undo a change made by an outside AI app. The server keeps it together with the change. */
export interface AgentChangeUndo {
  /** The changed records as they were. */
  before?: { tasks?: Task[]; notes?: Note[]; goals?: Goal[]; habits?: Habit[] };
  created?: { kind: string; id: string }[];
  /** The days on which habits were marked, and the marks that those days had before. */
  habitEntries?: { keys: { habitId: string; date: DayKey }[]; before: HabitEntry[] };
}
