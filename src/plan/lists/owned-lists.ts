import type { BoardRef } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { Goal, Project } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The goal or project to which a hidden list belongs, or null for any other list. */
export function ownerOfList(list: PlanList): BoardRef | null {
  if (!list.isDefault) return null;
  if (list.goalId) return { kind: 'goal', id: list.goalId };
  return list.projectId ? { kind: 'project', id: list.projectId } : null;
}

/** The board on which a list is shown. */
export function boardOfList(plan: PlanDocument, listId: string | null | undefined): BoardRef | null {
  const list = recordById(plan.lists, listId);
  return list ? (ownerOfList(list) ?? { kind: 'list', id: list.id }) : null;
}

/** The list behind a board: the list itself, or the hidden one of a goal or project, if that has one. */
export function listIdOfBoard(plan: PlanDocument, { kind, id }: BoardRef): string | undefined {
  if (kind === 'list') return id;
  const owner = kind === 'goal' ? 'goalId' : 'projectId';
  return plan.lists.find((list) => list.isDefault && list[owner] === id)?.id;
}

/** The name of a list. The hidden list of a goal or project has the title of its owner. */
export function listLabel(plan: PlanDocument, list: PlanList): string {
  const owner = ownerOfList(list);
  const titled = recordById<Goal | Project>(owner?.kind === 'goal' ? plan.goals : plan.projects, owner?.id);
  return titled?.title ?? list.name;
}

/** The name of the list with this id, or undefined if there is no such list. */
export function listLabelById(plan: PlanDocument, listId: string | null | undefined): string | undefined {
  const list = recordById(plan.lists, listId);
  return list && listLabel(plan, list);
}

/** Whether tasks can be put on a list: it is not archived, and the owner of a hidden list has not ended. */
export function isListLive(plan: PlanDocument, list: PlanList): boolean {
  if (list.archivedAt) return false;
  const owner = ownerOfList(list);
  if (owner?.kind === 'goal') {
    const goal = recordById(plan.goals, owner.id);
    return goal !== undefined && !goal.archivedAt && goal.status !== 'released';
  }
  if (owner?.kind === 'project') {
    const project = recordById(plan.projects, owner.id);
    return project?.status === 'active' && !project.archivedAt;
  }
  return true;
}
