import type { ClockTime, DayKey, Impact } from '#foundation/basic-types.ts';
import type { TaskStatus } from '#plan/document/task-types.ts';

/**
 * What changes in a task that is dropped somewhere, all in one undo step. It is passed to the store and never saved.
 */
export interface TaskMove {
  /** Names the step to undo; columns also show it as their hint. */
  label: string;
  listId?: string;
  pillarId?: string;
  goalId?: string;
  /** Null takes the day off. */
  scheduledFor?: DayKey | null;
  /** The first day of a week. A task that is already planned within that week keeps its day. */
  keepInWeek?: DayKey;
  /** A task that is already planned on a day from this one to `keepTo` keeps its day. */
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
