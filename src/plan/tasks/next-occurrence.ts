import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { markOwnTime } from '#plan/calendar/event-timing.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { nextInSeries, nextOccurrenceId, passedOn, seriesIdOf } from './task-series.ts';

/**
 * The task with which a series goes on after one that was done or skipped on `doneOn`, in the column of that one; none if
 * the series ends there.
 */
export function nextOccurrence(
  plan: PlanDocument,
  task: Task,
  doneOn: DayKey,
  at: IsoTime,
): Task | undefined {
  const next = nextInSeries(plan, task, doneOn);
  if (!next) return undefined;
  const made: Task = {
    ...structuredClone(passedOn(task)),
    ...structuredClone(next),
    id: nextOccurrenceId(task),
    status: 'open',
    doneAt: null,
    releasedAt: null,
    releasedReason: null,
    createdAt: at,
    updatedAt: at,
    shortlisted: false,
    seriesId: seriesIdOf(task),
    spawnedFrom: task.id,
    doneFromLaneId: null,
    remindOffset: null,
    followUpAt: null,
  };
  markOwnTime(plan, made);
  return made;
}
