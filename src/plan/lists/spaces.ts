import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { rootOfTask } from './board-reads.ts';
import { currentSpace, inCurrentSpace } from './current-space.ts';

/** A record of any kind that is in a space, by itself or through the record it belongs to. */
export interface SpaceThing {
  task?: Task | undefined;
  note?: Note | undefined;
  habit?: Habit | undefined;
  vision?: { spaceId?: string } | undefined;
}

/** The space of a list. One without a space of its own is in the space of its goal. */
function spaceOfList(plan: PlanDocument, list: PlanList): string | undefined {
  return list.spaceId ?? recordById(plan.goals, list.goalId)?.spaceId;
}

/** The space of a list, goal or notebook. */
export function spaceOfContainer(plan: PlanDocument, id: string | null | undefined): string | undefined {
  const list = recordById(plan.lists, id);
  if (list) return spaceOfList(plan, list);
  return recordById(plan.goals, id)?.spaceId ?? recordById(plan.notepads, id)?.spaceId;
}

/** The space of a task: that of its list, else that of its goal. */
export function spaceOfTask(plan: PlanDocument, task: Pick<Task, 'goalId' | 'listId'>): string | undefined {
  const list = recordById(plan.lists, task.listId);
  return (list && spaceOfList(plan, list)) ?? recordById(plan.goals, task.goalId)?.spaceId;
}

/** The id of the board that a habit or note belongs to. */
export function containerOfThing(plan: PlanDocument, thing: SpaceThing): string | undefined {
  const { habit, note } = thing;
  if (habit) return rootOfTask(plan, habit)?.id ?? habit.projectId ?? undefined;
  switch (note?.attachedToType) {
    case 'goal':
    case 'project':
      return note.attachedToId ?? undefined;
    case 'list':
      return rootOfTask(plan, { listId: note.attachedToId ?? null })?.id;
    case 'task': {
      const task = recordById(plan.tasks, note.attachedToId);
      return task && rootOfTask(plan, task)?.id;
    }
    default:
      return undefined;
  }
}

/** The space of any record. */
export function spaceOfThing(plan: PlanDocument, thing: SpaceThing): string | undefined {
  if (thing.task) return spaceOfTask(plan, thing.task);
  if (thing.vision) return thing.vision.spaceId;
  const own = thing.habit?.spaceId ?? spaceOfContainer(plan, thing.note?.notebookId);
  return own ?? spaceOfContainer(plan, containerOfThing(plan, thing));
}

/** Whether a list, goal or notebook is in the current space. */
export function containerInSpace(plan: PlanDocument, id: string | null | undefined): boolean {
  return currentSpace() === 'all' || inCurrentSpace(plan, spaceOfContainer(plan, id));
}

/**
 * Whether a task is in the current space. On a personal list, it is personal, also if it serves a goal that is in a
 * space, where it is shown as well.
 */
export function taskInSpace(plan: PlanDocument, task: Pick<Task, 'goalId' | 'listId'>): boolean {
  if (currentSpace() === 'all' || inCurrentSpace(plan, spaceOfTask(plan, task))) return true;
  const list = recordById(plan.lists, task.listId);
  // The Inbox and the hidden lists are for tasks of all spaces.
  return list !== undefined && !list.isDefault && inCurrentSpace(plan, spaceOfList(plan, list));
}

/** Whether any record is in the current space. */
export function thingInSpace(plan: PlanDocument, thing: SpaceThing): boolean {
  if (thing.task) return taskInSpace(plan, thing.task);
  return currentSpace() === 'all' || inCurrentSpace(plan, spaceOfThing(plan, thing));
}

/** Whether a habit is in the current space. */
export function habitInSpace(plan: PlanDocument, habit: Habit): boolean {
  return thingInSpace(plan, { habit });
}

/** Whether the current space leaves out any of the records with these ids. */
export function leavesOutOfSpace(plan: PlanDocument, ids: readonly string[]): boolean {
  const { lists, goals, notepads, tasks, notes, habits } = plan;
  const asked = new Set(ids);
  const isAsked = ({ id }: { id: string }) => asked.has(id);
  return (
    [...lists, ...goals, ...notepads].filter(isAsked).some(({ id }) => !containerInSpace(plan, id)) ||
    tasks.filter(isAsked).some((task) => !taskInSpace(plan, task)) ||
    notes.filter(isAsked).some((note) => !thingInSpace(plan, { note })) ||
    habits.filter(isAsked).some((habit) => !habitInSpace(plan, habit))
  );
}

/** Whether something shared with the person is in the current space. */
export function shareInSpace(plan: PlanDocument, shareId: string): boolean {
  return currentSpace() === 'all' || inCurrentSpace(plan, plan.settings.shareSpaces?.[shareId]);
}

/** The shares that are in the current space. */
export function sharedInSpace<T extends { id: string }>(plan: PlanDocument, shares: readonly T[]): T[] {
  return shares.filter((share) => shareInSpace(plan, share.id));
}
