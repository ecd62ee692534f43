import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { googleTaskFields } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { GtaskGoneEntry, Task } from '#plan/document/task-types.ts';
import { uniqueIds } from '#plan/links/record-links.ts';

const queueLimit = 1000;

/** Queues the removal of a Google task, unless its removal is already waiting in the queue. */
export function goneInGoogle(plan: PlanDocument, entry: GtaskGoneEntry): void {
  plan.gtaskGone ??= [];
  const queue = plan.gtaskGone;
  const queued = queue.findIndex(({ id }) => id === entry.id);
  const old = queue[queued];
  if (old && !old.sent && !old.kept) return;
  if (old) queue.splice(queued, 1);
  queue.push(entry);
  if (queue.length <= queueLimit) return;
  const sent = queue.findIndex((each) => each.sent);
  queue.splice(Math.max(sent, 0), 1);
}

/**
 * The queue entry for the Google task of a task that was removed, even if that Google task is only just being created.
 */
export function leftInGoogle(
  { lists }: PlanDocument,
  task: Task,
  isByHand: boolean,
  at: IsoTime,
): GtaskGoneEntry | undefined {
  const { id, listId, status, gtaskId, gtaskWas, gtaskList = null, gtaskBase } = task;
  const why = isByHand ? 'deleted' : 'gone';
  const entry = { id: gtaskId ?? id, list: gtaskList, at, task: id, why } as const;
  if (gtaskId) return isByHand ? entry : { ...entry, kept: true };
  if (gtaskBase) return { ...entry, kept: true, made: gtaskBase };
  if (status !== 'released') return undefined;
  // What was set aside may still be in Google, but must not come back to its list as a new task.
  const [was, list] = [gtaskWas?.at(-1), recordById(lists, listId)?.gtaskListId];
  return was && list ? { ...entry, id: was, list, why: 'gone', kept: true } : undefined;
}

/** The ids of the Google tasks that were deleted from here. A copy may also have been deleted there. */
export function sentRemovals({ gtaskGone = [] }: PlanDocument): Set<string> {
  return new Set(gtaskGone.flatMap(({ id, sent, why }) => (sent && why !== 'copy' ? id : [])));
}

/** Unlinks a task from the Google task that mirrors it. */
export function forgetGoogleTask(task: Task): void {
  for (const field of googleTaskFields) delete task[field];
}

/** Unlinks a task from its Google task, but lets it find that one again when its list is linked again. */
export function leaveGoogleTask(task: Task): void {
  const { gtaskId, gtaskWas = [] } = task;
  const was = uniqueIds([...gtaskWas, gtaskId]);
  forgetGoogleTask(task);
  if (was.length > 0) task.gtaskWas = was;
}
