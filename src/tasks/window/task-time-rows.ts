import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { latest } from '#foundation/records.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import { ringOfTask } from '#plan/reminders/ring-obstacles.ts';
import { isLateTask } from '#plan/tasks/task-queries.ts';
import { reminderAtForRule } from '#plan/tasks/task-reminders.ts';
import { occurrenceOn, startWhenMoved } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask, planTask } from '#tasks/change-task.ts';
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
  const { id } = task;
  const planFor = (day: DayKey) =>
    store.scheduleTask(id, day, startWhenMoved(latest(store.data.tasks, task), day));
  return {
    value: task.repeat,
    task,
    set(rule) {
      const { scheduledFor, repeat } = latest(store.data.tasks, task);
      if (!rule) {
        if (repeat) changeWithUndo(store, 'Stopped repeating', () => store.endSeries(id));
        return;
      }
      store.batch('Set how it repeats', () => {
        if (!scheduledFor) planFor(todayKey());
        store.setTaskRepeat(id, rule);
      });
    },
    move(day, rule) {
      const now = latest(store.data.tasks, task);
      const { deadline } = occurrenceOn(now, day);
      store.batch('Set how it repeats', () => {
        planFor(day);
        // The series begins there, so a deadline that would be over by then moves along.
        store.updateTask(id, {
          movedDay: undefined,
          ...(now.deadline && now.deadline < day && { deadline }),
        });
        store.setTaskRepeat(id, rule);
      });
    },
  };
}

/** The settings for the day of a task. Once it has a day, also those for its time, reminder and repeat rule. */
export function taskTimeRows(
  store: PlanStore,
  task: Task,
  find?: () => void,
): [name: string, control: HTMLElement][] {
  const { id, scheduledFor: day, scheduledStart: start, remindAt, repeat } = task;
  const { settings } = store.data;
  const now = () => latest(store.data.tasks, task);
  const rows: [string, HTMLElement][] = [
    [
      'Day',
      dayTriButtons(
        day,
        start,
        (picked, time = startWhenMoved(now(), picked)) => planTask(store, id, picked, picked && time),
        { late: isLateTask(task), find },
      ),
    ],
  ];
  if (day) {
    const pick = (time: string | null) => planTask(store, id, now().scheduledFor, time, 'Changed the time');
    rows.push(['Time', timeChoiceBar(settings, start, pick)]);
  }
  if (day || remindAt) {
    const control = reminderTriButtons(
      store,
      { ...task, repeats: Boolean(repeat) },
      ({ remindAt, remindRule }) => {
        const at = remindAt && remindRule ? reminderAtForRule(now(), remindRule) : remindAt;
        const { repeat: repeats, remindRule: usual = null } = now();
        changeTask(store, id, 'Changed the reminder', {
          ...(at !== undefined && { remindAt: at }),
          // An exact time is for this one only: the next ones keep their reminder.
          remindRule: remindRule ?? (at && repeats ? usual : null),
          remindOffset: null,
        });
      },
    );
    rows.push(['Reminder', control]);
  }
  if (day || repeat) rows.push(['Repeat', repeatTriButton(taskRepeatBinding(store, task), day)]);
  return rows;
}

/** The line that says why a task won't ring. It comes and goes, so it belongs below everything that is chosen. */
export function taskRingLine(store: PlanStore, task: Task): HTMLElement | undefined {
  return task.status === 'open' ? ringLine(store, ringOfTask(store.data, task)) : undefined;
}
