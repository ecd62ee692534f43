import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, clockText, shortDayOrYear, todayKey, weekStart } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { Task } from '#plan/document/task-types.ts';
import { decisionDate } from '#plan/tasks/quick-days.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask, planTask, restInSomeday } from '#tasks/change-task.ts';

export type DateChoice = 'today' | 'tomorrow' | 'nextWeek' | 'someday' | 'noDate' | 'date';

/** The quick choices for the day of a task, in order. */
export const dateChoices: readonly { id: DateChoice; label: string }[] = [
  { id: 'today', label: 'Today' },
  { id: 'tomorrow', label: 'Tomorrow' },
  { id: 'nextWeek', label: 'Next week' },
  { id: 'someday', label: 'Someday' },
  { id: 'noDate', label: 'No date' },
  { id: 'date', label: 'Pick a date' },
];

/**
 * The days that every bar of days offers. Each is asked for when it is pressed, because a window can stay open over
 * midnight, and is not drawn again while somebody writes there.
 */
export const nearDays: readonly { label: string; valueNow: () => DayKey }[] = [
  { label: 'Today', valueNow: todayKey },
  { label: 'Tomorrow', valueNow: () => addDays(todayKey(), 1) },
];

/** The choice that matches the current day of a task. */
export function currentDateChoice(
  { scheduledFor: day, reviewOff }: Pick<Task, 'scheduledFor' | 'reviewOff'>,
  today: DayKey = todayKey(),
): DateChoice {
  if (!day) return reviewOff ? 'someday' : 'noDate';
  if (day === today) return 'today';
  if (day === addDays(today, 1)) return 'tomorrow';
  return day === addDays(weekStart(today), 7) ? 'nextWeek' : 'date';
}

/** Applies a choice to a task, which keeps its time. For the choice "date", `picked` is the day. */
export function applyDateChoice(
  store: PlanStore,
  taskId: string,
  choice: string,
  picked: DayKey | null = null,
): void {
  const task = recordById(store.data.tasks, taskId);
  if (!task) return;
  if (choice === 'someday') {
    changeTask(store, taskId, 'Moved to Someday', restInSomeday);
    return;
  }
  const day = choice === 'date' ? picked : decisionDate(choice);
  if (day !== undefined) planTask(store, taskId, day, startWhenMoved(task, day));
}

/** A day in words, with the time if there is one. */
export function dayTimeLabel(day: DayKey, time?: ClockTime | null): string {
  const today = todayKey();
  const near = new Map([
    [today, 'Today'],
    [addDays(today, 1), 'Tomorrow'],
    [addDays(today, -1), 'Yesterday'],
  ]);
  const label = near.get(day) ?? shortDayOrYear(day);
  return time ? `${label}, ${clockText(time)}` : label;
}
