import { getShareEngine, isSharingAvailable } from '#cloud/sharing/current-share-engine.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { recordById } from '#foundation/records.ts';
import { customAssigneeRef, isCustomAssigneeRef } from '#plan/document/assignees.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { Share, SharedKind } from '#plan/sync/share-state.ts';

/** Somebody to whom a task can be assigned. */
export interface AssigneeOption {
  /** What the task then holds in `assignee`. */
  ref: string;
  name: string;
  /** Stands under the name. */
  sub?: string | undefined;
  image?: CustomAssignee['image'];
  /** Somebody of a share, with an account of their own. */
  person?: boolean;
  /** The person's own custom assignee that a share gets when this is picked there. */
  adds?: CustomAssignee;
}

/** The people who have a part in a share, the owner first. */
export function sharePeopleOptions(engine: ShareEngine, shareId: string): AssigneeOption[] {
  const titles: Partial<Record<string, string>> = { owner: 'Owner', coowner: 'Co-owner' };
  return engine.people(shareId).map(({ id, label }) => ({
    ref: id,
    name: label,
    sub: titles[engine.roleOf(shareId, id) ?? ''],
    person: true,
  }));
}

/** Custom assignees as they are offered. */
export function customAssigneeOptions(assignees: readonly CustomAssignee[] | undefined): AssigneeOption[] {
  return (assignees ?? []).map(({ id, name, description, image }) => ({
    ref: customAssigneeRef(id),
    name,
    sub: description,
    image,
  }));
}

/** The person's own custom assignees that a share has yet to get. */
export function assigneesToAdd(engine: ShareEngine, shareId: string): AssigneeOption[] {
  const known = engine.assigneesOf(shareId);
  const { assignees = [] } = engine.store.data.settings;
  const others = assignees.filter(({ id }) => !recordById(known, id));
  return customAssigneeOptions(others).map((option, at) => ({
    ...option,
    adds: others[at] as CustomAssignee,
  }));
}

/** Whom the `assignee` of a task names, among those who are offered. */
export function findAssigneeOption(
  ref: string | null | undefined,
  people: readonly AssigneeOption[],
  customs: readonly AssigneeOption[],
): AssigneeOption | undefined {
  return ref ? (isCustomAssigneeRef(ref) ? customs : people).find((option) => option.ref === ref) : undefined;
}

/** To whom a task of a share is assigned. */
export function sharedAssigneeOption(
  engine: ShareEngine,
  shareId: string,
  ref: string | null | undefined,
): AssigneeOption | undefined {
  if (!ref) return undefined;
  const customs = customAssigneeOptions(engine.assigneesOf(shareId));
  return findAssigneeOption(ref, sharePeopleOptions(engine, shareId), customs);
}

/** What says on which boards a task is. */
type BoardedTask = Pick<Task, 'listId'> & Partial<Pick<Task, 'goalId'>>;

/** The share through which others see a task of the plan: that of its goal or project, else of its list. */
export function taskShare(plan: PlanDocument, { listId, goalId }: BoardedTask): Share | undefined {
  const engine = getShareEngine();
  if (!engine) return undefined;
  const list = recordById(plan.lists, listId);
  const boards: [SharedKind, string | null | undefined][] = [
    ['goal', list?.goalId],
    ['project', list?.projectId],
    ['list', list?.id],
    // A goal also has tasks on lists that are not its own.
    ['goal', goalId],
  ];
  return boards
    .map(([kind, id]) => (id ? engine.shareOf(kind, id) : undefined))
    .find((share) => share && engine.membersOf(share.id).length > 0);
}

/** A share that works, and what it works through. */
export interface WorkingShare {
  engine: ShareEngine;
  id: string;
}

/** The share of a task of the plan, while sharing works. */
export function workingShare(plan: PlanDocument, task: BoardedTask): WorkingShare | undefined {
  const engine = isSharingAvailable() ? getShareEngine() : undefined;
  const share = engine && taskShare(plan, task);
  return share && { engine, id: share.id };
}

/** To whom a task of the plan is assigned: somebody of its share, or one of the person's own custom assignees. */
export function planTaskAssigneeOption(
  plan: PlanDocument,
  task: BoardedTask & Pick<Task, 'assignee'>,
): AssigneeOption | undefined {
  const { assignee } = task;
  if (!assignee) return undefined;
  const share = workingShare(plan, task);
  return (
    (share && sharedAssigneeOption(share.engine, share.id, assignee)) ??
    findAssigneeOption(assignee, [], customAssigneeOptions(plan.settings.assignees))
  );
}
