import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import { eventById } from '#plan/calendar/calendar-events.ts';
import { shownDays } from '#plan/calendar/event-hours.ts';
import { timeOfEvent } from '#plan/calendar/moved-event-times.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { planTask } from '#tasks/change-task.ts';
import { moveEvent } from './move-event.ts';

/** Moves a task or a calendar event to another day, at the same time. */
export async function moveCalendarItemToDay(
  store: PlanStore,
  { kind, id }: DragItem,
  day: DayKey,
): Promise<void> {
  if (kind === 'task') {
    const task = recordById(store.data.tasks, id);
    if (task) planTask(store, id, day, startWhenMoved(task, day));
    return;
  }
  const event = eventById(store.data, id);
  const from = event && (recordById(shownDays(event), id) ?? event).date;
  if (!from || from === day) return;
  await moveEvent(store, event, { ...timeOfEvent(event), date: addDays(event.date, daysBetween(from, day)) });
}
