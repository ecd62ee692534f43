import type { BoardKind } from '#foundation/basic-types.ts';
import type { LegacySchedule } from '#plan/document/settings-types.ts';
import type { SchedulingPreference } from '#plan/document/task-types.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** When the tasks of a board may be scheduled, and on which calendar. */
export const boardSchedulingOperations = {
  /** Lets the tasks of a board go into any open time, or only into its dedicated zones. */
  setOutsideZones(this: PlanStore, kind: BoardKind, id: string, anytime: boolean): void {
    const board = this.edit(boardRecord(this.data, { kind, id }));
    if (!board) return;
    if (anytime) delete board.outsideZones;
    else board.outsideZones = false;
  },

  setBoardCalendar(this: PlanStore, kind: BoardKind, id: string, calendarId: string | null): void {
    const board = this.edit(boardRecord(this.data, { kind, id }));
    if (!board) return;
    board.calendarId = calendarId || null;
  },

  /** Sets scheduling hours in the older format, which the upgrade turns into dedicated zones. */
  setSchedPref(
    this: PlanStore,
    kind: BoardKind | 'task' | 'habit',
    id: string,
    preference: SchedulingPreference | null,
  ): void {
    const record: { schedPref?: SchedulingPreference | null } | undefined =
      kind === 'task' || kind === 'habit'
        ? this.edit(`${kind}s`, id)
        : this.edit(boardRecord(this.data, { kind, id }));
    if (!record) return;
    record.schedPref = preference?.windows.length ? preference : null;
  },

  /** Sets the scheduling hours of all boards in the older format. */
  setGeneralSchedule(this: PlanStore, schedule: LegacySchedule): void {
    this.data.settings.schedule = schedule;
  },
};
