import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { markOwnTime } from '#plan/calendar/event-timing.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { nextInSeries, nextOccurrenceId, passedOn, seriesIdOf } from './task-series.ts';

/** The reason with which one task of a series is set aside when it is skipped. */
export const skippedReason = 'Skipped this one';

/** The task with which a series goes on after one that was done or skipped on `doneOn`; none if it ends there. */
export function nextOccurrence(
  plan: PlanDocument,
  task: Task,
  doneOn: DayKey,
  at: IsoTime,
): Task | undefined {
  const next = nextInSeries(plan, task, doneOn);
  return next && occurrenceAfter(plan, task, next, at);
}

/** The open task that follows another one in its series, with what is known of its day. */
export function occurrenceAfter(plan: PlanDocument, task: Task, next: Partial<Task>, at: IsoTime): Task {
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
    // Earlier versions put done tasks into the done column.
    laneId: task.doneFromLaneId ?? task.laneId ?? null,
    doneFromLaneId: null,
    remindOffset: null,
    followUpAt: null,
  } as Task;
  markOwnTime(plan, made);
  return made;
}
