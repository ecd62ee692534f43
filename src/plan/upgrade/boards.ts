import { recordById } from '#foundation/records.ts';
import { impliedLaneId, notesSlot } from '#plan/boards/lanes.ts';
import type { Lane, PlanList } from '#plan/document/board-types.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarFields } from '#plan/links/record-links.ts';
import { ensureInbox } from '#plan/lists/inbox.ts';

/** Lanes once said by an axis that they cross the columns. */
export function giveLanesSlots(plan: PlanDocument): void {
  for (const { lanes = [] } of [...plan.lists, ...plan.goals, ...plan.projects]) {
    for (const lane of lanes as (Lane & { axis?: string })[]) {
      if (lane.axis === 'row') lane.slot ??= 'band';
      delete lane.axis;
    }
  }
}

/** Puts the notes of boards that lie in no lane among the board's notes. */
export function putNotesInLanes(plan: PlanDocument): void {
  for (const note of plan.notes) {
    const { attachedToType: kind, attachedToId: id } = note;
    if (note.laneId || !id || (kind !== 'list' && kind !== 'goal' && kind !== 'project')) continue;
    note.laneId = impliedLaneId(id, notesSlot);
  }
}

/** Only lists go with a Google Tasks list; goals, projects and pillars once did too. */
export function unlinkGoogleLists(plan: PlanDocument): void {
  for (const record of [...plan.pillars, ...plan.goals, ...plan.projects]) {
    if (record.gtaskListId) record.gtaskListId = null;
  }
}

/** A goal once had a commitment beside its status. */
export function turnCommitmentIntoStatus(plan: PlanDocument): void {
  for (const goal of plan.goals as (Goal & { commitment?: string })[]) {
    if (goal.commitment === 'someday' && goal.status === 'active') goal.status = 'dormant';
    delete goal.commitment;
  }
}

/** What becomes of the things on hidden lists, given what the list stood for. */
interface Heirs<Owner> {
  task(task: Task, owner: Owner): void;
  habit(habit: Habit, owner: Owner): void;
  note(note: Note, owner: Owner): void;
}

/** Removes lists, each with what it stood for: tasks go to the Inbox, habits and notes to no list. */
function dissolveLists<Owner>(plan: PlanDocument, owners: Map<string, Owner>, heirs: Heirs<Owner>): void {
  if (!owners.size) return;
  const inbox = ensureInbox(plan);
  const ownerOf = (listId: string | null | undefined) => (listId ? owners.get(listId) : undefined);
  for (const task of plan.tasks) {
    const owner = ownerOf(task.listId);
    if (owner === undefined) continue;
    task.listId = inbox.id;
    heirs.task(task, owner);
  }
  for (const habit of plan.habits) {
    const owner = ownerOf(habit.listId);
    if (owner === undefined) continue;
    habit.listId = null;
    heirs.habit(habit, owner);
  }
  for (const note of plan.notes) {
    const owner = note.attachedToType === 'list' ? ownerOf(note.attachedToId) : undefined;
    if (owner === undefined) continue;
    detach(note);
    heirs.note(note, owner);
  }
  plan.lists = plan.lists.filter((list) => !owners.has(list.id));
}

function detach(note: Note): void {
  note.attachedToType = null;
  note.attachedToId = null;
}

const isHidden = (list: PlanList): boolean => list.isDefault && !list.isInbox;

type WithPillars = Pick<Task | Habit | Note, 'pillarId' | 'pillarIds'>;

function givePillar(record: WithPillars, pillarId: string): void {
  if (!record.pillarId && !record.pillarIds?.length) Object.assign(record, pillarFields([pillarId]));
}

/** Pillars once had hidden lists and notes of their own; now tasks, habits and notes name their pillars. */
export function dissolvePillarLists(plan: PlanDocument): void {
  const pillars = new Map<string, string>();
  for (const list of plan.lists) {
    if (isHidden(list) && list.pillarId && !list.goalId && !list.projectId)
      pillars.set(list.id, list.pillarId);
  }
  dissolveLists(plan, pillars, { task: givePillar, habit: givePillar, note: givePillar });

  for (const note of plan.notes) {
    if (note.attachedToType !== 'pillar') continue;
    const { attachedToId } = note;
    detach(note);
    if (attachedToId) givePillar(note, attachedToId);
  }
  const { lists, notepads } = plan;
  for (const records of [plan.notes, plan.tasks, plan.habits, lists, notepads] as WithPillars[][]) {
    for (const record of records) {
      if (record.pillarId && !record.pillarIds) record.pillarIds = [record.pillarId];
    }
  }
}

/** The goal behind a hidden list: null without one, none when the list is to stay. */
function goalBehind(plan: PlanDocument, list: PlanList): string | null | undefined {
  if (!isHidden(list) || !(list.goalId || list.projectId)) return undefined;
  const project = recordById(plan.projects, list.projectId);
  const goal = recordById(plan.goals, list.goalId ?? project?.goalId);
  // Nothing else would hold the tasks of a project without a goal together.
  return !goal && project ? undefined : (goal?.id ?? null);
}

/** Goals once had hidden lists, and so had their projects; now tasks, habits and notes name their goal. */
export function dissolveGoalLists(plan: PlanDocument): void {
  const goals = new Map<string, string | null>();
  for (const list of plan.lists) {
    const goalId = goalBehind(plan, list);
    if (goalId !== undefined) goals.set(list.id, goalId);
  }
  // A list that became a goal gave it its columns; a place in another list's column means nothing on the goal.
  const keepsLane = (laneId: string | null | undefined, goalId: string | null) =>
    recordById(plan.goals, goalId)?.lanes?.some((lane) => lane.id === laneId) ?? false;
  dissolveLists(plan, goals, {
    task(task, goalId) {
      task.goalId ||= goalId;
      if (!keepsLane(task.laneId, task.goalId)) delete task.laneId;
    },
    habit(habit, goalId) {
      habit.goalId ||= goalId;
    },
    note(note, goalId) {
      if (!keepsLane(note.laneId, goalId)) delete note.laneId;
      if (goalId) Object.assign(note, { attachedToType: 'goal', attachedToId: goalId });
    },
  });
}
