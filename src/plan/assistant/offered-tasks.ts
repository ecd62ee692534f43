import type { IsoTime } from '#foundation/basic-types.ts';
import { groupBy } from '#foundation/grouping.ts';
import { foldSpaces } from '#foundation/text.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { AssistantProposal, TaskProposal } from './proposals.ts';

/** An answer that offers something: when it came, and everything that it offers. */
export interface Offer {
  readonly at: IsoTime;
  readonly group: readonly AssistantProposal[];
}

/** How far the clocks of a device and of the Assistant's service may be apart. */
const clocksApartMs = 60 * 60_000;

/** Whether a record was made after an offer. If it isn't known when the offer came, every record counts. */
export function isMadeSince({ createdAt }: { createdAt: IsoTime }, offer: Offer | undefined): boolean {
  return !(Date.parse(createdAt) < Date.parse(offer?.at ?? '') - clocksApartMs);
}

/** A name in the form in which names are compared. */
export const nameKey = (name: string): string => foldSpaces(name).toLowerCase();

const tasksByTitle = derived(({ tasks }) =>
  groupBy(
    tasks.filter(({ createdBy }) => createdBy === 'coach'),
    ({ title }) => nameKey(title),
  ),
);

/**
 * Whether the plan already has the task that a proposal would add. People ask for the same thing again. So a task with
 * this name that existed before the offer counts only if it is still open and on the offered day. An answer can also
 * offer several tasks with the same name, each of which needs a task of its own.
 */
export function isTaskMade(plan: PlanDocument, item: TaskProposal, offer: Offer | undefined): boolean {
  const title = nameKey(item.title);
  const left = [...(tasksByTitle(plan).get(title) ?? [])];
  if (left.length === 0) return false;
  const isTwin = (other: AssistantProposal): other is TaskProposal =>
    other.type === 'task' && nameKey(other.title) === title;
  const twins = new Set([...(offer?.group.filter(isTwin) ?? []), item]);

  const isOnDay = ({ scheduledFor }: Task, twin: TaskProposal) =>
    scheduledFor === (twin.scheduledFor ?? null);
  const isAtTime = (task: Task, twin: TaskProposal) =>
    isOnDay(task, twin) && task.scheduledStart === (twin.time ?? null);
  // First the tasks that are still where they were offered, then those that were moved.
  for (const isLike of [isAtTime, isOnDay, () => true]) {
    for (const twin of twins) {
      const isIts = (task: Task) =>
        isLike(task, twin) &&
        (isMadeSince(task, offer) || (task.status === 'open' && (!twin.scheduledFor || isOnDay(task, twin))));
      const at = left.findIndex(isIts);
      if (at < 0) continue;
      if (twin === item) return true;
      left.splice(at, 1);
      twins.delete(twin);
    }
  }
  return false;
}
