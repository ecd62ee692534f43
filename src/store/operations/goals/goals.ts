import type { ItemLink } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { orderAfter } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { assignChanges, type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { reopenAfterSlip, withoutVerdict } from '#plan/goals/goal-measures.ts';
import { logMeasure, moveStart } from '#plan/goals/measure-log.ts';
import { linkIdsOf, pillarFields, pillarIdsOf, updatedLinks } from '#plan/links/record-links.ts';
import { currentSpaceId } from '#plan/lists/current-space.ts';
import { deleteOwnedLists, hiddenListOf } from '#store/operations/lists/owned-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Separates a list from the goal that it serves. It then serves the next goal that it is linked to, or else the goal's
 * pillar.
 */
function leaveGoal(store: PlanStore, list: PlanList, goal: Goal): void {
  const next = linkIdsOf(list, 'goal').find((id) => id !== goal.id);
  if (next) {
    list.servesGoalId = next;
    unlink(store, list, { kind: 'goal', id: next });
    return;
  }
  delete list.servesGoalId;
  if (!pillarIdsOf(list).length) Object.assign(list, pillarFields([goal.pillarId]));
}

/** Removes a further link from a record; true when the record had it. */
function unlink(store: PlanStore, record: { links?: ItemLink[] }, link: ItemLink): boolean {
  if (!linkIdsOf(record, link.kind).includes(link.id)) return false;
  assignChanges(store.edit(record), { links: updatedLinks(record, link, false) });
  return true;
}

/** Adding, changing and deleting goals. */
export const goalOperations = {
  /** Adds a goal as the last one; its title gets a number when another goal has it. */
  addGoal(this: PlanStore, fields: Changes<Goal> = {}): Goal {
    const given = withoutAbsent(fields);
    const spaceId = given.spaceId ?? currentSpaceId();
    const goal: Goal = {
      pillarId: null,
      measure: { kind: 'binary', done: false },
      status: 'active',
      ...given,
      ...(spaceId && { spaceId }),
      id: this.id('g'),
      title: this.freeName('vision', given.title ?? ''),
      createdAt: todayKey(),
      order: orderAfter(this.data.goals),
    };
    this.data.goals.push(goal);
    trackEvent('vision_created', { stage: goalCategory(goal) ?? 'dream' }, { type: 'goal', id: goal.id });
    return goal;
  },

  /** Changes a goal and logs a new measured value. A title that another goal has is not taken. */
  updateGoal(this: PlanStore, id: string, changes: Changes<Goal>): void {
    const goal = this.edit('goals', id);
    if (!goal) return;
    const { title, ...others } = changes;
    const measure = { ...goal.measure };
    const wasAchieved = goalCategory(goal) === 'achieved';
    assignChanges(goal, others);
    if (!others.status) reopenAfterSlip(goal, measure);
    if (wasAchieved && goalCategory(goal) !== 'achieved') {
      // If the goal is achieved again, that is on another day.
      if (goal.achievedAt) goal.achievedAt = null;
      goal.measure = withoutVerdict(goal.measure);
    }
    moveStart(goal, measure);
    if (title !== undefined && !this.nameRefused('vision', title, id, goal.title)) goal.title = title;
    logMeasure(goal, measure);
  },

  renameGoal(this: PlanStore, id: string, name: string): void {
    const goal = this.edit('goals', id);
    if (!goal || this.nameRefused('vision', name, id, goal.title)) return;
    goal.title = name.trim();
    const list = this.edit(hiddenListOf(this, 'goalId', id));
    if (list) list.name = goal.title;
  },

  /** Deletes a goal. What served it stays, without the goal; its notes stay attached to it. */
  deleteGoal(this: PlanStore, id: string): void {
    this.deletion('Deleted the goal');
    const goal = recordById(this.data.goals, id);
    if (!goal) return;
    const { tasks, habits, notes } = this.data;
    const lists = this.data.lists;
    const link: ItemLink = { kind: 'goal', id };

    for (const project of this.data.projects) if (project.goalId === id) this.edit(project).goalId = null;
    for (const list of lists) if (list.servesGoalId === id) leaveGoal(this, this.edit(list), goal);
    for (const record of [...tasks, ...habits, ...lists]) unlink(this, record, link);
    const now = new Date().toISOString();
    for (const note of notes) if (unlink(this, note, link)) this.edit(note).updatedAt = now;

    deleteOwnedLists(this, (list) => list.goalId === id, goal.pillarId);
    for (const record of [...tasks, ...habits]) if (record.goalId === id) this.edit(record).goalId = null;
    this.data.goals = this.data.goals.filter((other) => other.id !== id);
    this.pruneShortcuts();
  },
};
