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

/** Turns the axis, by which older lanes said that they cross the columns, into a slot. */
export function giveLanesSlots(plan: PlanDocument): void {
  for (const { lanes = [] } of [...plan.lists, ...plan.goals, ...plan.projects]) {
    for (const lane of lanes as (Lane & { axis?: string })[]) {
      if (lane.axis === 'row') lane.slot ??= 'band';
      delete lane.axis;
    }
  }
}

/** Puts notes that are on a board, but in none of its lanes, into the board's lane for notes. */
export function putNotesInLanes(plan: PlanDocument): void {
  for (const note of plan.notes) {
    const { attachedToType: kind, attachedToId: id } = note;
    if (note.laneId || !id || (kind !== 'list' && kind !== 'goal' && kind !== 'project')) continue;
    note.laneId = impliedLaneId(id, notesSlot);
  }
}

/** Unlinks goals, projects and pillars from Google Tasks lists. Only lists can still be linked. */
export function unlinkGoogleLists(plan: PlanDocument): void {
  for (const record of [...plan.pillars, ...plan.goals, ...plan.projects]) {
    if (record.gtaskListId) record.gtaskListId = null;
  }
}

/** Turns the commitment, which goals once had beside their status, into the status. */
export function turnCommitmentIntoStatus(plan: PlanDocument): void {
  for (const goal of plan.goals as (Goal & { commitment?: string })[]) {
    if (goal.commitment === 'someday' && goal.status === 'active') goal.status = 'dormant';
    delete goal.commitment;
  }
}

/** What to do with the things on hidden lists that are removed, given what each list stood for. */
interface Heirs<Owner> {
  task(task: Task, owner: Owner): void;
  habit(habit: Habit, owner: Owner): void;
  note(note: Note, owner: Owner): void;
}

/**
 * Removes hidden lists; `owners` tells what each of them stood for. Tasks go to the Inbox, habits and notes to no list.
 */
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

/** Removes the hidden lists and the notes that pillars once had. Now tasks, habits and notes refer to their pillars. */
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

/** The goal that a hidden list belongs to: null when there is none, undefined when the list has to stay. */
function goalBehind(plan: PlanDocument, list: PlanList): string | null | undefined {
  if (!isHidden(list) || !(list.goalId || list.projectId)) return undefined;
  const project = recordById(plan.projects, list.projectId);
  const goal = recordById(plan.goals, list.goalId ?? project?.goalId);
  // Without a goal, only this list holds the tasks of the project together.
  return !goal && project ? undefined : (goal?.id ?? null);
}

/** Removes the hidden lists that goals and their projects once had. Now tasks, habits and notes refer to their goal. */
export function dissolveGoalLists(plan: PlanDocument): void {
  const goals = new Map<string, string | null>();
  for (const list of plan.lists) {
    const goalId = goalBehind(plan, list);
    if (goalId !== undefined) goals.set(list.id, goalId);
  }
  for (const { boardIds = [] } of plan.timeBlocks ?? []) {
    for (const [at, id] of boardIds.entries()) boardIds[at] = goals.get(id) ?? id;
  }
  // A list that became a goal has given the goal its columns. A column of any other list means nothing on the goal.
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

/**
 * Turns the hidden lists that are still left into ordinary ones, unless they are empty. They belong to projects without
 * a goal, which no page shows. Each stays the list of its project, so that a share of the project finds it.
 */
export function showListsOfProjects(plan: PlanDocument): void {
  for (const { id, title, archivedAt } of plan.projects) {
    const list = plan.lists.find((each) => isHidden(each) && each.projectId === id);
    if (!list) continue;
    const notes = plan.notes.filter((note) => note.attachedToType === 'project' && note.attachedToId === id);
    const isOnList = ({ listId }: Pick<Task | Habit, 'listId'>) => listId === list.id;
    const hasItems =
      plan.tasks.some(isOnList) ||
      plan.habits.some(isOnList) ||
      plan.notes.some(({ attachedToId }) => attachedToId === list.id);
    if (notes.length === 0 && !hasItems) continue;
    Object.assign(list, {
      isDefault: false,
      name: title.trim() || list.name,
      ...(archivedAt && { archivedAt }),
    });
    for (const note of notes) {
      Object.assign(note, { attachedToType: 'list', attachedToId: list.id });
      delete note.laneId;
    }
  }
}
