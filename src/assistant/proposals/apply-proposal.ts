import { applyChange } from '#assistant/changes/apply-change.ts';
import { recordById } from '#foundation/records.ts';
import type {
  AssistantProposal,
  ContainerKind,
  DeleteProposal,
  GoalProposal,
  HabitProposal,
  ListProposal,
  NoteProposal,
  TaskProposal,
  ZoneProposal,
} from '#plan/assistant/proposals.ts';
import { siblingOf } from '#plan/assistant/sibling-proposals.ts';
import { defaultLaneNames } from '#plan/boards/lanes.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { HabitRecurrence } from '#plan/document/habit-types.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addProposedEvent } from './event-write.ts';
import { createdRecordId, proposalDone } from './made-already.ts';

const containers: readonly ContainerKind[] = ['goal', 'pillar', 'list', 'notebook'];

/**
 * Replaces references to other proposals by ids. The records to which they refer are created first, if they don't exist
 * yet.
 */
function withContainers<Item extends AssistantProposal>(
  store: PlanStore,
  item: Item,
  group: readonly AssistantProposal[],
): Item {
  const found: Partial<Record<`${ContainerKind}Id`, string>> & { pillarIds?: string[] } = {};
  for (const kind of containers) {
    const sibling = siblingOf(item, kind, group);
    if (!sibling) continue;
    if (!proposalDone(store, sibling)) applyProposal(store, sibling, group);
    const id = createdRecordId(store, sibling);
    if (!id) continue;
    found[`${kind}Id`] = id;
    if (kind === 'pillar' && 'pillarIds' in item && item.pillarIds) {
      found.pillarIds = [id, ...item.pillarIds.filter((other) => other !== id)];
    }
  }
  return { ...item, ...found };
}

/** The fields that new tasks and habits share. */
function filedFields({ goalId, pillarId, pillarIds, tags }: TaskProposal | HabitProposal) {
  return {
    goalId: goalId ?? null,
    pillarId: pillarId ?? null,
    ...(pillarIds && { pillarIds: [...pillarIds] }),
    ...(tags && { tags: [...tags] }),
    createdBy: 'coach' as const,
  };
}

/**
 * Puts a new task into the first column of its list. The goal and pillars of the list take precedence over those of the
 * proposal.
 */
function putOnList(store: PlanStore, taskId: string, list: PlanList): void {
  const { goalId, lanes } = list;
  const pillarIds = goalId ? [] : pillarIdsOf(list);
  if (goalId || pillarIds.length > 0) {
    store.updateTask(taskId, { ...(goalId && { goalId }), ...pillarFields(pillarIds) });
  }
  const lane = lanes?.find(({ done }) => !done);
  if (lane) store.setTaskLane(taskId, lane.id);
}

function addTask(store: PlanStore, item: TaskProposal): void {
  const { title, estimateMin, scheduledFor, time, notify, starred, repeat, eventId } = item;
  const list = recordById(store.data.lists, item.listId);
  const { id } = store.addTask(title, {
    ...filedFields(item),
    // With its list from the start, the task keeps its own length there.
    listId: list?.id,
    estimateMin,
    scheduledFor: scheduledFor ?? null,
    scheduledStart: time ?? null,
    ...(notify && { notify }),
    ...(starred && { starred }),
  });
  if (repeat) store.setTaskRepeat(id, repeat);
  if (eventId) {
    store.linkTaskToEvent(id, eventId);
    // Linking a task to an event sets its time, but that of the proposal takes precedence.
    const isOnDay = recordById(store.data.tasks, id)?.scheduledFor === scheduledFor;
    if (scheduledFor && (time || !isOnDay)) store.scheduleTask(id, scheduledFor, time ?? null);
  }
  if (list) putOnList(store, id, list);
}

function recurrenceOf({ days, timesPerWeek = 7 }: HabitProposal): HabitRecurrence {
  if (days) return { kind: 'fixed', days: [...days] };
  if (timesPerWeek >= 7) return { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] };
  return { kind: 'quota', times: timesPerWeek, per: 'week' };
}

function addHabit(store: PlanStore, item: HabitProposal): void {
  const { title, days, timesPerWeek = 7, time, remind } = item;
  store.addHabit(title, {
    ...filedFields(item),
    recurrence: recurrenceOf(item),
    timesPerWeek: days?.length ?? timesPerWeek,
    ...(time && { at: time, ...(remind && { remind }) }),
  });
}

function addNote(store: PlanStore, { title, body, notebookId }: NoteProposal): void {
  const { id } = store.addNote({ title, body, createdBy: 'coach' });
  store.fileNewNote(id, notebookId);
}

/** Adds a goal. A goal needs a pillar, so nothing is added to a plan without any. */
function addGoal(store: PlanStore, item: GoalProposal): void {
  const { title, why = '', stage, targetDate = null, impact } = item;
  const { pillars } = store.data;
  const unassigned = pillars.find(({ system }) => system === 'unassigned') ?? pillars[0];
  const pillarId = item.pillarId ?? unassigned?.id;
  if (!pillarId) return;
  const { id } = store.addGoal({
    pillarId,
    title,
    why,
    status: stage === 'active' ? 'active' : 'dormant',
    cadencePerWeek: null,
    targetDate,
    measure: { kind: 'binary', done: false },
  });
  if (impact) store.updateGoal(id, { impact });
}

function addList(store: PlanStore, { title, goalId, pillarId }: ListProposal): void {
  store.addList(title, {
    laneNames: defaultLaneNames,
    ...(goalId ? { servesGoalId: goalId } : { pillarId }),
  });
}

function addZone(store: PlanStore, { title, scheduledFor, time, end, days, pillarId }: ZoneProposal): void {
  store.addTimeBlock({
    name: title,
    date: scheduledFor,
    start: time,
    end,
    repeat: [...(days ?? [])],
    boardIds: [],
    pillarIds: pillarId ? [pillarId] : [],
  });
}

function deleteTarget(store: PlanStore, { kind, targetId }: DeleteProposal): void {
  if (kind === 'task') store.deleteTask(targetId);
  else if (kind === 'habit') store.deleteHabit(targetId);
  else store.deleteNote(targetId);
}

type Appliers = {
  readonly [Kind in AssistantProposal['type']]: (
    store: PlanStore,
    item: Extract<AssistantProposal, { type: Kind }>,
  ) => unknown;
};

const appliers: Appliers = {
  task: addTask,
  habit: addHabit,
  note: addNote,
  event: addProposedEvent,
  block: addZone,
  vision: (store, { pillarId, title, description = '' }) =>
    store.addPillarVision(pillarId, { title, description }),
  goal: addGoal,
  pillar: (store, { title }) => store.addPillar(title),
  list: addList,
  notebook: (store, { title }) => store.addNotepad(title),
  delete: deleteTarget,
  change: applyChange,
};

/**
 * Applies a proposal, after creating the records to which it refers. `group` has all proposals of the answer. The
 * caller opens the undo step.
 */
export function applyProposal(
  store: PlanStore,
  item: AssistantProposal,
  group: readonly AssistantProposal[],
): void {
  const apply = appliers[item.type] as (store: PlanStore, item: AssistantProposal) => unknown;
  apply(store, withContainers(store, item, group));
}
