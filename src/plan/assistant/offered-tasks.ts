import type { IsoTime } from '#foundation/basic-types.ts';
import { groupBy } from '#foundation/grouping.ts';
import { foldSpaces } from '#foundation/text.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { AssistantProposal, TaskProposal } from './proposals.ts';

/** An answer that offers something: when it came, and all that it offers. */
export interface Offer {
  readonly at: IsoTime;
  readonly group: readonly AssistantProposal[];
}

/** How far the clocks of a device and of the Assistant's service may be apart. */
const clocksApartMs = 60 * 60_000;

/** Whether a record was made after an offer. Where it isn't known when that came, any was. */
export function isMadeSince({ createdAt }: { createdAt: IsoTime }, offer: Offer | undefined): boolean {
  return !(Date.parse(createdAt) < Date.parse(offer?.at ?? '') - clocksApartMs);
}

/** A name as it is compared with others. */
export const nameKey = (name: string): string => foldSpaces(name).toLowerCase();

const tasksByTitle = derived(({ tasks }) =>
  groupBy(
    tasks.filter(({ createdBy }) => createdBy === 'coach'),
    ({ title }) => nameKey(title),
  ),
);

/**
 * Whether the plan has the task that a proposal would add. People ask for the same thing again, so one of that name that
 * was there before the offer counts only while it is still to be done, on that day. An answer can also offer several of
 * one name: then each needs a task of its own.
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
  // Those that stand where they were offered first; others were moved since.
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
