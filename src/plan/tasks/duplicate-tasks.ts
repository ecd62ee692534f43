import { groupByEach } from '#foundation/grouping.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { foldSpaces, withoutTail } from '#foundation/text.ts';
import { impliedLaneId } from '#plan/boards/lanes.ts';
import { derived, derivedGroups, derivedOfEach } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { impactOf } from './impact.ts';
import { usualDay } from './task-series.ts';

/** Tasks that are one task written down several times. */
export interface TwinGroup {
  keep: Task;
  /** To be merged into the kept one. */
  drop: Task[];
}

const plainTitle = ({ title }: Task): string => withoutTail(foldSpaces(title), '. ').toLowerCase();

/** A column into which a task was put. A board's first one also takes tasks that were put into none. */
function chosenLane({ listId, goalId }: Task, laneId: string | null | undefined): string | null {
  const isFirst = [listId, goalId].some((id) => id && laneId === impliedLaneId(id));
  return isFirst ? null : (laneId ?? null);
}

/** Tasks with the same key are equal in everything by which a person would tell them apart. */
function twinTaskKey(task: Task): string {
  return JSON.stringify([
    plainTitle(task),
    task.status,
    task.status === 'done' ? (task.doneAt ?? '').slice(0, 10) : '',
    task.scheduledFor ?? null,
    // Two of a series can be done on one day.
    usualDay(task) ?? null,
    task.scheduledStart ?? null,
    task.deadline ?? null,
    task.listId ?? null,
    // What is to be done in two columns or by two people is written down for each. A done one may have left its column.
    chosenLane(task, task.laneId),
    chosenLane(task, task.doneFromLaneId),
    task.bandId ?? null,
    task.assignee ?? null,
    task.goalId ?? null,
    task.pillarId ?? null,
    task.repeat ? JSON.stringify(task.repeat) : null,
    (task.note ?? '').trim(),
    impactOf(task),
    Boolean(task.starred),
    // Merging two reminders into one would lose the other.
    task.remindAt ?? null,
  ]);
}

// Two devices or two syncs have each made a task for the same Google task. The one changed last is the most current.
function googleTwins(group: readonly Task[]): TwinGroup {
  const changedAt = (task: Task) => task.updatedAt ?? task.createdAt ?? '';
  const [keep, ...drop] = [...group].sort((a, b) => compareKeys(changedAt(b), changedAt(a))) as [
    Task,
    ...Task[],
  ];
  return { keep, drop };
}

function twinsByContents(group: readonly Task[]): TwinGroup {
  const oldestFirst = [...group].sort(
    (a, b) => compareKeys(a.createdAt ?? '', b.createdAt ?? '') || compareKeys(a.id, b.id),
  ) as [Task, ...Task[]];
  const keep = oldestFirst.find((task) => task.gtaskId) ?? oldestFirst[0];
  return { keep, drop: oldestFirst.filter((task) => task !== keep) };
}

const byGoogleTask = derivedGroups(
  'tasks',
  () =>
    ({ gtaskId, status }) =>
      gtaskId && status !== 'released' ? [gtaskId] : [],
);

// Most titles are unique. Grouping by title first means that only few tasks need the whole key.
const byTitle = derivedGroups(
  'tasks',
  () => (task) => (task.status === 'released' || task.twinKept ? [] : [plainTitle(task)]),
);

const twinKeysOf = derivedOfEach(
  (task: Task) => task,
  () => twinTaskKey,
);

/**
 * Tasks that exist more than once: several linked to the same Google task, or several with the same contents.
 *
 * Tasks that the person keeps apart on purpose are never matched by their contents.
 */
export const findTwinTasks = derived((plan): TwinGroup[] => {
  const sameGoogleTask = byGoogleTask(plan).shared;
  const settled = new Set(sameGoogleTask.flat());
  const alike = byTitle(plan)
    .shared.flat()
    .filter((task) => !settled.has(task));
  const keys = twinKeysOf(plan, alike);
  const sameContents = [...groupByEach(alike, (_task, place) => [keys[place]]).values()];
  return [
    ...sameGoogleTask.map(googleTwins),
    ...sameContents.filter((group) => group.length > 1).map(twinsByContents),
  ];
});

/** A task as it is now, or the equal one into which it was merged. */
export function taskOrTwin({ tasks }: Pick<PlanDocument, 'tasks'>, task: Task): Task | undefined {
  const isTwin = (other: Task) => other.title === task.title && twinTaskKey(other) === twinTaskKey(task);
  return recordById(tasks, task.id) ?? tasks.find(isTwin);
}

/** Whether a dropped task has a Google task of its own, which has to be deleted as well. */
export function twinHasOtherGoogleId({ keep }: Pick<TwinGroup, 'keep'>, dropped: Task): boolean {
  return Boolean(keep.gtaskId && dropped.gtaskId && keep.gtaskId !== dropped.gtaskId);
}
