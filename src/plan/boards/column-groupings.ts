import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, minutesOf, shortDayLabel } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  type FeedItem,
  type FeedKind,
  feedItemRecord,
  feedKindLabels,
  isPinnedItem,
  startOfItem,
} from '#plan/feeds/feed-item.ts';
import { goalCategory, goalCategoryOrder, goalCategoryPlurals } from '#plan/goals/goal-categories.ts';
import { goalOfTask, pillarById, pillarsInOrder, pillarsOfTask, projectOfTask } from '#plan/goals/pillars.ts';
import { pillarIdsOf, uniqueIds } from '#plan/links/record-links.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { boardOfItem, pillarsOfNote } from '#plan/rules/rule-values.ts';
import { type DayTimeId, dayTimeOf, dayTimesOf } from '#plan/tasks/day-times.ts';
import { impactLevels, impactOf } from '#plan/tasks/impact.ts';
import { quadrantIds, quadrantLabels, quadrantOf } from '#plan/tasks/quadrants.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';
import { taskKind, taskServes, taskStage, taskStages } from '#plan/tasks/task-queries.ts';
import { type GroupingPage, storedGroupings } from './stored-names.ts';

/** The plan, and the day that counts as today. */
export interface PlanToday {
  plan: PlanDocument;
  today: DayKey;
}

/** A column, with the value that it stands for as its id. */
interface ColumnHeading {
  id: string;
  label: string;
  /** It holds the items without a value. */
  empty?: true;
}

/** What is different about a grouping on boards. */
interface BoardOffer {
  /** Explains it in the menu. Absent: boards can only be split by it. */
  hint?: string;
  /** The heading for a value whose record was deleted. */
  gone?: string;
  /** The value of tasks that are no longer open. */
  closed?: string;
}

/** How a grouping is offered in a Feed Box, and what is different about it there. */
export interface FeedOffer {
  hint: string;
  /** Nothing can be dropped on its columns, because a drop would have no single meaning. */
  isFixed?: true;
  /** The kinds of item for which it makes sense; absent: all. */
  kinds?: readonly FeedKind[];
  /** Its columns are shown without items, too. */
  showsAll?: true;
  /** The order of its values, where only those that items have get a column. */
  inOrder?: (plan: PlanDocument) => readonly { id: string }[];
  /** The column for items without a value comes first instead of last. */
  noneFirst?: true;
  /** Items whose value was deleted are in one column together. */
  gathersGone?: true;
}

/** One way of grouping items into columns. */
export interface Grouping {
  /** Its name in menus. */
  label: string;
  board?: BoardOffer;
  feed?: FeedOffer;
  /**
   * Its columns in order, if they are known beforehand. Otherwise there is a column for each value among the items, and
   * they are sorted by their headings.
   */
  columns?: (plan: PlanDocument) => readonly ColumnHeading[];
  /** Grids and lists of tasks keep the order of `columns`. Absent: they order them by their ids. */
  keepsOrder?: true;
  /**
   * The heading for a value, or undefined if the record that it stands for was deleted. Absent: `columns` has the
   * headings.
   */
  labelOf?: (value: string, plan: PlanDocument) => string | undefined;
  /** The heading for items without a value, if `columns` has no column for them. */
  none?: string;
  /** The heading for a value whose record was deleted, on pages that keep such columns. */
  gone?: string;
  /** The values of an item: it is in the column of each. */
  valuesOf: (item: FeedItem, at: PlanToday) => readonly string[];
  /** What dropping a task on the column of a value changes, or undefined if no change could make the task fit. */
  drop?: (value: string, at: PlanToday) => TaskMove | undefined;
}

/** Makes a `valuesOf` for values that only tasks have. */
function ofTasks(read: (task: Task, at: PlanToday) => string | null | undefined): Grouping['valuesOf'] {
  return (item, at) => uniqueIds([item.kind === 'task' ? read(item.task, at) : null]);
}

/** Columns by how far off a day is. */
const daySpans = (none: string): readonly ColumnHeading[] => [
  { id: 'overdue', label: 'Overdue' },
  { id: 'today', label: 'Today' },
  { id: 'week', label: 'This week' },
  { id: 'later', label: 'Later' },
  { id: 'none', label: none, empty: true },
];

function spanOf(day: DayKey | null | undefined, today: DayKey): string {
  if (!day) return 'none';
  if (day <= today) return day === today ? 'today' : 'overdue';
  return day <= addDays(today, 7) ? 'week' : 'later';
}

const partsOfDay: readonly ColumnHeading[] = [
  { id: 'any', label: 'Unscheduled', empty: true },
  { id: 'morning', label: 'Morning' },
  { id: 'afternoon', label: 'Afternoon' },
  { id: 'evening', label: 'Evening' },
];

/**
 * The minutes at which the afternoon and the evening begin: at noon and at 5 PM, or at the time that the person has set
 * for them, if that is earlier. A part begins only after the time that is set for the one before it. So whatever is put
 * into a part stands there. Times that aren't in the order of the day change nothing.
 */
const partLimits = derived((plan): readonly [afternoon: number, evening: number] => {
  const times = dayTimesOf(plan.settings);
  const own = (id: DayTimeId) => minutesOf(times[id]);
  const [morning, afternoon, evening] = [own('morning'), own('afternoon'), own('evening')];
  const [noon, five] = [12 * 60, 17 * 60];
  if (!(morning < afternoon && afternoon < evening)) return [noon, five];
  return [Math.max(Math.min(noon, afternoon), morning + 1), Math.max(Math.min(five, evening), afternoon + 1)];
});

/** The part of the day in which a task or event with the given start stands. */
export function partOfDay(plan: PlanDocument, start: ClockTime | null): string {
  if (!start || Number.isNaN(Number.parseInt(start, 10))) return 'any';
  const minute = minutesOf(start);
  const [afternoon, evening] = partLimits(plan);
  if (minute < afternoon) return 'morning';
  return minute < evening ? 'afternoon' : 'evening';
}

const noteTypeLabels = new Map([
  ['reference', 'Reference'],
  ['idea', 'Ideas'],
  ['followup', 'Follow-ups'],
  ['action', 'To do'],
  ['decision', 'Decisions'],
  ['waiting', 'Waiting on someone'],
]);

const kindsInOrder: readonly FeedKind[] = ['task', 'habit', 'note', 'vision'];

function pillarsOfItem(item: FeedItem, { plan }: PlanToday): string[] {
  switch (item.kind) {
    case 'task':
      return pillarsOfTask(plan, item.task);
    case 'note':
      return pillarsOfNote(plan, item.note);
    case 'habit':
      return pillarIdsOf(item.habit);
    case 'vision':
      return uniqueIds([item.vision.pillarId]);
  }
}

/** All groupings by their ids. Each view offers some of them. */
export const groupings = {
  due: {
    label: 'Scheduled date',
    board: { hint: 'Overdue, today, this week, later, and no date.' },
    feed: { hint: 'Overdue, today, this week, later, and no date.', kinds: ['task'], showsAll: true },
    columns: () => daySpans('No date'),
    valuesOf: ofTasks(({ scheduledFor }, { today }) => spanOf(scheduledFor, today)),
    drop(span, { today }) {
      const [tomorrow, later] = [addDays(today, 1), addDays(today, 30)];
      const moves: Readonly<Record<string, TaskMove>> = {
        today: { label: 'Schedule it for today', scheduledFor: today },
        week: {
          label: 'Schedule it for tomorrow',
          scheduledFor: tomorrow,
          keepFrom: tomorrow,
          keepTo: addDays(today, 7),
        },
        later: {
          label: `Schedule it for ${shortDayLabel(later)}`,
          scheduledFor: later,
          keepFrom: addDays(today, 8),
        },
        none: { label: 'Take the date off', scheduledFor: null },
      };
      return moves[span];
    },
  },
  deadline: {
    label: 'Deadline',
    board: { hint: 'By deadline: overdue, today, this week, later, and no deadline.' },
    feed: { hint: 'Overdue, today, this week, later, and no deadline.', kinds: ['task'], showsAll: true },
    columns: () => daySpans('No deadline'),
    valuesOf: ofTasks(({ deadline }, { today }) => spanOf(deadline, today)),
    drop(span, { today }) {
      const tomorrow = addDays(today, 1);
      const moves: Readonly<Record<string, TaskMove>> = {
        today: { label: 'Deadline today', deadline: today },
        week: {
          label: 'Deadline tomorrow',
          deadline: tomorrow,
          keepDeadlineFrom: tomorrow,
          keepDeadlineTo: addDays(today, 7),
        },
        later: {
          label: 'Deadline in 30 days',
          deadline: addDays(today, 30),
          keepDeadlineFrom: addDays(today, 8),
        },
        none: { label: 'Take the deadline off', deadline: null },
      };
      return moves[span];
    },
  },
  time: {
    label: 'Time of day',
    board: { hint: 'Morning, afternoon, evening, and any time.' },
    feed: { hint: 'Unscheduled, morning, afternoon and evening.', showsAll: true },
    columns: () => partsOfDay,
    valuesOf: (item, { plan }) => [partOfDay(plan, startOfItem(item))],
    drop(part) {
      const column = partsOfDay.find(({ id }) => id === part);
      if (!column) return undefined;
      if (column.empty) return { label: 'Take the time off', startTime: null };
      return {
        label: `Set it for the ${column.label.toLowerCase()}`,
        startTime: dayTimeOf(column.id as DayTimeId),
      };
    },
  },
  impact: {
    label: 'Impact',
    board: { hint: 'High, medium and low.' },
    feed: { hint: 'High, Medium, Low.' },
    columns: () => impactLevels,
    labelOf: (id) => recordById(impactLevels, id)?.label ?? 'No impact set',
    valuesOf: (item) => [item.kind === 'task' ? impactOf(item.task) : 'none'],
    drop(value) {
      if (value === 'none') return { label: 'Take the impact off', impact: null };
      const level = recordById(impactLevels, value);
      return level && { label: `Set impact to ${level.id}`, impact: level.id };
    },
  },
  starred: {
    label: 'Priority Pin',
    board: { closed: 'no' },
    feed: { hint: 'Priority Pin items, then everything else.' },
    columns: () => [
      { id: 'yes', label: 'Priority Pin' },
      { id: 'no', label: 'Everything else' },
    ],
    valuesOf: (item) => [isPinnedItem(item) ? 'yes' : 'no'],
    drop: (value) =>
      value === 'yes'
        ? { label: 'Add a Priority Pin', starred: true }
        : { label: 'Take the Priority Pin off', starred: false },
  },
  pillar: {
    label: 'Pillar',
    board: { hint: 'Which part of your life each one serves.', gone: 'Unknown' },
    feed: {
      hint: 'Which part of your life each one serves.',
      inOrder: pillarsInOrder,
      gathersGone: true,
    },
    labelOf: (id, plan) => pillarById(plan, id)?.name,
    none: 'No pillar',
    gone: 'A pillar that has gone',
    valuesOf: pillarsOfItem,
    drop: (pillarId, { plan }) => ({
      label: `file it under ${pillarById(plan, pillarId)?.name ?? 'that pillar'}`,
      pillarId,
    }),
  },
  goal: {
    label: 'Goal',
    labelOf: (id, plan) => recordById(plan.goals, id)?.title,
    none: 'No goal',
    valuesOf: ofTasks((task, { plan }) => goalOfTask(plan, task)),
    drop: (goalId, { plan }) => ({
      label: `attach it to ${recordById(plan.goals, goalId)?.title ?? 'that goal'}`,
      goalId,
    }),
  },
  project: {
    label: 'Project',
    labelOf: (id, plan) => recordById(plan.projects, id)?.title,
    none: 'No project',
    valuesOf: ofTasks((task, { plan }) => projectOfTask(plan, task)?.id),
  },
  list: {
    label: 'List',
    labelOf: (id, plan) => recordById(plan.lists, id)?.name,
    none: 'No list',
    gone: 'A list that has gone',
    valuesOf: ofTasks(({ listId }) => listId),
    drop: (listId, { plan }) => ({
      label: `move it to ${recordById(plan.lists, listId)?.name ?? 'that list'}`,
      listId,
    }),
  },
  /**
   * The goal, project or list that an item belongs to. It has no `drop`, because each kind of item is filed
   * differently.
   */
  board: {
    label: 'List or pillar',
    feed: {
      hint: 'One column per list, or per pillar for things on no list.',
      kinds: ['task', 'note', 'habit'],
      inOrder: (plan) => listBoards(plan, { includeHidden: true }),
    },
    labelOf: (id, plan) =>
      recordById(plan.goals, id)?.title ??
      recordById(plan.projects, id)?.title ??
      recordById(plan.lists, id)?.name,
    none: 'No list',
    gone: 'A list that has gone',
    valuesOf: (item, { plan }) => uniqueIds([boardOfItem(plan, item)]),
  },
  tag: {
    label: 'Tag',
    feed: {
      hint: 'One column per tag. Something with two tags appears in both, so a drop here has no single meaning.',
      isFixed: true,
    },
    labelOf: (tag) => tag,
    none: 'Untagged',
    valuesOf: (item) => feedItemRecord(item).tags ?? [],
    drop: (tag) => ({ label: `tag it #${tag}`, addTag: tag }),
  },
  stage: {
    label: 'Workflow',
    feed: { hint: 'Your own columns — Inbox, Active, In review.', kinds: ['task'] },
    columns: taskStages,
    keepsOrder: true,
    none: 'No status',
    valuesOf: ofTasks((task, { plan }) => taskStage(plan, task)?.id),
    drop: (stageId, { plan }) => ({
      label: `Move it to ${recordById(taskStages(plan), stageId)?.label ?? 'this status'}`,
      stageId,
    }),
  },
  /** Each day by itself. */
  day: {
    label: 'Scheduled date',
    labelOf: (day) => day,
    none: 'No date',
    valuesOf: ofTasks(({ scheduledFor }) => scheduledFor),
    drop: (day, { today }) =>
      day === today ? { label: 'schedule it for today', scheduledFor: today } : undefined,
  },
  quadrant: {
    label: 'Urgent and important',
    columns: () => quadrantIds.map((id) => ({ id, label: quadrantLabels[id] })),
    valuesOf: ofTasks((task, { plan, today }) => quadrantOf(plan, task, today)),
  },
  /** What the time spent on a task serves. */
  role: {
    label: 'Advancing or upkeep',
    columns: () => [
      { id: 'advancing', label: 'Advancing a goal' },
      { id: 'upkeep', label: 'Upkeep' },
      { id: 'unsorted', label: 'Not filed yet' },
    ],
    valuesOf: ofTasks((task, { plan }) => taskServes(plan, task)),
  },
  taskKind: {
    label: 'Action or waiting',
    columns: () => [
      { id: 'action', label: 'Actions' },
      { id: 'waiting', label: 'Waiting on someone' },
    ],
    valuesOf: ofTasks(taskKind),
  },
  itemKind: {
    label: 'Item type',
    feed: {
      hint: 'One column each for tasks, notes and habits. Only useful when the box shows more than one kind.',
      isFixed: true,
    },
    columns: () => kindsInOrder.map((id) => ({ id, label: feedKindLabels[id] })),
    valuesOf: ({ kind }) => [kind],
  },
  noteType: {
    label: 'Type',
    labelOf: (type) => noteTypeLabels.get(type) ?? type,
    valuesOf: (item) => (item.kind === 'note' ? [item.note.type || 'reference'] : []),
  },
  goalCategory: {
    label: 'Stage',
    feed: {
      hint: 'Active goals, then someday goals, then achieved goals.',
      noneFirst: true,
      kinds: ['vision'],
    },
    columns: () => goalCategoryOrder.map((id) => ({ id, label: goalCategoryPlurals[id] })),
    none: 'Not a vision',
    valuesOf: (item) => uniqueIds([item.kind === 'vision' ? goalCategory(item.vision) : null]),
  },
} satisfies Record<string, Grouping>;

/** The grouping that a page stores under a name, if there is one. */
export function groupingOn(page: GroupingPage, stored: string): Grouping | undefined {
  const id = storedGroupings[page].get(stored) ?? stored;
  return Object.hasOwn(groupings, id) ? groupings[id as keyof typeof groupings] : undefined;
}

/** Makes a function that returns the heading for a value, or undefined if the record that it stands for was deleted. */
export function columnNamer(
  { columns, labelOf }: Grouping,
  plan: PlanDocument,
): (value: string) => string | undefined {
  if (labelOf) return (value) => labelOf(value, plan);
  const names = new Map(columns?.(plan).map(({ id, label }) => [id, label]));
  return (value) => names.get(value);
}

/** Whether a column stands for a value. In every view, the keys of columns for items without one begin with "~". */
export function isValueKey(key: string): boolean {
  return key !== '' && !key.startsWith('~');
}

/** Why nothing can be dropped on a column of a grouping. */
export function noDropReason(group: string, columnId: string): string {
  switch (columnId) {
    case '~none':
    case 'none':
      return group === 'pillar'
        ? 'This is where work with no pillar lands. Give it one somewhere else and it leaves.'
        : 'This is where untagged work lands, rather than somewhere you put it.';
    case 'overdue':
      return 'Nothing can be put into being overdue — that is something that happens, not something you set.';
    default:
      return 'Nothing about this column can be set by dropping a task on it.';
  }
}

/** What dropping a task on a column of a grouping changes, or undefined if it can't be dropped there. */
export function columnDrop(grouping: Grouping | undefined, key: string, at: PlanToday): TaskMove | undefined {
  return isValueKey(key) ? grouping?.drop?.(key, at) : undefined;
}
