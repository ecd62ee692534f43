import type { DayKey } from '#foundation/basic-types.ts';
import type { ScheduleSettings } from '#plan/calendar/schedule.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A schedule that is being drawn. */
export interface DrawnSchedule {
  readonly store: PlanStore;
  readonly blockId: string;
  readonly settings: ScheduleSettings;
  /** The day that determines which days are shown. */
  readonly anchor: DayKey;
  readonly days: readonly DayKey[];
  /** The place whose own choice of lists applies. */
  readonly place: string;
  /** The open page whose own choice of calendars applies. */
  readonly view: string | undefined;
  /** Whether the filter of the page lets a task through. */
  readonly passes: (task: Task) => boolean;
}
