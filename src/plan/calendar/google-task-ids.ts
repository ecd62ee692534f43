import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import { stableId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { GtaskSnapshot, Task } from '#plan/document/task-types.ts';
import { rootOfTask } from '#plan/lists/board-reads.ts';
import { type GoogleBoard, googleBoardRecord } from './google-task-links.ts';
import { type GoogleTask, gtaskFieldsOfGoogle, gtaskFieldsOfTask } from './google-tasks-fields.ts';

/**
 * The tasks that were made here for a Google task, when one of them was last deleted, and the id for the next one.
 * Usually there is only one. Another one is made if the Google list is linked again, and the earlier task is on another
 * list by then or was deleted.
 *
 * The ids are derived from that of the Google task, so that every device makes the same ones.
 */
export function tasksMadeFor(
  plan: PlanDocument,
  googleId: string,
): { made: Task[]; deletedAt: IsoTime; nextId: string } {
  const made: Task[] = [];
  let deletedAt = '';
  for (let count = 1; ; count++) {
    const id = stableId('t', `g:${googleId}${count > 1 ? ` ${count}` : ''}`);
    const task = recordById(plan.tasks, id);
    const tomb = plan.tombs?.[id];
    if (task) made.push(task);
    else if (!tomb) return { made, deletedAt, nextId: id };
    else if (tomb > deletedAt) deletedAt = tomb;
  }
}

const tasksOnceLinked = derivedGroups(
  'tasks',
  () =>
    ({ gtaskWas = [] }) =>
      gtaskWas,
);

/** The tasks that were made for a Google task, or that it mirrored until their list was unlinked. */
export function tasksOfGoogleTask(plan: PlanDocument, googleId: string): Task[] {
  return [...(tasksOnceLinked(plan).get(googleId) ?? []), ...tasksMadeFor(plan, googleId).made];
}

/** Whether a task was moved to a board that has never been linked to Google, or that was linked by then. */
function wasMovedAway(plan: PlanDocument, task: Task): boolean {
  const board = rootOfTask(plan, { listId: task.listId });
  const { gtaskListId, gtaskLinkedAt, gtaskUnlinkedAt } = (board && googleBoardRecord(plan, board)) ?? {};
  return gtaskListId ? (task.fieldAt?.listId ?? '') > (gtaskLinkedAt ?? '') : !gtaskUnlinkedAt;
}

/**
 * Whether a Google task without a task here gets one on a board. At the first sync after the board was linked,
 * everything comes that wasn't deleted here since, or moved elsewhere. Later on, a task that was made once isn't made
 * again.
 */
export function comesFromGoogle(plan: PlanDocument, board: GoogleBoard, googleId: string): boolean {
  const { gtaskLinkedAt = '', gtaskSyncedAt } = googleBoardRecord(plan, board) ?? {};
  const { deletedAt } = tasksMadeFor(plan, googleId);
  const tasks = tasksOfGoogleTask(plan, googleId);
  if (gtaskSyncedAt) return tasks.length === 0 && !deletedAt;
  return deletedAt <= gtaskLinkedAt && !tasks.some((task) => wasMovedAway(plan, task));
}

/**
 * What a task and its Google task count as having agreed on when they are linked again. In fields that were changed
 * here since they were unlinked, or later than anything at Google, it is Google's value, so that the one from here is
 * kept. In all others it is the other way round.
 */
export function relinkedBase(task: Task, google: GoogleTask, unlinkedAt: IsoTime | undefined): GtaskSnapshot {
  const [mine, theirs] = [gtaskFieldsOfTask(task), gtaskFieldsOfGoogle(google, task)];
  const { updated = '' } = google;
  const since = unlinkedAt && unlinkedAt < updated ? unlinkedAt : updated;
  const isNews = (field: keyof Task) => (task.fieldAt?.[field] ?? '') > since;
  return {
    title: (isNews('title') ? theirs : mine).title,
    notes: (isNews('note') ? theirs : mine).notes,
    due: (isNews('scheduledFor') ? theirs : mine).due,
    done: (isNews('status') ? theirs : mine).done,
  };
}
