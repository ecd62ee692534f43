import { recordById } from '#foundation/records.ts';
import { numberRecords, stepRecord } from '#plan/document/neighbours.ts';
import type { Task, TaskStep } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

const inOrder = (steps: readonly TaskStep[]): TaskStep[] => steps.toSorted((a, b) => a.order - b.order);

function withoutStep({ steps = [] }: Task, id: string): TaskStep[] {
  const others = inOrder(steps.filter((step) => step.id !== id));
  numberRecords(others);
  return others;
}

/** The checklist of a task. */
export const stepOperations = {
  addStep(this: PlanStore, taskId: string, typed: string): void {
    const task = this.edit('tasks', taskId);
    const text = typed.trim();
    if (!task || !text) return;
    task.steps ??= [];
    task.steps.push({ id: this.id('st'), text, done: false, order: task.steps.length });
  },

  updateStep(this: PlanStore, taskId: string, stepId: string, changes: Partial<Omit<TaskStep, 'id'>>): void {
    const step = recordById(this.edit('tasks', taskId)?.steps, stepId);
    if (!step) return;
    Object.assign(step, changes);
  },

  /** Ticks a step of a task, or removes the tick, whichever `done` says. */
  toggleStep(this: PlanStore, taskId: string, stepId: string, done?: boolean): void {
    const step = recordById(recordById(this.data.tasks, taskId)?.steps, stepId);
    if (step) this.updateStep(taskId, stepId, { done: done ?? !step.done });
  },

  removeStep(this: PlanStore, taskId: string, stepId: string): void {
    const task = this.edit('tasks', taskId);
    if (!task || !recordById(task.steps, stepId)) return;
    this.checkpoint('Removed a step');
    task.steps = withoutStep(task, stepId);
  },

  /** Moves a step some places up or down. */
  moveStep(this: PlanStore, taskId: string, stepId: string, step: number): void {
    const task = this.edit('tasks', taskId);
    if (!task?.steps || !stepRecord(task.steps, stepId, step)) return;
    task.steps = inOrder(task.steps);
  },

  /** Makes a step a task of its own, filed like the task that it came from. */
  promoteStep(this: PlanStore, taskId: string, stepId: string): Task | null {
    const task = this.edit('tasks', taskId);
    const step = recordById(task?.steps, stepId);
    if (!task || !step) return null;
    return this.batch('Made a step its own task', () => {
      const { listId, goalId, pillarId, context } = task;
      const promoted = this.addTask(step.text, { listId, goalId, pillarId, context });
      task.steps = withoutStep(task, stepId);
      return promoted;
    });
  },
};
