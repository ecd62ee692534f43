import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText, durationLabel, shortDayOrYear } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import { startInSeries, taskAsOf } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { changeTask, planTask } from './change-task.ts';

/** Where a task is moved. What is left out stays as it is. */
interface Move {
  day?: DayKey | undefined;
  /** Null takes its time off. */
  start?: ClockTime | null;
  /** Follows in the message. */
  more?: string;
}

/** Moves a task to another day or time, and says so with Undo. Of a repeating task, only this one moves. */
export function moveTask(store: PlanStore, id: string, move: Move): void {
  const stored = recordById(store.data.tasks, id);
  if (!stored) return;
  const { scheduledFor, scheduledStart, repeat } = taskAsOf(store.data, stored);
  const { day = scheduledFor, start = scheduledStart, more = '' } = move;
  if (!day || (day === scheduledFor && start === scheduledStart)) return;
  store.batch('Moved the task', () => store.timeTaskOnDay(id, day, start));
  const time = start ? clockText(start) : scheduledStart && 'without a time';
  const when = [(day !== scheduledFor || !start) && shortDayOrYear(day), time].filter(Boolean).join(', ');
  undoToast(store, `${repeat ? 'Only this one moved' : 'Moved'} to ${when}${more}`);
}

/** Changes how long a task takes, and says so with Undo. The later ones of a repeating task take as long. */
export function resizeTask(store: PlanStore, { id, repeat }: Task, estimateMin: number): void {
  changeTask(store, id, 'Changed the duration', { estimateMin });
  undoToast(store, `${repeat ? 'From now on it takes' : 'Takes'} ${durationLabel(estimateMin)}`);
}

/**
 * Sets the day and time of a task in its own settings. If a repeating task gets another time, this says whether the later
 * ones get it, too: they do, unless this one was put off to another day.
 */
export function chooseTaskTime(
  store: PlanStore,
  { id, scheduledStart, repeat }: Task,
  day: DayKey | null,
  start: ClockTime | null,
  says?: string,
): void {
  planTask(store, id, day, start, says);
  const task = recordById(store.data.tasks, id);
  if (!repeat || !task || !day || start === scheduledStart) return;
  const whose = startInSeries(task) === start ? 'From now on' : 'Only this one is';
  undoToast(store, `${whose} ${start ? `at ${clockText(start)}` : 'without a time'}`);
}
