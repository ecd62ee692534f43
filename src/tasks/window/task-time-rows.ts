import { todayKey } from '#foundation/dates.ts';
import type { Task } from '#plan/document/task-types.ts';
import { ringOfTask } from '#plan/reminders/ring-obstacles.ts';
import { keepToDay } from '#plan/tasks/repeat-choices.ts';
import { taskAsOf } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask } from '#tasks/change-task.ts';
import { chooseTaskTime } from '#tasks/move-task.ts';
import type { RepeatBinding } from '#tasks/pickers/repeat-picker.ts';
import { ringLine } from '#tasks/pickers/ring-line.ts';
import {
  dayTriButtons,
  reminderTriButtons,
  repeatTriButton,
  timeChoiceBar,
} from '#tasks/pickers/schedule-buttons.ts';

/** Connects a task with the editor for repeat rules. If the task has no day, setting a rule schedules it for today. */
export function taskRepeatBinding(store: PlanStore, task: Task): RepeatBinding {
  const { id, scheduledFor, scheduledStart, repeat, seriesDay } = task;
  return {
    // If this task was postponed, the next one is still on the original day.
    value: repeat && seriesDay ? keepToDay(repeat, seriesDay) : repeat,
    set(rule) {
      store.batch(rule ? 'Set how it repeats' : 'Stopped repeating', () => {
        if (!rule) {
          if (repeat) store.endSeries(id);
          return;
        }
        if (!scheduledFor) store.scheduleTask(id, todayKey(), scheduledStart);
        store.setTaskRepeat(id, rule);
      });
    },
    move(day, rule) {
      store.batch('Set how it repeats', () => {
        store.scheduleTask(id, day, scheduledStart);
        store.setTaskRepeat(id, rule);
      });
    },
  };
}

/**
 * The settings for the day, time, reminder and repeat rule of a task. They are all there before it has a day, so that
 * nothing below moves when it gets one. A time or a rule then also plans it for today.
 */
export function taskTimeRows(
  store: PlanStore,
  stored: Task,
  find?: () => void,
): [name: string, control: HTMLElement][] {
  const task = taskAsOf(store.data, stored);
  const { id, scheduledFor: day, scheduledStart: start, repeat } = task;
  const { settings } = store.data;
  const pickTime = (time: string | null) =>
    chooseTaskTime(store, task, day ?? todayKey(), time, 'Changed the time');
  const reminder = reminderTriButtons(store, { ...task, repeats: Boolean(repeat) }, (picked) =>
    changeTask(store, id, 'Changed the reminder', { ...picked, remindOffset: null }),
  );
  return [
    [
      'Day',
      dayTriButtons(day, start, (picked, time) => chooseTaskTime(store, task, picked, picked && time), {
        late: day !== null && day < todayKey() && task.status === 'open',
        find,
      }),
    ],
    ['Time', timeChoiceBar(settings, start, pickTime)],
    ['Reminder', reminder],
    ['Repeat', repeatTriButton(taskRepeatBinding(store, task), day)],
  ];
}

/** The line that says why a task won't ring. It comes and goes, so it belongs below everything that is chosen. */
export function taskRingLine(store: PlanStore, stored: Task): HTMLElement | undefined {
  const task = taskAsOf(store.data, stored);
  return task.status === 'open' ? ringLine(store, ringOfTask(store.data, task)) : undefined;
}
