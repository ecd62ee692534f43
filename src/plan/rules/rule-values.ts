import { recordById } from '#foundation/records.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { FeedItem } from '#plan/feeds/feed-item.ts';
import { pillarsOfTask, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { goalsOfTask, goalsServedByList, pillarIdsOf, uniqueIds } from '#plan/links/record-links.ts';
import { rootOfTask } from '#plan/lists/board-reads.ts';
import { containerOfThing } from '#plan/lists/spaces.ts';

/** The value that means any list, goal or project in a condition on the list. */
export const anyBoardValue = '*any-board';

/** The goal, project or list that an item lives on. */
export function boardOfItem(plan: PlanDocument, item: FeedItem): string | null {
  const board = item.kind === 'task' ? rootOfTask(plan, item.task)?.id : containerOfThing(plan, item);
  return board ?? null;
}

/** The board that decides whether an item is visible: that of its list, or of its goal if it is on no list. */
export function homeOfItem(plan: PlanDocument, item: FeedItem): string | null {
  const filed = item.kind === 'task' ? item.task : item.kind === 'habit' ? item.habit : undefined;
  return rootOfTask(plan, { listId: filed?.listId ?? null })?.id ?? boardOfItem(plan, item);
}

/**
 * The boards that a task counts as being on: the one it belongs to, and also its own list, unless that is the hidden
 * list of a goal or project.
 */
export function boardsOfTask(plan: PlanDocument, task: Task): string[] {
  const board = rootOfTask(plan, task)?.id;
  const list = recordById(plan.lists, task.listId);
  const ordinary = list && (!list.isDefault || list.isInbox);
  return uniqueIds([board, ordinary ? list.id : null]);
}

/** The pillar of what a note is attached to. */
export function attachedPillar(plan: PlanDocument, note: Note): string | null {
  const id = note.attachedToId;
  switch (note.attachedToType) {
    case 'pillar':
      return recordById(plan.pillars, id)?.id ?? null;
    case 'goal':
      return recordById(plan.goals, id)?.pillarId ?? null;
    case 'project':
      return recordById(plan.projects, id)?.pillarId ?? null;
    case 'list':
      return recordById(plan.lists, id)?.pillarId ?? null;
    case 'task': {
      const task = recordById(plan.tasks, id);
      return task ? (resolveTaskPillar(plan, task) ?? null) : null;
    }
    default:
      return null;
  }
}

/** The pillars of a note: its own, else that of what it is attached to. */
export function pillarsOfNote(plan: PlanDocument, note: Note): string[] {
  const own = pillarIdsOf(note);
  return own.length > 0 ? own : uniqueIds([attachedPillar(plan, note)]);
}

/** The choices of the simple column editor that are true of the links of a task. */
export function linkBuckets(plan: PlanDocument, task: Task): string[] {
  const list = recordById(plan.lists, task.listId);
  const goals = uniqueIds([...goalsOfTask(task), ...(list ? goalsServedByList(list) : [])]);
  const pillars = uniqueIds([
    ...pillarsOfTask(plan, task),
    ...goals.flatMap((id) => pillarIdsOf(recordById(plan.goals, id))),
  ]);
  if (goals.length + pillars.length === 0) return ['none'];
  const buckets = ['*'];
  if (goals.length > 0) buckets.push('anygoal', ...goals.map((id) => `goal:${id}`));
  if (pillars.length > 0) buckets.push('anypillar', ...pillars.map((id) => `pillar:${id}`));
  return buckets;
}
