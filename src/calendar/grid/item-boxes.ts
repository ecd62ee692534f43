import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText, minutesOf } from '#foundation/dates.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import type { GridPlacement } from '#plan/calendar/overlaps.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitMinutes } from '#plan/habits/habit-day-plan.ts';
import { habitDayResult } from '#plan/habits/habit-rules.ts';
import { habitItemColor, taskItemColor } from '#plan/tasks/item-colours.ts';
import { openScreen } from '#shell/openers.ts';
import { habitPress, otherPressWords } from '#tasks/habits/mark-habit.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';
import { bindHabitBoxDrag, bindTaskBoxDrag } from './drag-items.ts';
import { gridBox } from './grid-box.ts';
import { leastItemMinutes } from './grid-geometry.ts';
import { itemTick } from './item-tick.ts';
import type { TimeGridContext } from './time-grid-context.ts';

/** The checkbox of a task. Completing the task plays a sound. */
export function taskTick(
  { store }: Pick<TimeGridContext, 'store'>,
  { id, title, status }: Task,
): HTMLButtonElement {
  const isDone = status === 'done';
  const tick = itemTick(isDone ? 'on' : 'off', `${isDone ? 'Mark not done' : 'Mark done'}: ${title}`, () => {
    if (setTaskDone(store, id, !isDone) && !isDone) playSound('complete', store.data.settings);
  });
  return tick;
}

/** The box of a task. Undefined if it starts outside the shown hours. */
export function renderTaskBox(
  context: TimeGridContext,
  task: Task,
  start: ClockTime,
  placement: GridPlacement,
): HTMLElement {
  const { store } = context;
  const from = minutesOf(start);
  const to = from + Math.max(leastItemMinutes, task.estimateMin || 0);
  const box = gridBox(context, [from, to], placement, {
    record: `task:${task.id}`,
    classes: ['tg-task', task.status === 'done' && 'is-done'],
    color: taskItemColor(store.data, task),
    title: task.title,
    time: clockText(start),
    tip: task.title,
    tick: taskTick(context, task),
    resizes: true,
    open: () => openScreen('openTaskWindow', store, task.id),
  });
  bindTaskBoxDrag(context, box, task, start);
  return box.element;
}

/** The box of a habit. Undefined if it starts outside the shown hours. */
export function renderHabitBox(
  context: TimeGridContext,
  habit: Habit,
  day: DayKey,
  start: ClockTime,
  placement: GridPlacement,
): HTMLElement {
  const { store } = context;
  const result = habitDayResult(store.data, habit, day);
  const isDone = result === 'done';
  const from = minutesOf(start);
  const press = habitPress(store, habit.id, day);
  const tick = itemTick(
    isDone ? 'on' : result === 'missed' ? 'missed' : 'off',
    otherPressWords(store.data, habit.id, day) ??
      `${result === 'missed' ? 'Missed. Mark done' : 'Mark done'}: ${habit.label}`,
    () => {
      if (press()) playSound('complete', store.data.settings);
    },
  );
  const box = gridBox(context, [from, from + habitMinutes], placement, {
    record: `habit:${habit.id}`,
    classes: ['tg-habit', isDone && 'is-done', result === 'missed' && 'is-missed'],
    color: habitItemColor(store.data, habit),
    title: habit.label,
    marks: buildIcon(iconPaths.repeat, 11),
    time: clockText(start),
    tip: habit.label,
    tick,
    open: () => openScreen('openHabitWindow', store, habit.id),
  });
  bindHabitBoxDrag(context, box, habit, day, start);
  return box.element;
}
