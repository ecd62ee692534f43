import type { ClockTime, DayKey, Impact } from '#foundation/basic-types.ts';
import type { TaskStatus } from '#plan/document/task-types.ts';

/** What dropping a task somewhere changes in it, all in one step; it is handed to the store and never kept. */
export interface TaskMove {
  /** Names the step to undo; columns also show it as their hint. */
  label: string;
  listId?: string;
  pillarId?: string;
  goalId?: string;
  /** Null takes the day off. */
  scheduledFor?: DayKey | null;
  /** The first day of a week: a task that is already on a day of it stays there. */
  keepInWeek?: DayKey;
  /** A task that is already on this day or a later one, up to `keepTo`, stays there. */
  keepFrom?: DayKey;
  keepTo?: DayKey;
  shortlisted?: boolean;
  addTag?: string;
  /** Null takes the start time off. */
  startTime?: ClockTime | null;
  starred?: boolean;
  /** The workflow status. */
  stageId?: string;
  impact?: Impact | null;
  /** Null takes the deadline off, with its time. */
  deadline?: DayKey | null;
  keepDeadlineFrom?: DayKey;
  keepDeadlineTo?: DayKey;
  status?: TaskStatus;
}

/** What a drop changes in a task, or why there can be none. */
export type TaskDrop = { move: TaskMove; why?: undefined } | { move: null; why: string };
