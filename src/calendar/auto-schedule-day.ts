import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNameShort, isToday, minutesNow, padClock } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { needsTime, placeTasksOnDay } from '#plan/calendar/auto-schedule.ts';
import type { Task } from '#plan/document/task-types.ts';
import { stillOpen } from '#plan/tasks/task-queries.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import type { ToastHook } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openAskSheet } from './ask-sheet.ts';

const namedTasks = 4;

/** Gives every untimed task of a day a free time on the calendar, and asks what to do with those that don't fit. */
export function autoScheduleDay(
  store: PlanStore,
  day: DayKey,
  tasks: readonly Task[],
  toast: ToastHook,
): void {
  // One may be done, or on another day, since the button or the question was shown.
  const untimedOf = (some: readonly Task[]) =>
    stillOpen(store.data, some).filter((task) => task.scheduledFor === day && needsTime(store.data, task));
  const untimed = untimedOf(tasks);
  if (!untimed.length) {
    toast('Every task already has a time');
    return;
  }
  const now = isToday(day) ? padClock(minutesNow()) : undefined;
  const { placed, left } = placeTasksOnDay(store.data, day, untimed, { now });
  const tell = (text: string) => toast(text, 'Undo', () => void store.undo());
  const tellPlaced = () => tell(`Placed ${plural(placed.length, 'task')}`);
  if (placed.length) {
    store.batch('Added to the calendar', () => {
      for (const { id, start } of placed) store.scheduleForDay(id, day, start);
    });
  }
  if (!left.length) {
    tellPlaced();
    return;
  }

  const nextDay = addDays(day, 1);
  const moveOn = () => {
    const waiting = untimedOf(left);
    if (!waiting.length) return;
    store.batch('Moved what didn’t fit', () => {
      for (const task of waiting) store.scheduleTask(task.id, nextDay, startWhenMoved(task, nextDay));
    });
    tell(`Moved ${plural(waiting.length, 'task')} to ${dayNameShort(nextDay)}`);
  };
  const names = left.slice(0, namedTasks).map(({ title }) => title);
  const more = left.length > namedTasks ? '…' : '';
  openAskSheet(
    `${plural(left.length, 'task')} didn’t fit`,
    `${placed.length ? `${plural(placed.length, 'task')} placed. ` : ''}${names.join(', ')}${more}`,
    [
      {
        label: `Move to ${isToday(day) ? 'tomorrow' : dayNameShort(nextDay)}`,
        primary: true,
        run: moveOn,
      },
      { label: 'Leave them without a time', run: () => placed.length && tellPlaced() },
    ],
  );
}
