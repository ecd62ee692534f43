import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNameShort, isToday, minutesNow, padClock } from '#foundation/dates.ts';
import { placeTasksOnDay } from '#plan/calendar/auto-schedule.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { ToastHook } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openAskSheet } from './ask-sheet.ts';

const namedTasks = 4;

/** "1 task", "2 tasks" */
export function taskCount(count: number): string {
  return `${count} task${count === 1 ? '' : 's'}`;
}

/** Gives every untimed task of a day a free time on the calendar, and asks what to do with those that don't fit. */
export function autoScheduleDay(
  store: PlanStore,
  day: DayKey,
  tasks: readonly Task[],
  toast: ToastHook,
): void {
  const untimed = tasks.filter((task) => task.status === 'open' && !task.scheduledStart);
  if (!untimed.length) {
    toast('Every task already has a time');
    return;
  }
  const now = isToday(day) ? padClock(minutesNow()) : undefined;
  const { placed, left } = placeTasksOnDay(store.data, day, untimed, { now });
  const tell = (text: string) => toast(text, 'Undo', () => void store.undo());
  const tellPlaced = () => tell(`Placed ${taskCount(placed.length)}`);
  if (placed.length) {
    store.batch('Added to the calendar', () => {
      for (const { id, start } of placed) store.timeTaskOnDay(id, day, start);
    });
  }
  if (!left.length) {
    tellPlaced();
    return;
  }

  const nextDay = addDays(day, 1);
  const moveOn = () => {
    store.batch('Moved what didn’t fit', () => {
      for (const { id } of left) store.scheduleTask(id, nextDay);
    });
    tell(`Moved ${taskCount(left.length)} to ${dayNameShort(nextDay)}`);
  };
  const names = left.slice(0, namedTasks).map(({ title }) => title);
  const more = left.length > namedTasks ? '…' : '';
  openAskSheet(
    `${taskCount(left.length)} didn’t fit`,
    `${placed.length ? `${taskCount(placed.length)} placed. ` : ''}${names.join(', ')}${more}`,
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
