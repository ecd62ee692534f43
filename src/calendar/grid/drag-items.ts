import { openAskSheet } from '#calendar/ask-sheet.ts';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockOf, clockText, minutesOf, shortDayLabel } from '#foundation/dates.ts';
import { latest } from '#foundation/records.ts';
import { showLightToast, undoToast } from '#foundation/ui/toasts.ts';
import { eventMinutes } from '#plan/calendar/event-timing.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitMinutes } from '#plan/habits/habit-day-plan.ts';
import { changeTask, planTask } from '#tasks/change-task.ts';
import { bindGridDrag } from './drag-box.ts';
import { untimedDropOff } from './drop-on-day.ts';
import type { GridBox } from './grid-box.ts';
import { leastItemMinutes } from './grid-geometry.ts';
import { linkTitle } from './link-target.ts';
import type { TimeGridContext } from './time-grid-context.ts';

const movedToastMs = 2_600;

/** Links a task to the event that it was dropped on. */
export function linkToEventBox(
  { store }: Pick<TimeGridContext, 'store'>,
  task: Task,
  eventBox: HTMLElement,
): void {
  const { id, title } = latest(store.data.tasks, task);
  const event = linkTitle(eventBox) || 'the event';
  store.batch(`Linked to ${event}`, () => store.linkTaskToEvent(id, eventBox.dataset.event ?? ''));
  undoToast(store, `Linked “${title}” to ${event}`);
}

/** Lets a task be moved and resized on the grid, and linked to an event. */
export function bindTaskBoxDrag(context: TimeGridContext, box: GridBox, task: Task, at: ClockTime): void {
  const { store } = context;
  bindGridDrag(context, box, {
    startMin: minutesOf(at),
    lengthMin: Math.max(leastItemMinutes, task.estimateMin || 0),
    commit: ({ start, length, mode, day = task.scheduledFor }) => {
      if (mode === 'resize') changeTask(store, task.id, 'Changed the duration', { estimateMin: length });
      else planTask(store, task.id, day, clockOf(start), 'Moved the task');
    },
    link: (eventBox) => linkToEventBox(context, task, eventBox),
    dropOff: untimedDropOff(store, task.id),
  });
}

/** If the person can't move an event but it has a single task, dragging the event's box moves the task. */
export function bindTaskThroughEvent(
  context: TimeGridContext,
  box: GridBox,
  event: CalendarEvent,
  task: Task,
): void {
  const { store } = context;
  const at = event.start ?? '';
  bindGridDrag(context, box, {
    startMin: minutesOf(at),
    lengthMin: eventMinutes(event) ?? leastItemMinutes,
    commit: ({ start, day = event.date }) => {
      const { id, title } = latest(store.data.tasks, task);
      planTask(store, id, day, clockOf(start), 'Moved the task');
      showLightToast(`Moved “${title}”; the event stays at ${clockText(at)}`, movedToastMs);
    },
  });
}

/** Lets a habit be moved to another time or day, either once or from now on. */
export function bindHabitBoxDrag(
  context: TimeGridContext,
  box: GridBox,
  habit: Habit,
  date: DayKey,
  at: ClockTime,
): void {
  const { store } = context;
  const { id } = habit;
  const moveOnce = (day: DayKey, time: ClockTime) => {
    if (day !== date) {
      store.setHabitPlanTime(id, date, '');
      store.setHabitExtraDay(id, day, true);
      // Otherwise, the old day would count as missed.
      if (store.habitState(id, date) === 'unknown') store.skipHabit(id, date);
    }
    store.setHabitPlanTime(id, day, time);
  };
  const moveAlways = (time: ClockTime) => {
    store.updateHabit(id, { at: time });
    store.setHabitPlanTime(id, date, undefined);
  };
  bindGridDrag(context, box, {
    startMin: minutesOf(at),
    lengthMin: habitMinutes,
    commit: ({ start, day = date }) => {
      const time = clockOf(start);
      if (day === date && time === at) return undefined;
      const { label } = latest(store.data.habits, habit);
      const clock = clockText(time);
      const when = day === date ? clock : `${shortDayLabel(day)} ${clock}`;
      return new Promise<void>((resolve) => {
        const run = (move: () => void) => () => {
          store.batch('Moved the habit', move);
          undoToast(store, `${label} moved to ${when}`);
          resolve();
        };
        const once = {
          label: 'Just this one',
          blurb: day === date ? `${shortDayLabel(date)} at ${clock}` : `${shortDayLabel(date)} → ${when}`,
          primary: true,
          run: run(() => moveOnce(day, time)),
        };
        const always = {
          label: 'Every time',
          blurb: `From now on at ${clock}`,
          run: run(() => moveAlways(time)),
        };
        openAskSheet(`Move ${label}`, '', day === date ? [once, always] : [once], resolve);
      });
    },
  });
}
