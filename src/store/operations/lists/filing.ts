import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import { ownerOfList } from '#plan/lists/owned-lists.ts';
import type { ItemDestination } from '#plan/typing/destinations.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The pillar fields of a list after its main pillar is replaced or removed. */
const withMainPillar = (list: PlanList, pillarId?: string) =>
  pillarFields([pillarId, ...pillarIdsOf(list).slice(1)]);

/** What a board can belong to. */
export interface BoardHome {
  kind: 'goal' | 'pillar' | 'none';
  id?: string;
}

/** Filing tasks under lists, pillars and goals, and boards under goals and pillars. */
export const filingOperations = {
  /** Moves a task to a list. The task gets the list's goal and pillars, and leaves its column. */
  moveTaskToList(this: PlanStore, taskId: string, listId: string): void {
    const task = recordById(this.data.tasks, taskId);
    const list = recordById(this.data.lists, listId);
    if (!task || !list) return;
    const isFresh = this.fresh.has(taskId);
    // A task of a goal stands with the goal, even if it is on this list, and leaves it. Others keep their pillars here.
    const isThere = task.listId === listId && (task.goalId ?? null) === (list.goalId ?? null);
    if (isThere && !isFresh) return;
    const pillarIds = list.goalId ? [] : pillarIdsOf(list);
    const keepsPillars = pillarIds.join() === pillarIdsOf(task).join();
    this.updateTask(taskId, {
      listId,
      goalId: list.goalId ?? null,
      ...(!keepsPillars && pillarFields(pillarIds)),
      ...(task.laneId && task.listId !== listId && { laneId: null }),
    });
    if (!isFresh) return;
    this.applyTaskDefaults(task, listId);
  },

  /**
   * Files a task under a pillar, which becomes its main one, or under a goal. A project stands for the goal that it
   * serves.
   */
  fileTaskUnder(this: PlanStore, taskId: string, kind: 'pillar' | 'goal' | 'project', id: string): void {
    const task = recordById(this.data.tasks, taskId);
    if (!task) return;
    if (kind === 'pillar') {
      const pillar = pillarById(this.data, id);
      const pillarIds = pillarIdsOf(task);
      if (!pillar || pillarIds.includes(id)) return;
      this.batch(`Linked to ${pillar.name}`, () => this.setPillars('task', taskId, [id, ...pillarIds]));
      return;
    }
    const project = kind === 'project' ? recordById(this.data.projects, id) : undefined;
    const target = kind === 'goal' ? recordById(this.data.goals, id) : project;
    const goalId = project ? project.goalId : target?.id;
    if (!target || !goalId || goalId === task.goalId) return;
    this.batch(`Linked to ${target.title}`, () => this.updateTask(taskId, { goalId }));
  },

  /** Files a task where its typed line said; with `keepList` it stays on its list. */
  applyDestination(this: PlanStore, taskId: string, destination: ItemDestination, keepList = false): void {
    const task = recordById(this.data.tasks, taskId);
    if (!task) return;
    const { kind, id, listId } = destination;
    if (kind === 'list') {
      if (listId && listId !== task.listId && !keepList) this.moveTaskToList(taskId, listId);
    } else if (kind === 'pillar') {
      const pillarIds = pillarIdsOf(task);
      if (!pillarIds.includes(id)) this.setPillars('task', taskId, [...pillarIds, id]);
    } else if (task.goalId !== id) this.updateTask(taskId, { goalId: id });
  },

  /** Puts a list or a project under a goal or a pillar, or under none. */
  setBoardHome(this: PlanStore, kind: 'list' | 'project', id: string, home: BoardHome): void {
    const goalId = home.kind === 'goal' ? home.id : undefined;
    const pillarId = home.kind === 'pillar' ? home.id : undefined;
    if (kind === 'project') {
      const project = this.edit('projects', id);
      if (!project) return;
      const goal = recordById(this.data.goals, goalId);
      project.goalId = goalId ?? null;
      if (goal) project.pillarId = goal.pillarId ?? '';
      else if (pillarId) project.pillarId = pillarId;
    } else {
      const list = this.edit('lists', id);
      if (!list || list.isDefault) return;
      Object.assign(list, goalId ? pillarFields([]) : withMainPillar(list, pillarId));
      if (goalId) list.servesGoalId = goalId;
      else delete list.servesGoalId;
    }
  },

  /** Makes a pillar the main one of a list, replacing the previous one. */
  setListPillar(this: PlanStore, id: string, pillarId: string): void {
    const list = this.edit('lists', id);
    if (!list || ownerOfList(list)) return;
    Object.assign(list, withMainPillar(list, pillarId));
  },
};
