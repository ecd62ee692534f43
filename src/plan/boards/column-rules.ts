import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { RuleGroup } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { laneSlot, mainSlot } from './lanes.ts';

/** The change that a drop into a rule column makes to a task. */
export interface ColumnDrop {
  /** Null takes the day off. */
  scheduledFor?: DayKey | null;
  starred?: true;
  done?: true;
}

/** What column rules need to know about a habit on the board's day. */
export interface HabitFacts {
  dueToday: boolean;
  at?: ClockTime | null | undefined;
  pinned?: boolean | undefined;
}

/** A column that collects the items that fit its rule; `filter` is used by the rule "filter" only. */
export interface RuleColumn {
  rule: string;
  filter?: RuleGroup;
}

interface ColumnRule {
  id: string;
  /** Its name in menus. */
  label: string;
  /** The name of a new column with this rule. */
  name: string;
  fits(task: Task, day: DayKey): boolean;
  /** What a drop changes, or null when no drop can make a task fit. */
  drop(task: Pick<Task, 'scheduledFor'>, day: DayKey): ColumnDrop | null;
  habitFits(facts: HabitFacts): boolean;
}

const never = (): boolean => false;
const refuse = (): null => null;

/** The rules that a column can follow, in the order in which menus offer them. */
export const columnRules: readonly Readonly<ColumnRule>[] = [
  {
    id: 'today',
    label: 'Due today',
    name: 'Today',
    fits: (task, day) => task.scheduledFor === day,
    drop: (_task, day) => ({ scheduledFor: day }),
    habitFits: (facts) => facts.dueToday,
  },
  {
    id: 'overdue',
    label: 'Overdue',
    name: 'Overdue',
    fits: (task, day) => !!task.scheduledFor && task.scheduledFor < day,
    drop: refuse,
    habitFits: never,
  },
  {
    id: 'later',
    label: 'Due later',
    name: 'Upcoming',
    fits: (task, day) => !!task.scheduledFor && task.scheduledFor > day,
    drop: (task, day) =>
      task.scheduledFor && task.scheduledFor > day ? {} : { scheduledFor: addDays(day, 1) },
    habitFits: never,
  },
  {
    id: 'nodate',
    label: 'No date',
    name: 'Unscheduled',
    fits: (task) => !task.scheduledFor,
    drop: () => ({ scheduledFor: null }),
    habitFits: never,
  },
  {
    id: 'scheduled',
    label: 'Scheduled',
    name: 'Scheduled',
    fits: (task) => !!task.scheduledFor,
    drop: (task, day) => (task.scheduledFor ? {} : { scheduledFor: day }),
    habitFits: (facts) => !!facts.at,
  },
  {
    id: 'due',
    label: 'Deadline',
    name: 'Deadline',
    fits: (task) => !!task.deadline,
    drop: refuse,
    habitFits: never,
  },
  {
    id: 'repeating',
    label: 'Recurring tasks',
    name: 'Recurring',
    fits: (task) => !!task.repeat,
    drop: refuse,
    habitFits: () => true,
  },
  {
    id: 'pinned',
    label: 'Priority Pin',
    name: 'Pinned',
    fits: (task) => !!task.starred,
    drop: () => ({ starred: true }),
    habitFits: (facts) => !!facts.pinned,
  },
  {
    id: 'habits',
    label: 'Habits',
    name: 'Habits',
    fits: never,
    drop: refuse,
    habitFits: () => true,
  },
  { id: 'default', label: 'Default', name: 'Default', fits: never, drop: () => ({}), habitFits: never },
  {
    id: 'done',
    label: 'Done tasks',
    name: 'Done',
    fits: (task) => task.status === 'done',
    drop: () => ({ done: true }),
    habitFits: never,
  },
];

const ruleById = new Map(columnRules.map((rule) => [rule.id, rule]));

/** The rule of a column that collects items by a filter of its own. */
export const filterRule = 'filter';

/** Whether a stored value names a rule that a column can follow. */
export function isColumnRule(value: unknown): value is string {
  return typeof value === 'string' && (value === filterRule || ruleById.has(value));
}

/** What menus call a column rule. */
export function columnRuleLabel(rule: string): string {
  return rule === filterRule ? 'Advanced' : (ruleById.get(rule)?.label ?? rule);
}

/** The rule of a lane; the board's done lane counts as one with the rule "done". */
export function laneRuleOf(lane: Lane): string | null {
  return lane.done ? 'done' : (lane.rule ?? null);
}

/** The lanes of the main strip that pull tasks by a rule, the done lane included. */
export function ruleColumnsOf(lanes: readonly Lane[]): (RuleColumn & { lane: Lane })[] {
  return lanes.flatMap((lane) => {
    const rule = laneSlot(lane) === mainSlot ? laneRuleOf(lane) : null;
    if (!rule) return [];
    return [lane.filter ? { lane, rule, filter: lane.filter } : { lane, rule }];
  });
}

// Testing a filter needs the whole plan, which these functions don't have. So the owner of the plan sets the test.
let filterLaneTest: ((filter: RuleGroup, task: Task) => boolean) | undefined;

/** Sets the test by which filter columns collect tasks. Without it they stay empty. */
export function setFilterLaneTest(test: (filter: RuleGroup, task: Task) => boolean): void {
  filterLaneTest = test;
}

/** Whether a task fits a rule other than "filter". */
export function taskFitsColumnRule(rule: string, task: Task, day: DayKey = todayKey()): boolean {
  return ruleById.get(rule)?.fits(task, day) ?? false;
}

/** Whether a habit fits a column rule. */
export function habitFitsColumnRule(rule: string, facts: HabitFacts): boolean {
  return ruleById.get(rule)?.habitFits(facts) ?? false;
}

/** Whether a rule column takes a task. */
export function columnMatches(column: RuleColumn, task: Task, day: DayKey = todayKey()): boolean {
  if (column.rule !== filterRule) return taskFitsColumnRule(column.rule, task, day);
  return !!column.filter && !!filterLaneTest?.(column.filter, task);
}

/** The column a task goes to: a done task to the done column when there is one, any other to the first it fits. */
export function firstMatchingColumn<Column extends RuleColumn>(
  columns: readonly Column[],
  task: Task,
  day: DayKey = todayKey(),
): Column | null {
  const doneColumn = task.status === 'done' && columns.find((column) => column.rule === 'done');
  if (doneColumn) return doneColumn;
  return columns.find((column) => column.rule !== 'done' && columnMatches(column, task, day)) ?? null;
}

/** The other columns that a task would fit as well. */
export function otherMatchingColumns<Column extends RuleColumn>(
  columns: readonly Column[],
  task: Task,
  except: Column | null | undefined,
  day: DayKey = todayKey(),
): Column[] {
  if (task.status === 'done') return [];
  return columns.filter(
    (column) => column !== except && column.rule !== 'done' && columnMatches(column, task, day),
  );
}

/** What a drop into a column with this rule changes in a task, or null when the column refuses it. */
export function columnDropPatch(
  rule: string,
  task: Pick<Task, 'scheduledFor'>,
  day: DayKey = todayKey(),
): ColumnDrop | null {
  return ruleById.get(rule)?.drop(task, day) ?? null;
}

/** Whether tasks can be put into a lane. Some lanes with a rule can't be filled by hand. */
export function laneTakesTasks(lane: Lane): boolean {
  const rule = laneRuleOf(lane);
  return rule === null || columnDropPatch(rule, { scheduledFor: null }) !== null;
}
