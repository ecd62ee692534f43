import { recordById } from '#foundation/records.ts';
import { calendarEventId, isEventPinned } from '#plan/calendar/calendar-events.ts';
import type { PlanStore } from '#store/plan-store.ts';

const mostEvents = 2000;

const pinLabel = (pin: boolean): string => (pin ? 'Added a Priority Pin' : 'Removed a Priority Pin');

/** Ids with one of them added at the end or removed. */
function toggled(ids: readonly string[] = [], id: string, on: boolean): string[] {
  const others = ids.filter((other) => other !== id);
  return on ? [...others, id] : others;
}

/** The Priority Pin of tasks, notes, events, habits, goals and milestones. */
export const pinOperations = {
  /** Gives a task or a note the Priority Pin, or takes it away. */
  setStarred(this: PlanStore, kind: 'task' | 'note', id: string, on: boolean): void {
    const record = this.edit(`${kind}s`, id);
    if (!record || Boolean(record.starred) === on) return;
    this.checkpoint(pinLabel(on));
    if (on) record.starred = true;
    else delete record.starred;
    if ('pinned' in record) record.pinned = on;
    record.updatedAt = new Date().toISOString();
  },

  setEventPinned(this: PlanStore, eventId: string, pin: boolean): void {
    if (isEventPinned(this.data, { id: eventId }) === pin) return;
    this.checkpoint(pinLabel(pin));
    const event = calendarEventId({ id: eventId });
    const pinned = this.data.settings.pinnedEvents ?? [];
    const others = pinned.filter((id) => calendarEventId({ id }) !== event);
    this.data.settings.pinnedEvents = toggled(others, event, pin).slice(-mostEvents);
  },

  setHabitPinned(this: PlanStore, habitId: string, pin: boolean): void {
    const habit = recordById(this.data.habits, habitId);
    if (!habit || Boolean(habit.pinned) === pin) return;
    this.checkpoint(pinLabel(pin));
    this.updateHabit(habitId, { pinned: pin || undefined });
  },

  setGoalPinned(this: PlanStore, goalId: string, pin: boolean): void {
    const goal = recordById(this.data.goals, goalId);
    if (!goal || Boolean(goal.pinned) === pin) return;
    this.checkpoint(pinLabel(pin));
    this.updateGoal(goalId, { pinned: pin || undefined });
  },

  setMilestonePinned(this: PlanStore, goalId: string, milestoneId: string, pin: boolean): void {
    const goal = recordById(this.data.goals, goalId);
    if (!goal || Boolean(goal.pinnedMilestones?.includes(milestoneId)) === pin) return;
    this.checkpoint(pinLabel(pin));
    const pinned = toggled(goal.pinnedMilestones, milestoneId, pin);
    this.updateGoal(goalId, { pinnedMilestones: pinned.length ? pinned : undefined });
  },
};
