import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { CheckIn } from '#plan/document/habit-types.ts';
import { assignChanges, type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import type { CheckInPrefs } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

const usualOwnTime = '18:00';

/** The check-ins of a record. */
export const checkInReads = {
  /** The active check-ins on a record. */
  checkInsFor(this: PlanStore, targetType: CheckIn['targetType'], targetId: string): CheckIn[] {
    return this.data.checkIns.filter(
      (checkIn) =>
        checkIn.targetType === targetType && checkIn.targetId === targetId && checkIn.status === 'active',
    );
  },
};

/** Check-ins: the times at which the Assistant comes back to a goal, a habit or another record. */
export const checkInOperations = {
  addCheckIn(
    this: PlanStore,
    targetType: CheckIn['targetType'],
    targetId: string,
    slot: CheckIn['slot'],
    options: Changes<CheckIn> = {},
  ): CheckIn {
    const checkIn: CheckIn = {
      id: this.id('ci'),
      targetType,
      targetId,
      slot,
      ask: '',
      status: 'active',
      createdAt: todayKey(),
      order: this.data.checkIns.length,
      ...withoutAbsent(options),
      // The times of the other slots are in the settings.
      at: slot === 'own' ? (options.at ?? usualOwnTime) : null,
    };
    this.data.checkIns.push(checkIn);
    return checkIn;
  },

  updateCheckIn(this: PlanStore, id: string, changes: Changes<CheckIn>): void {
    const checkIn = this.edit('checkIns', id);
    if (!checkIn) return;
    assignChanges(checkIn, changes);
  },

  removeCheckIn(this: PlanStore, id: string): void {
    this.checkpoint('Removed the check-in');
    this.data.checkIns = this.data.checkIns.filter((checkIn) => checkIn.id !== id);
  },

  /** Removes the check-ins on records that are gone. */
  pruneCheckIns(this: PlanStore): void {
    const { goals, habits, projects, tasks, pillars } = this.data;
    const targets = { goal: goals, habit: habits, project: projects, task: tasks, pillar: pillars };
    const kept = this.data.checkIns.filter(({ targetType, targetId }) => {
      const records: readonly { id: string }[] | undefined = targets[targetType];
      return recordById(records, targetId);
    });
    if (kept.length === this.data.checkIns.length) return;
    this.data.checkIns.splice(0, this.data.checkIns.length, ...kept);
  },

  setCheckInPrefs(this: PlanStore, changes: Partial<CheckInPrefs>): void {
    this.data.settings.checkIns = { ...this.checkInPrefs, ...changes };
  },
};
