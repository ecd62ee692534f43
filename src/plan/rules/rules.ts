import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { derived } from '#plan/document/derived.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type FeedItem, taskItem } from '#plan/feeds/feed-item.ts';
import { isHabitDue, isHabitTracking } from '#plan/habits/habit-rules.ts';
import { viewScopeNow } from '#plan/pages/page-dates.ts';
import { hasTag } from '#plan/tasks/tag-paths.ts';
import { dateWindow, isWithin } from './rule-dates.ts';
import { type RuleFieldKind, type RuleFieldValue, ruleFieldById, ruleFieldValue } from './rule-fields.ts';
import { isRuleGroup, newRuleId, type RuleNode, ruleValues } from './rule-nodes.ts';
import { anyBoardValue } from './rule-values.ts';

/** The operators of each kind of field; a new condition starts with the first. */
export const ruleOperators: Readonly<Record<RuleFieldKind, readonly [string, ...string[]]>> = {
  set: ['is', 'isNot'],
  text: ['has', 'hasNot'],
  date: ['within', 'before', 'after', 'dated', 'undated'],
  number: ['lt', 'gt'],
  bool: ['yes', 'no'],
};

/** What the operators are called in the rules editor. */
export const operatorWords: Readonly<Record<string, string>> = {
  is: 'is any of',
  isNot: 'is none of',
  has: 'contains',
  hasNot: 'does not contain',
  within: 'is',
  before: 'is before',
  after: 'is after',
  dated: 'is set',
  undated: 'is not set',
  lt: 'is under',
  gt: 'is over',
  yes: 'yes',
  no: 'no',
};

/** How deeply groups can be nested; the root is at depth 0. */
export const maxRuleDepth = 3;

/** Whether an item passes a rule tree. */
export type RuleTest = (item: FeedItem) => boolean;

type ValueTest = (value: NonNullable<RuleFieldValue> | null) => boolean;

/** The value that a new condition starts with, for the kinds of field that have one. */
const firstValues: Readonly<Partial<Record<RuleFieldKind, RuleCondition['value']>>> = {
  set: [],
  date: 'today',
};

/** A new condition on a field, with the field's first operator. A date starts as today. */
export function newRuleCondition(fieldId: string): RuleCondition {
  const kind = ruleFieldById(fieldId)?.kind ?? 'set';
  const value = structuredClone(firstValues[kind]);
  return {
    id: newRuleId(),
    field: fieldId,
    op: ruleOperators[kind][0],
    ...(value !== undefined && { value }),
  };
}

/** Whether a condition has not been filled in yet. One on a field that no longer exists counts as filled in. */
export function isEmptyCondition(condition: RuleCondition): boolean {
  const { op, value } = condition;
  const missing = value === undefined || value === null || value === '';
  switch (ruleFieldById(condition.field)?.kind) {
    case 'set':
      return ruleValues(value).length === 0;
    case 'text':
      return missing || String(value).trim() === '';
    case 'number':
      return missing;
    case 'date':
      return missing && op !== 'dated' && op !== 'undated';
    default:
      return false;
  }
}

/** Whether a rule tree lets everything through because nothing in it is filled in. */
export function isEmptyRule(node: RuleNode | null | undefined): boolean {
  if (!node) return true;
  return isRuleGroup(node) ? node.rules.every(isEmptyRule) : isEmptyCondition(node);
}

function texts(value: NonNullable<RuleFieldValue> | null): readonly string[] {
  return Array.isArray(value) ? value : [String(value ?? '~')];
}

function setTest({ field, op, value }: RuleCondition): ValueTest {
  const wanted = new Set(ruleValues(value));
  if (wanted.size === 0) return () => true;
  // Rules of older plans call low impact "none".
  if (field === 'priority' && (wanted.has('none') || wanted.has('~'))) wanted.add('low');
  const matches = (held: readonly string[]): boolean => {
    if (field === 'tag') return [...wanted].some((tag) => hasTag(held, tag));
    if (field === 'board' && wanted.has(anyBoardValue)) return true;
    return held.some((each) => wanted.has(each));
  };
  return (held) => matches(texts(held)) === (op !== 'isNot');
}

function textTest({ op, value }: RuleCondition): ValueTest {
  const wanted = String(value ?? '')
    .trim()
    .toLowerCase();
  if (!wanted) return () => true;
  return (held) =>
    String(held ?? '')
      .toLowerCase()
      .includes(wanted) ===
    (op !== 'hasNot');
}

function dateTest({ op, value }: RuleCondition, day: DayKey): ValueTest {
  if (op === 'dated') return (held) => !!held;
  if (op === 'undated') return (held) => !held;
  const window = dateWindow(String(value || 'today'), day);
  return (held) => {
    if (!held) return false;
    const date = String(held);
    if (op === 'before') return !!window.from && date < window.from;
    if (op === 'after') return !!window.to && date > window.to;
    return isWithin(date, window);
  };
}

function valueTest(kind: RuleFieldKind, condition: RuleCondition, day: DayKey): ValueTest {
  switch (kind) {
    case 'set':
      return setTest(condition);
    case 'text':
      return textTest(condition);
    case 'date':
      return dateTest(condition, day);
    case 'number': {
      const limit = Number(condition.value ?? 0);
      return condition.op === 'lt' ? (held) => Number(held) < limit : (held) => Number(held) > limit;
    }
    case 'bool':
      return (held) => held === (condition.op === 'yes');
  }
}

// The most days of a window that are checked for a habit. That is enough for any month.
const habitDaysLookedAt = 62;

/**
 * Makes a test for habits that are due on some day within a condition's window. Other conditions on the day match no
 * habit.
 */
function habitDueWithin(
  plan: PlanDocument,
  condition: RuleCondition,
  day: DayKey,
): (habit: Habit) => boolean {
  const { from, to } = dateWindow(String(condition.value || 'today'), day);
  if (condition.op !== 'within' || !from || !to || from > to) return () => false;
  const days: DayKey[] = [];
  for (let each = from; each <= to && days.length < habitDaysLookedAt; each = addDays(each, 1))
    days.push(each);
  return (habit) => isHabitTracking(habit) && days.some((each) => isHabitDue(plan, habit, each));
}

function compileCondition(plan: PlanDocument, condition: RuleCondition, day: DayKey): RuleTest {
  const field = ruleFieldById(condition.field);
  if (!field) return () => false;
  const { op, value } = condition;
  const passesAll =
    (value === 'view' && !viewScopeNow() && ['within', 'before', 'after'].includes(op)) ||
    (field.id === 'board' && isEmptyCondition(condition));
  if (passesAll) return (item) => field.read[item.kind] !== undefined;
  const test = valueTest(field.kind, condition, day);
  const habitTest = field.id === 'day' ? habitDueWithin(plan, condition, day) : undefined;
  return (item) => {
    if (habitTest && item.kind === 'habit') return habitTest(item.habit);
    const held = ruleFieldValue(plan, item, field, day);
    return held !== undefined && test(held);
  };
}

function compileGroup(plan: PlanDocument, group: RuleGroup, day: DayKey): RuleTest {
  const tests = group.rules.filter((rule) => !isEmptyRule(rule)).map((rule) => compileRule(plan, rule, day));
  if (tests.length === 0) return () => true;
  const holds: RuleTest =
    group.match === 'all'
      ? (item) => tests.every((test) => test(item))
      : (item) => tests.some((test) => test(item));
  return group.not ? (item) => !holds(item) : holds;
}

/**
 * Turns a rule tree into a test for items. Make it once when there are many items to test. It is valid until the plan,
 * the tree or the date scope of the page changes.
 */
export function compileRule(
  plan: PlanDocument,
  node: RuleNode | null | undefined,
  day: DayKey = todayKey(),
): RuleTest {
  if (!node) return () => true;
  return isRuleGroup(node) ? compileGroup(plan, node, day) : compileCondition(plan, node, day);
}

/** Whether an item meets a condition on a day. */
export function evaluateCondition(
  plan: PlanDocument,
  item: FeedItem,
  condition: RuleCondition,
  day: DayKey = todayKey(),
): boolean {
  return compileCondition(plan, condition, day)(item);
}

/** Whether an item passes a rule tree on a day. */
export function evaluateRule(
  plan: PlanDocument,
  item: FeedItem,
  node: RuleNode | null | undefined,
  day: DayKey = todayKey(),
): boolean {
  return compileRule(plan, node, day)(item);
}

const laneTest = derived((plan, filter: RuleGroup, day: DayKey, _scope: string | null): RuleTest => {
  // The filters are stored in the columns of boards and Feed Boxes. Reading these collections drops the test when they
  // change.
  const { lists: _lists, goals: _goals, projects: _projects, dashboards: _dashboards } = plan;
  return isEmptyRule(filter) ? () => false : compileRule(plan, filter, day);
});

/**
 * Whether the filter of a column accepts a task today. An empty filter accepts nothing. The filter must be the stored
 * object from the plan, because its test is cached until the plan changes.
 */
export function laneFilterTakes(plan: PlanDocument, filter: RuleGroup, task: Task): boolean {
  return laneTest(plan, filter, todayKey(), viewScopeNow())(taskItem(task));
}
