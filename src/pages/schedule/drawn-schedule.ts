import type { DayKey } from '#foundation/basic-types.ts';
import type { ScheduleSettings } from '#plan/calendar/schedule.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A schedule while it is drawn. */
export interface DrawnSchedule {
  readonly store: PlanStore;
  readonly blockId: string;
  readonly settings: ScheduleSettings;
  /** The day around which it shows its days. */
  readonly anchor: DayKey;
  readonly days: readonly DayKey[];
  /** The place whose choice of lists counts. */
  readonly place: string;
  /** The open page whose choice of calendars counts. */
  readonly view: string | undefined;
}
