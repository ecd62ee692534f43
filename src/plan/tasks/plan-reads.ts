import type { BoardRef, DayKey } from '#foundation/basic-types.ts';
import { monthEnd } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { Goal, Pillar, Project } from '#plan/document/goal-types.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  goalOfTask,
  pillarById,
  pillarOfList,
  resolveTaskPillar,
  userPillarId,
} from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';

/** How long a task without an estimate is taken to last. */
export const defaultTaskMinutes = 30;

/** How long a task is taken to last. */
export function taskMinutes(task: Pick<Task, 'estimateMin'>): number {
  return task.estimateMin > 0 ? task.estimateMin : defaultTaskMinutes;
}

/** The first and last day of a month written YYYY-MM. */
export function monthRange(month: string): { from: DayKey; to: DayKey } {
  const from = `${month}-01`;
  return { from, to: monthEnd(from) };
}

/** Whether a task brings a goal on that is worked on, not only kept up. */
export function advancesGoal(plan: PlanDocument, task: Pick<Task, 'goalId' | 'listId'>): boolean {
  const goal = recordById(plan.goals, goalOfTask(plan, task));
  return goal?.status === 'active' && !goal.archivedAt;
}

/** Makes a test that gives the id of a pillar back while the plan has it. */
export function pillarResolver(plan: PlanDocument): (id: string | null | undefined) => string | null {
  return (id) => pillarById(plan, id)?.id ?? null;
}

/** The pillars of the person's own making, in order. */
export function userPillars(plan: PlanDocument): Pillar[] {
  return plan.pillars.filter(({ system }) => !system).sort((a, b) => a.order - b.order);
}

/** Whether an id names no pillar of the person's own making. */
export function isNotUserPillar(plan: PlanDocument, id: string | null | undefined): boolean {
  return userPillarId(plan, id) === null;
}

/** The pillars of a task: its own, else that of its goal, else that of its list. */
export function pillarsOfTask(
  plan: PlanDocument,
  task: Pick<Task, 'goalId' | 'listId' | 'pillarId' | 'pillarIds'>,
): string[] {
  const own = pillarIdsOf(task);
  if (own.length) return own;
  const pillar = resolveTaskPillar(plan, task) ?? pillarOfList(plan, task.listId);
  return pillar ? [pillar] : [];
}

/** The goal or project whose hidden list a list is. */
function ownerOfList(list: PlanList): BoardRef | null {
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
  return plan.lists?.find((list) => list.isDefault && list[owner] === id)?.id;
}

/** What a list is called; the hidden list of a goal or project is called like that. */
export function listLabel(plan: PlanDocument, list: PlanList): string {
  const owner = ownerOfList(list);
  const titled = recordById<Goal | Project>(owner?.kind === 'goal' ? plan.goals : plan.projects, owner?.id);
  return titled?.title ?? list.name;
}

/** Whether tasks can be put on a list: neither it nor the goal or project whose hidden list it is has ended. */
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

/** The lists that carry a pillar of the person's own making, in order. */
export function pillarLists(plan: PlanDocument, pillarId: string): PlanList[] {
  if (isNotUserPillar(plan, pillarId)) return [];
  return (plan.lists ?? [])
    .filter((list) => !list.isInbox && !list.archivedAt && !ownerOfList(list))
    .filter((list) => pillarIdsOf(list).includes(pillarId))
    .sort((a, b) => (a.order ?? 0) - (b.order ?? 0));
}

/** The notebooks that carry a pillar of the person's own making. */
export function pillarNotebooks(plan: PlanDocument, pillarId: string): Notebook[] {
  if (isNotUserPillar(plan, pillarId)) return [];
  return (plan.notepads ?? []).filter((notebook) => pillarIdsOf(notebook).includes(pillarId));
}

/** The notebook in which a new note of a pillar goes: the one last written in. */
export function pillarNotebookId(plan: PlanDocument, pillarId: string): string | null {
  const ids = pillarNotebooks(plan, pillarId).map(({ id }) => id);
  let latest = { id: ids[0] ?? null, at: '' };
  if (ids.length < 2) return latest.id;
  for (const { notebookId, updatedAt, createdAt } of plan.notes) {
    const at = updatedAt ?? createdAt;
    if (notebookId && at > latest.at && ids.includes(notebookId)) latest = { id: notebookId, at };
  }
  return latest.id;
}

/** The list for a task that is made from an event: its calendar's, else the only one of its pillar. */
export function calendarList(
  plan: PlanDocument,
  pillarId: string | null,
  sourceId: string | null,
): PlanList | null {
  const source = recordById(plan.calendar?.sources, sourceId);
  const list = recordById(plan.lists, source?.taskListId);
  if (list && !list.archivedAt) return list;
  const [only, ...others] = pillarId ? pillarLists(plan, pillarId) : [];
  return others.length ? null : (only ?? null);
}
