import type { IsoTime } from '#foundation/basic-types.ts';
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
export function leftInGoogle(task: Task, isByHand: boolean, at: IsoTime): GtaskGoneEntry | undefined {
  const { id, gtaskId, gtaskList: list = null, gtaskBase } = task;
  const entry = { id: gtaskId ?? id, list, at, task: id, why: isByHand ? 'deleted' : 'gone' } as const;
  if (gtaskId) return isByHand ? entry : { ...entry, kept: true };
  return gtaskBase ? { ...entry, kept: true, made: gtaskBase } : undefined;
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
