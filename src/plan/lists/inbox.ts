import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { migrationId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { listIdFrom } from './converted-boards.ts';

function newDefaultList(name: string, order: number): PlanList {
  return {
    id: migrationId('l'),
    name,
    pillarId: null,
    goalId: null,
    projectId: null,
    isDefault: true,
    isInbox: false,
    order,
    createdAt: todayKey(),
  };
}

/** The Inbox of a plan. If it is missing, it is created as the first list. */
export function ensureInbox(plan: PlanDocument): PlanList {
  plan.lists ??= [];
  const found = plan.lists.find((list) => list.isInbox);
  if (found) {
    // Earlier versions called it that.
    if (found.name === 'Unassigned') found.name = 'Inbox';
    return found;
  }
  const inbox = { ...newDefaultList('Inbox', -1), isInbox: true };
  plan.lists.unshift(inbox);
  return inbox;
}

const ownerFields = { pillar: 'pillarId', goal: 'goalId', project: 'projectId' } as const;

/** The hidden list that holds the tasks of a pillar, goal or project. If it is missing, it is created. */
export function defaultListFor(
  plan: PlanDocument,
  owner: { type: keyof typeof ownerFields; id: string; name: string },
): PlanList {
  const field = ownerFields[owner.type];
  const id = listIdFrom(owner.id);
  const found =
    plan.lists.find((list) => list.isDefault && !list.isInbox && list[field] === owner.id) ??
    recordById(plan.lists, id);
  if (found) return found;
  const made = { ...newDefaultList(owner.name, plan.lists.length), id, [field]: owner.id };
  plan.lists.push(made);
  return made;
}

/**
 * The list for tasks from quick capture.
 *
 * Archived and Someday lists are skipped, because a new task would be seen nowhere there.
 */
export function captureList(plan: PlanDocument): PlanList | undefined {
  const lists = plan.lists ?? [];
  const open = lists.filter((list) => !list.archivedAt && !list.someday);
  return (
    open.find((list) => list.isCapture) ??
    open.find((list) => list.isInbox) ??
    open.find((list) => !list.isDefault) ??
    lists.find((list) => list.isInbox) ??
    open[0] ??
    lists[0]
  );
}

/**
 * Whether a task lies where new tasks of goals land, and not on a list that somebody has chosen for it, or that keeps it
 * out of sight.
 */
export function isUnfiled(plan: PlanDocument, { listId }: Pick<Task, 'listId'>): boolean {
  const list = recordById(plan.lists, listId);
  return !list || (!list.secluded && (list.isInbox || list === captureList(plan)));
}
