import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { Task, TaskTemplate } from '#plan/document/task-types.ts';
import { makeTemplate, templateTasks } from '#plan/tasks/task-templates.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Sets of tasks that are kept so that they can be made again. */
export const templateOperations = {
  saveTemplate(this: PlanStore, name: string, tasks: readonly Task[]): TaskTemplate {
    this.data.templates ??= [];
    const { templates } = this.data;
    const template = { ...makeTemplate(name, tasks, this.id), order: templates.length };
    templates.push(template);
    return template;
  },

  renameTemplate(this: PlanStore, id: string, name: string): void {
    const template = this.edit('templates', id);
    if (!template || !name.trim()) return;
    template.name = name.trim();
  },

  deleteTemplate(this: PlanStore, id: string): void {
    this.data.templates = (this.data.templates ?? []).filter((template) => template.id !== id);
  },

  /** Makes the tasks of a template, starting on a given day, and on a list if one is given. */
  runTemplate(this: PlanStore, id: string, firstDay: DayKey, listId?: string | null): Task[] {
    const template = recordById(this.data.templates, id);
    if (!template) return [];
    return this.batch(`Ran the template “${template.name}”`, () =>
      templateTasks(template, firstDay).map(({ title, steps, tags, ...outline }) => {
        const task = this.addTask(title, {
          ...outline,
          ...(tags && { tags: [...tags] }),
          ...(steps.length && { steps: steps.map((step) => ({ ...step, id: this.id('st') })) }),
        });
        if (listId) this.moveTaskToList(task.id, listId);
        return task;
      }),
    );
  },
};
