import { todayKey } from '#foundation/dates.ts';
import { orderAfter } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { Project } from '#plan/document/goal-types.ts';
import { assignChanges, type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import { deleteOwnedLists, hiddenListOf } from '#store/operations/lists/owned-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Adding, changing and deleting projects. */
export const projectOperations = {
  /** Adds a project as the last one; its title gets a number when another board has it. */
  addProject(this: PlanStore, title: string, pillarId: string, fields: Changes<Project> = {}): Project {
    const project: Project = {
      id: this.id('pr'),
      pillarId,
      goalId: null,
      title: this.freeName('board', title),
      definitionOfDone: '',
      status: 'active',
      targetDate: null,
      createdAt: todayKey(),
      order: orderAfter(this.data.projects),
      ...withoutAbsent(fields),
    };
    this.data.projects.push(project);
    return project;
  },

  /** Changes a project. A title that another board has is not taken. */
  updateProject(this: PlanStore, id: string, changes: Changes<Project>): void {
    const project = this.edit('projects', id);
    if (!project) return;
    const { title, ...others } = changes;
    assignChanges(project, others);
    if (title !== undefined && !this.nameRefused('board', title, id, project.title)) project.title = title;
  },

  renameProject(this: PlanStore, id: string, name: string): void {
    const project = this.edit('projects', id);
    if (!project || this.nameRefused('board', name, id, project.title)) return;
    project.title = name.trim();
    const list = this.edit(hiddenListOf(this, 'projectId', id));
    if (list) list.name = project.title;
  },

  /** Deletes a project; its tasks and habits stay. */
  deleteProject(this: PlanStore, id: string): void {
    this.deletion('Deleted the project');
    const project = recordById(this.data.projects, id);
    if (!project) return;
    deleteOwnedLists(this, (list) => list.projectId === id, project.pillarId);
    for (const habit of this.data.habits) if (habit.projectId === id) this.edit(habit).projectId = null;
    this.data.projects = this.data.projects.filter((other) => other !== project);
    this.pruneShortcuts();
  },
};
