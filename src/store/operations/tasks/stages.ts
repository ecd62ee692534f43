import { recordById } from '#foundation/records.ts';
import { defaultStages } from '#plan/document/plan-constants.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import type { Stage, Task } from '#plan/document/task-types.ts';
import { moveInList } from '#plan/pages/reorder.ts';
import { taskStage } from '#plan/tasks/task-queries.ts';
import type { PlanStore } from '#store/plan-store.ts';

const renumbered = (stages: readonly Stage[]): Stage[] => stages.map((stage, order) => ({ ...stage, order }));

/** The workflow statuses of the plan. */
export const stageReads = {
  stageById(this: PlanStore, id: string | null | undefined): Stage | null {
    return taskStage(this.data, { stageId: id ?? null });
  },
};

/** The workflow statuses of the plan, and setting the status of tasks. */
export const stageOperations = {
  /** The plan's own statuses. A plan without any gets the default ones as its own. */
  ownStages(this: PlanStore): Stage[] {
    const { settings } = this.data;
    if (!settings.stages?.length) settings.stages = structuredClone([...defaultStages]);
    return settings.stages;
  },

  /** Adds a status before the one that means done, or at the end. */
  addStage(this: PlanStore, label: string, hue: number): Stage | null {
    const name = label.trim();
    if (!name) return null;
    const stages = this.stages;
    const done = stages.findIndex((stage) => stage.means === 'done');
    const order = done < 0 ? stages.length : done;
    const stage: Stage = { id: this.id('stage'), label: name, hue, order };
    this.data.settings.stages = renumbered(stages.toSpliced(order, 0, stage));
    return this.stageById(stage.id);
  },

  updateStage(this: PlanStore, id: string, changes: Changes<Omit<Stage, 'id'>>): void {
    const stage = recordById(this.ownStages(), id);
    if (!stage) return;
    assignChanges(stage, changes);
  },

  /** Deletes a status; its tasks then have no status. */
  deleteStage(this: PlanStore, id: string): void {
    if (!this.stageById(id)) return;
    // The default statuses have to be in the plan before the step opens, so that undo can restore them.
    this.ownStages();
    this.checkpoint('Removed the status');
    const others = this.stages.filter((stage) => stage.id !== id);
    this.data.settings.stages = renumbered(others);
  },

  /** Moves a status to a position among the others. */
  moveStage(this: PlanStore, id: string, position: number): void {
    const { stages } = this;
    const stage = recordById(stages, id);
    const moved = stage ? moveInList(stages, stage, position) : stages;
    if (moved.every((each, index) => each === stages[index])) return;
    this.data.settings.stages = renumbered(moved);
  },

  /** Gives a task a status, or none. A status that means waiting or done also makes the task so. */
  setTaskStage(this: PlanStore, taskId: string, stageId: string | null): void {
    const task = this.edit('tasks', taskId);
    if (!task) return;
    const stage = this.stageById(stageId);
    const wasDone = taskStage(this.data, task)?.means === 'done';
    const completes = stage?.means === 'done' && task.status === 'open';
    const reopens = wasDone && stage?.means !== 'done' && task.status === 'done';
    // This comes first, so that the undo step that it opens also takes back the status.
    if (completes || reopens) this.toggleTaskDone(taskId);
    task.stageId = stage?.id ?? null;
    if (stage?.means === 'waiting' && task.kind !== 'waiting') this.setTaskKind(taskId, 'waiting');
  },

  /**
   * Gives a done task the status that means done, and removes that status from a task that isn't done.
   */
  mirrorStage(this: PlanStore, task: Task): void {
    const done = this.stages.find((stage) => stage.means === 'done');
    if (!done) return;
    if (task.status === 'done') task.stageId = done.id;
    else if (task.stageId === done.id) task.stageId = null;
  },
};
