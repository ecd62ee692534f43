import { autoScheduleDay } from '#calendar/auto-schedule-day.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { plural } from '#foundation/text.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { needsTime } from '#plan/calendar/auto-schedule.ts';
import { keepsEventTime } from '#plan/calendar/event-tasks.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { longDayWord } from '#plan/planning/day-words.ts';
import { stillOpen } from '#plan/tasks/task-queries.ts';
import type { ToastHook } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether a task has a time that can be taken from it. One that follows an event stands where that is. */
export function hasOwnTime(plan: PlanDocument, task: Task): boolean {
  return Boolean(task.scheduledStart) && !keepsEventTime(plan, task);
}

/** today’s, Tomorrow’s, Wednesday’s */
const whose = (day: DayKey) => `${longDayWord(day).replace('Today', 'today')}’s`;

/** Removes the times of a day's open tasks. The tasks stay on the day. */
export function takeOffCalendar(store: PlanStore, day: DayKey, tasks: readonly Task[]): void {
  const timed = stillOpen(store.data, tasks).filter(
    (task) => task.scheduledFor === day && hasOwnTime(store.data, task),
  );
  if (!timed.length) return;
  store.batch('Removed tasks from the calendar', () => {
    for (const { id } of timed) store.scheduleForDay(id, day);
  });
  undoToast(store, `Took ${plural(timed.length, 'task')} off the calendar`);
}

/** The button that gives a time to each open task of a day that has none. */
export function autoScheduleButton(
  store: PlanStore,
  day: DayKey,
  tasks: readonly Task[],
  { toast }: { toast: ToastHook },
): HTMLButtonElement {
  const hasWork = tasks.some((task) => needsTime(store.data, task));
  return buildElement(
    'button',
    {
      class: 'mini-btn',
      type: 'button',
      disabled: !hasWork,
      title: hasWork
        ? `Put the tasks without a time into ${whose(day)} open spots, Priority Pins first`
        : 'Every task already has a time',
      onClick: () => autoScheduleDay(store, day, tasks, toast),
    },
    'Auto-schedule',
  );
}

/** The button that removes the times of a day's open tasks. */
export function takeOffButton(store: PlanStore, day: DayKey, tasks: readonly Task[]): HTMLButtonElement {
  const hasWork = tasks.some((task) => hasOwnTime(store.data, task));
  return buildElement(
    'button',
    {
      class: 'mini-btn',
      type: 'button',
      disabled: !hasWork,
      title: hasWork ? `Take the times off ${whose(day)} tasks; they stay on the day` : 'No task has a time',
      onClick: () => takeOffCalendar(store, day, tasks),
    },
    'Remove from calendar',
  );
}
