import type { DayKey } from '#foundation/basic-types.ts';
import { dateKeyOf, daysBetween, todayKey } from '#foundation/dates.ts';
import { derived } from '#plan/document/derived.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { FeedItem, FeedKind } from '#plan/feeds/feed-item.ts';
import { goalCategory, goalCategoryLabels, goalCategoryOrder } from '#plan/goals/goal-categories.ts';
import { pillarsOfTask } from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { impactOf } from '#plan/tasks/impact.ts';
import { quadrantIds, quadrantLabels, quadrantOf } from '#plan/tasks/quadrants.ts';
import { taskKind, taskServes, taskStage, taskStages } from '#plan/tasks/task-queries.ts';
import { dateBuckets } from './rule-dates.ts';
import { anyBoardValue, boardOfItem, boardsOfTask, linkBuckets, pillarsOfNote } from './rule-values.ts';
import { type RuleChoice, simpleRuleChoices } from './simple-rules.ts';

/** What kind of value a field holds; it decides which operators the field has. */
export type RuleFieldKind = 'set' | 'text' | 'date' | 'number' | 'bool';

/** What a field reads from an item: undefined when it does not apply to the item, null when it is empty. */
export type RuleFieldValue = string | number | boolean | null | undefined | readonly string[];

type Read<Record> = (plan: PlanDocument, record: Record, day: DayKey) => RuleFieldValue;

/** How a field is read from each kind of item that it applies to. */
interface FieldReaders {
  task?: Read<Task>;
  note?: Read<Note>;
  habit?: Read<Habit>;
  vision?: Read<Goal>;
}

/** One entry of the catalog of fields that rules can test. */
export interface RuleField {
  id: string;
  label: string;
  kind: RuleFieldKind;
  read: FieldReaders;
  /** The word before the chosen values in a sentence; absent: the label. */
  says?: string;
  hint?: string;
  /** For number fields. */
  unit?: string;
  /** What can be chosen for a set field. */
  choices?: (plan: PlanDocument) => RuleChoice[];
  /** Kept for stored rules, not offered for new ones. */
  retired?: true;
  /** Only the simple column editor makes rules with it. */
  simpleOnly?: true;
}

/** Turns a fixed list of ids and labels into the choices of a field. */
export function pairChoices(pairs: readonly (readonly [id: string, label: string])[]): () => RuleChoice[] {
  const choices = pairs.map(([id, label]) => ({ id, label }));
  return () => choices;
}

const usedTags = derived((plan): RuleChoice[] => {
  const tags = new Set([...plan.tasks, ...plan.goals, ...plan.notes].flatMap((record) => record.tags ?? []));
  return [...tags].sort().map((tag) => ({ id: tag, label: tag }));
});

/** Turns a list of one value into that value, and an empty list into null. */
function oneOrMany(values: readonly string[]): string | null | readonly string[] {
  return values.length > 1 ? values : (values[0] ?? null);
}

function daysSince(createdAt: string | undefined, day: DayKey): number | undefined {
  return createdAt ? daysBetween(dateKeyOf(createdAt), day) : undefined;
}

const ownTags: Read<{ tags?: string[] }> = (_plan, record) => record.tags ?? [];
const title: Read<{ title: string }> = (_plan, record) => record.title;

/** The catalog of fields that rules can test, in the order in which editors offer them. */
export const ruleFields: readonly RuleField[] = [
  {
    id: 'board',
    label: 'List',
    kind: 'set',
    says: 'on',
    hint: 'Which list it lives on.',
    choices: (plan) => [
      { id: anyBoardValue, label: 'Any list' },
      ...listBoards(plan).map((board) => ({ id: board.id, label: board.name })),
    ],
    read: {
      task: (plan, task) => oneOrMany(boardsOfTask(plan, task)) ?? undefined,
      note: (plan, note) => boardOfItem(plan, { kind: 'note', id: note.id, note }) ?? undefined,
      habit: (plan, habit) => boardOfItem(plan, { kind: 'habit', id: habit.id, habit }) ?? undefined,
    },
  },
  {
    id: 'pillar',
    label: 'Pillar',
    kind: 'set',
    says: 'in',
    hint: 'Which part of your life it serves.',
    choices: (plan) => plan.pillars.map((pillar) => ({ id: pillar.id, label: pillar.name })),
    read: {
      task: (plan, task) => oneOrMany(pillarsOfTask(plan, task)),
      note: (plan, note) => oneOrMany(pillarsOfNote(plan, note)),
      habit: (_plan, habit) => oneOrMany(pillarIdsOf(habit)),
      vision: (_plan, vision) => vision.pillarId ?? null,
    },
  },
  {
    id: 'tag',
    label: 'Tag',
    kind: 'set',
    says: 'tagged',
    hint: 'A parent tag matches everything under it.',
    choices: usedTags,
    read: { task: ownTags, note: ownTags, habit: ownTags, vision: ownTags },
  },
  {
    id: 'title',
    label: 'Title',
    kind: 'text',
    hint: 'Words in the name.',
    read: { task: title, note: title, habit: (_plan, habit) => habit.label, vision: title },
  },
  {
    id: 'day',
    label: 'Day',
    kind: 'date',
    hint: 'The day you mean to do it. For a habit, the days it is due.',
    // A habit has no single day, so conditions on the day check its repeat rule instead.
    read: { task: (_plan, task) => task.scheduledFor, habit: () => null },
  },
  {
    id: 'deadline',
    label: 'Deadline',
    kind: 'date',
    hint: 'The day it stops being possible. Not the same as the day.',
    read: { task: (_plan, task) => task.deadline ?? null },
  },
  {
    id: 'status',
    label: 'Status',
    kind: 'set',
    says: 'status',
    choices: pairChoices([
      ['open', 'Open'],
      ['done', 'Done'],
    ]),
    read: { task: (_plan, task) => task.status },
  },
  {
    id: 'priority',
    label: 'Impact',
    kind: 'set',
    says: 'impact',
    choices: () => simpleRuleChoices('impact'),
    read: { task: (_plan, task) => impactOf(task) },
  },
  {
    id: 'stage',
    label: 'Workflow',
    kind: 'set',
    says: 'at',
    hint: 'Your own columns — Inbox, Active, In review.',
    choices: (plan) => taskStages(plan).map((stage) => ({ id: stage.id, label: stage.label })),
    read: { task: (plan, task) => taskStage(plan, task)?.id ?? null },
  },
  {
    id: 'type',
    label: 'Type',
    kind: 'set',
    says: 'a',
    choices: pairChoices([
      ['action', 'Action'],
      ['waiting', 'Waiting on someone'],
    ]),
    read: { task: (_plan, task) => taskKind(task) },
  },
  {
    id: 'role',
    label: 'Role',
    kind: 'set',
    says: 'role',
    hint: 'Whether it moves something forward or holds a standard.',
    choices: pairChoices([
      ['advancing', 'Advancing'],
      ['upkeep', 'Upkeep'],
      ['unsorted', 'Unsorted'],
    ]),
    retired: true,
    read: { task: (plan, task) => taskServes(plan, task) },
  },
  {
    id: 'context',
    label: 'Context',
    kind: 'set',
    says: 'for',
    choices: pairChoices([
      ['work', 'Work'],
      ['personal', 'Personal'],
      ['anytime', 'Anytime'],
    ]),
    retired: true,
    read: { task: (_plan, task) => task.context },
  },
  {
    id: 'quadrant',
    label: 'Urgency',
    kind: 'set',
    says: '',
    hint: 'Read off dates and what the work serves. Never stale.',
    choices: pairChoices(quadrantIds.map((id) => [id, quadrantLabels[id]])),
    retired: true,
    read: { task: (plan, task, day) => quadrantOf(plan, task, day) },
  },
  {
    id: 'estimate',
    label: 'Duration',
    kind: 'number',
    unit: 'minutes',
    hint: 'How long you think it takes.',
    read: { task: (_plan, task) => task.estimateMin },
  },
  {
    id: 'shortlisted',
    label: 'On today’s shortlist',
    kind: 'bool',
    read: { task: (_plan, task) => task.shortlisted === true },
  },
  {
    id: 'repeating',
    label: 'Repeats',
    kind: 'bool',
    read: { task: (_plan, task) => !!task.repeat },
  },
  {
    id: 'sched',
    label: 'Scheduled',
    kind: 'set',
    says: 'scheduled',
    choices: () => simpleRuleChoices('scheduled'),
    simpleOnly: true,
    read: { task: (_plan, task, day) => dateBuckets(task.scheduledFor, day) },
  },
  {
    id: 'dl',
    label: 'Deadline',
    kind: 'set',
    says: 'deadline',
    choices: () => simpleRuleChoices('deadline'),
    simpleOnly: true,
    read: { task: (_plan, task, day) => dateBuckets(task.deadline, day) },
  },
  {
    id: 'lnk',
    label: 'Links to',
    kind: 'set',
    says: 'linked to',
    choices: (plan) => simpleRuleChoices('links', plan),
    simpleOnly: true,
    read: { task: (plan, task) => linkBuckets(plan, task) },
  },
  {
    id: 'noteType',
    label: 'Note type',
    kind: 'set',
    says: 'a',
    choices: pairChoices([
      ['reference', 'Reference'],
      ['idea', 'Idea'],
      ['followup', 'Follow-up'],
    ]),
    read: { note: (_plan, note) => note.type ?? 'reference' },
  },
  {
    id: 'pinned',
    label: 'Priority Pin',
    kind: 'bool',
    read: {
      note: (_plan, note) => !!note.pinned,
      task: (_plan, task) => !!task.starred,
      habit: (_plan, habit) => !!habit.pinned,
    },
  },
  {
    id: 'habitStatus',
    label: 'Habit state',
    kind: 'set',
    says: '',
    choices: pairChoices([
      ['tracking', 'Tracking'],
      ['graduated', 'Graduated'],
    ]),
    read: { habit: (_plan, habit) => habit.status ?? 'tracking' },
  },
  {
    id: 'visionStage',
    label: 'Stage',
    kind: 'set',
    says: 'a',
    hint: 'Active goal, Someday goal or Achieved goal.',
    choices: pairChoices(goalCategoryOrder.map((id) => [id, goalCategoryLabels[id]])),
    read: { vision: (_plan, vision) => goalCategory(vision) },
  },
  {
    id: 'targetDate',
    label: 'Target date',
    kind: 'date',
    hint: 'When you mean to get there.',
    read: { vision: (_plan, vision) => vision.targetDate ?? null },
  },
  {
    id: 'age',
    label: 'Age',
    kind: 'number',
    unit: 'days',
    hint: 'Days since it was added.',
    read: {
      task: (_plan, task, day) => daysSince(task.createdAt, day),
      note: (_plan, note, day) => daysSince(note.createdAt, day),
    },
  },
];

const fieldById = new Map(ruleFields.map((field) => [field.id, field]));

/** The field with an id, when the catalog has it. */
export function ruleFieldById(id: string): RuleField | undefined {
  return fieldById.get(id);
}

/** The fields offered for a new rule over items of these kinds; no kinds count as tasks. */
export function ruleFieldsFor(kinds: readonly FeedKind[]): RuleField[] {
  const asked: readonly FeedKind[] = kinds.length > 0 ? kinds : ['task'];
  return ruleFields.filter(
    (field) => !field.retired && !field.simpleOnly && asked.every((kind) => field.read[kind]),
  );
}

/** What a field reads from an item on a day. */
export function ruleFieldValue(
  plan: PlanDocument,
  item: FeedItem,
  { read }: RuleField,
  day: DayKey = todayKey(),
): RuleFieldValue {
  switch (item.kind) {
    case 'task':
      return read.task?.(plan, item.task, day);
    case 'note':
      return read.note?.(plan, item.note, day);
    case 'habit':
      return read.habit?.(plan, item.habit, day);
    case 'vision':
      return read.vision?.(plan, item.vision, day);
  }
}
