import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { RuleCondition } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { categoryStatus, goalCategoryOrder } from '#plan/goals/goal-categories.ts';
import { pillarFields, uniqueIds } from '#plan/links/record-links.ts';
import { dateWindow, isWithin } from '#plan/rules/rule-dates.ts';
import { isRuleGroup, type RuleNode, ruleValues } from '#plan/rules/rule-nodes.ts';
import { anyBoardValue } from '#plan/rules/rule-values.ts';
import { isEmptyCondition } from '#plan/rules/rules.ts';
import type { FeedSpec } from './feed-spec.ts';

/** The fields that a new item made inside a Feed Box starts with, so that the box shows it. */
export interface FeedItemDefaults {
  task: Partial<Task>;
  note: Partial<Note>;
  habit: Partial<Habit>;
  vision: Partial<Goal>;
  stageId?: string;
}

/** The conditions that every item in the box meets: those that are only inside groups in which all rules must hold. */
function certainConditions(node: RuleNode): RuleCondition[] {
  if (!isRuleGroup(node)) return isEmptyCondition(node) ? [] : [node];
  return node.match === 'all' && !node.not ? node.rules.flatMap(certainConditions) : [];
}

/**
 * A day that meets a condition: `day` itself if it does, else the first one. Undefined if the condition has no first
 * day.
 */
function dayInside(condition: RuleCondition, day: DayKey): DayKey | undefined {
  const window = dateWindow(String(condition.value), day);
  if (condition.op !== 'within' || !window.from || !window.to || window.from > window.to) return undefined;
  return isWithin(day, window) ? day : window.from;
}

type Fill = (defaults: FeedItemDefaults, condition: RuleCondition, day: DayKey) => void;

/** Handles a condition that requires one value. A choice between several values sets no default. */
function fromOneValue(fill: (defaults: FeedItemDefaults, value: string) => void): Fill {
  return (defaults, condition) => {
    const [value, ...others] = ruleValues(condition.value);
    if (condition.op === 'is' && value && others.length === 0) fill(defaults, value);
  };
}

// How a condition on each field sets the defaults of new items. Conditions on other fields set none.
const fills = new Map<string, Fill>(
  Object.entries<Fill>({
    day: ({ task }, condition, day) => {
      const inside = condition.op === 'undated' ? null : dayInside(condition, day);
      if (inside !== undefined) task.scheduledFor = inside;
    },
    deadline: ({ task }, condition, day) => {
      const inside = dayInside(condition, day);
      if (inside) task.deadline = inside;
    },
    pillar: fromOneValue(({ task, note, habit, vision }, id) => {
      Object.assign(task, pillarFields([id]));
      Object.assign(note, pillarFields([id]));
      habit.pillarId = id;
      vision.pillarId = id;
    }),
    tag: fromOneValue(({ task, note, habit, vision }, tag) => {
      for (const fields of [task, note, habit, vision])
        fields.tags = uniqueIds([...(fields.tags ?? []), tag]);
    }),
    stage: fromOneValue((defaults, id) => {
      defaults.stageId = id;
    }),
    visionStage: fromOneValue(({ vision }, value) => {
      const category = goalCategoryOrder.find((each) => each === value);
      if (category) Object.assign(vision, categoryStatus(category));
    }),
    type: fromOneValue(({ task }, value) => {
      task.kind = value === 'waiting' ? 'waiting' : 'action';
    }),
    context: fromOneValue(({ task }, value) => {
      const context = (['work', 'personal', 'anytime'] as const).find((each) => each === value);
      if (context) task.context = context;
    }),
    noteType: fromOneValue(({ note }, value) => {
      note.type = value;
    }),
    shortlisted: ({ task }, condition) => {
      if (condition.op === 'yes') task.shortlisted = true;
    },
    pinned: ({ task, note }, condition) => {
      if (condition.op !== 'yes') return;
      task.starred = true;
      note.pinned = true;
    },
  }),
);

/**
 * The fields that new items made inside a Feed Box start with, taken from the conditions that every item in it meets.
 */
export function feedNewItemDefaults(
  spec: Pick<FeedSpec, 'rules'>,
  day: DayKey = todayKey(),
): FeedItemDefaults {
  const defaults: FeedItemDefaults = { task: {}, note: {}, habit: {}, vision: {} };
  for (const condition of certainConditions(spec.rules))
    fills.get(condition.field)?.(defaults, condition, day);
  return defaults;
}

/** The board of all items in a Feed Box, if its rules name exactly one. */
export function feedBoardOf(spec: Pick<FeedSpec, 'rules'>): string | null {
  const boards = new Set(
    certainConditions(spec.rules)
      .filter((condition) => condition.field === 'board' && condition.op === 'is')
      .flatMap((condition) => ruleValues(condition.value)),
  );
  boards.delete(anyBoardValue);
  const [board] = boards;
  return boards.size === 1 && board ? board : null;
}

/** The day of all items in a Feed Box, if one of its top-level rules names a single day. */
export function feedDayOf(spec: Pick<FeedSpec, 'rules'>, day: DayKey = todayKey()): DayKey | null {
  const { match, not, rules } = spec.rules;
  if (match !== 'all' || not) return null;
  for (const rule of rules) {
    if (isRuleGroup(rule) || rule.field !== 'day' || rule.op !== 'within') continue;
    const { from, to } = dateWindow(String(rule.value || 'today'), day);
    if (from && from === to) return from;
  }
  return null;
}
