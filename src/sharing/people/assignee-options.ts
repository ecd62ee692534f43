import { getShareEngine, isSharingAvailable } from '#cloud/sharing/current-share-engine.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { recordById } from '#foundation/records.ts';
import { customAssigneeRef, isCustomAssigneeRef } from '#plan/document/assignees.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { CustomAssignee } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { Share, SharedKind } from '#plan/sharing/share-state.ts';

/** Somebody to whom a task can be assigned. */
export interface AssigneeOption {
  /** The value that the task stores in `assignee`. */
  ref: string;
  name: string;
  /** Shown below the name. */
  sub?: string | undefined;
  image?: CustomAssignee['image'];
  /** Whether this is a member of a share, with an account. */
  person?: boolean;
  /** Set on one of the person's own custom assignees that isn't on the share yet. Picking it adds it to the share. */
  adds?: CustomAssignee;
}

/** The owner and the members of a share, the owner first. */
export function sharePeopleOptions(engine: ShareEngine, shareId: string): AssigneeOption[] {
  const titles: Partial<Record<string, string>> = { owner: 'Owner', coowner: 'Co-owner' };
  return engine.people(shareId).map(({ id, label }) => ({
    ref: id,
    name: label,
    sub: titles[engine.roleOf(shareId, id) ?? ''],
    person: true,
  }));
}

/** Custom assignees as options of the picker. */
export function customAssigneeOptions(assignees: readonly CustomAssignee[] | undefined): AssigneeOption[] {
  return (assignees ?? []).map(({ id, name, description, image }) => ({
    ref: customAssigneeRef(id),
    name,
    sub: description,
    image,
  }));
}

/** The person's own custom assignees that aren't on the share yet. */
export function assigneesToAdd(engine: ShareEngine, shareId: string): AssigneeOption[] {
  const known = engine.assigneesOf(shareId);
  const { assignees = [] } = engine.store.data.settings;
  const others = assignees.filter(({ id }) => !recordById(known, id));
  return customAssigneeOptions(others).map((option, at) => ({
    ...option,
    adds: others[at] as CustomAssignee,
  }));
}

/** The option that matches the `assignee` of a task. */
export function findAssigneeOption(
  ref: string | null | undefined,
  people: readonly AssigneeOption[],
  customs: readonly AssigneeOption[],
): AssigneeOption | undefined {
  return ref ? (isCustomAssigneeRef(ref) ? customs : people).find((option) => option.ref === ref) : undefined;
}

/** The assignee of a task on a share. */
export function sharedAssigneeOption(
  engine: ShareEngine,
  shareId: string,
  ref: string | null | undefined,
): AssigneeOption | undefined {
  if (!ref) return undefined;
  const customs = customAssigneeOptions(engine.assigneesOf(shareId));
  return findAssigneeOption(ref, sharePeopleOptions(engine, shareId), customs);
}

/** The fields of a task that decide which boards show it. */
type BoardedTask = Pick<Task, 'listId'> & Partial<Pick<Task, 'goalId'>>;

/**
 * The share on which others see a task of the plan. This is the share of the list's goal or project, or otherwise of
 * the list itself.
 */
export function taskShare(plan: PlanDocument, { listId, goalId }: BoardedTask): Share | undefined {
  const engine = getShareEngine();
  if (!engine) return undefined;
  const list = recordById(plan.lists, listId);
  const boards: [SharedKind, string | null | undefined][] = [
    ['goal', list?.goalId],
    ['project', list?.projectId],
    ['list', list?.id],
    // A task can also belong to a goal while it is on a list that doesn't.
    ['goal', goalId],
  ];
  return boards
    .map(([kind, id]) => (id ? engine.shareOf(kind, id) : undefined))
    .find((share) => share && engine.membersOf(share.id).length > 0);
}

/** A share that can be reached, with its engine. */
export interface WorkingShare {
  engine: ShareEngine;
  id: string;
}

/** The share of a task. Undefined while sharing isn't available. */
export function workingShare(plan: PlanDocument, task: BoardedTask): WorkingShare | undefined {
  const engine = isSharingAvailable() ? getShareEngine() : undefined;
  const share = engine && taskShare(plan, task);
  return share && { engine, id: share.id };
}

/** The assignee of a task in the plan: a member of its share, or one of the person's own custom assignees. */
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
