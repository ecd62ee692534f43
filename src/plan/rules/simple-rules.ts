import { withCapital } from '#foundation/text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import { sortedGoals } from '#plan/goals/goal-categories.ts';
import { impactLevels } from '#plan/tasks/impact.ts';
import { isRuleGroup, newSimpleRuleId, ruleValues } from './rule-nodes.ts';

/** The fields that the simple column editor offers, in order. */
export const simpleRuleFields = [
  { id: 'scheduled', label: 'Scheduled' },
  { id: 'deadline', label: 'Deadline' },
  { id: 'impact', label: 'Impact' },
  { id: 'pinned', label: 'Priority Pin' },
  { id: 'repeating', label: 'Recurring' },
  { id: 'links', label: 'Links to' },
] as const;

/** A field of the simple column editor. */
export type SimpleRuleField = (typeof simpleRuleFields)[number]['id'];

/**
 * One rule of the simple column editor. The editor keeps rules in boxes, and a task must meet all rules of at least one
 * box. Without picks, a rule accepts any value.
 */
export interface SimpleRule {
  field: SimpleRuleField;
  not: boolean;
  picks: string[];
}

/** One choice of a rule's value. */
export interface RuleChoice {
  id: string;
  label: string;
}

const dateChoices: readonly RuleChoice[] = [
  { id: 'overdue', label: 'Overdue' },
  { id: 'today', label: 'Today' },
  { id: 'tomorrow', label: 'Tomorrow' },
  { id: 'next7', label: 'Next 7 days' },
  { id: 'later7', label: '7+ days out' },
];

/** How a sentence words the choices for the day of a task. */
export const scheduledPhrases: Readonly<Record<string, string>> = {
  overdue: 'overdue',
  today: 'scheduled today',
  tomorrow: 'scheduled tomorrow',
  next7: 'scheduled in the next 7 days',
  later7: 'scheduled 7+ days out',
  none: 'unscheduled',
};

/** How a sentence words the choices for the deadline of a task. */
export const deadlinePhrases: Readonly<Record<string, string>> = {
  overdue: 'past their deadline',
  today: 'due today',
  tomorrow: 'due tomorrow',
  next7: 'due in the next 7 days',
  later7: 'due 7+ days out',
  none: 'without a deadline',
};

/** What can be picked for a field; links need the plan. */
export function simpleRuleChoices(field: SimpleRuleField, plan?: PlanDocument): RuleChoice[] {
  switch (field) {
    case 'scheduled':
      return [...dateChoices, { id: 'none', label: 'No date' }];
    case 'deadline':
      return [...dateChoices, { id: 'none', label: 'No deadline' }];
    case 'impact':
      return [...impactLevels];
    case 'links':
      if (!plan) return [];
      return [
        { id: 'anygoal', label: 'Any goal' },
        { id: 'anypillar', label: 'Any pillar' },
        ...plan.pillars.map((pillar) => ({ id: `pillar:${pillar.id}`, label: pillar.name })),
        ...sortedGoals(plan).map((goal) => ({ id: `goal:${goal.id}`, label: goal.title })),
      ];
    default:
      return [];
  }
}

/** A new rule. Impact starts with a pick, because it can't accept any value. */
export function newSimpleRule(field: SimpleRuleField = 'scheduled'): SimpleRule {
  return { field, not: false, picks: field === 'impact' ? ['high'] : [] };
}

// The field of the rule language for each simple field, and the value that is written when nothing is picked.
const conditionFields: Readonly<Record<SimpleRuleField, { field: string; any?: string }>> = {
  scheduled: { field: 'sched', any: '*' },
  deadline: { field: 'dl', any: '*' },
  impact: { field: 'priority', any: 'high' },
  pinned: { field: 'pinned' },
  repeating: { field: 'repeating' },
  links: { field: 'lnk', any: '*' },
};

/** A simple rule in the rule language. */
export function simpleToCondition(rule: SimpleRule): RuleCondition {
  const { field, any } = conditionFields[rule.field];
  const id = newSimpleRuleId();
  if (!any) return { id, field, op: rule.not ? 'no' : 'yes' };
  return { id, field, op: rule.not ? 'isNot' : 'is', value: rule.picks.length ? [...rule.picks] : [any] };
}

/** A condition as a simple rule, or null when the simple editor cannot show it. */
export function conditionToSimple(condition: RuleCondition): SimpleRule | null {
  const entry = simpleRuleFields.find(({ id }) => conditionFields[id].field === condition.field);
  if (!entry) return null;
  const [yes, no] = conditionFields[entry.id].any ? ['is', 'isNot'] : ['yes', 'no'];
  if (condition.op !== yes && condition.op !== no) return null;
  const picks = yes === 'is' ? ruleValues(condition.value).filter((value) => value !== '*') : [];
  return { field: entry.id, not: condition.op === no, picks };
}

/** Boxes of simple rules in the rule language; empty boxes are dropped. */
export function simpleRulesToGroup(boxes: readonly (readonly SimpleRule[])[]): RuleGroup {
  const rules = boxes
    .filter((box) => box.length > 0)
    .map((box): RuleGroup => ({ id: newSimpleRuleId(), match: 'all', rules: box.map(simpleToCondition) }));
  return { id: newSimpleRuleId(), match: 'any', rules };
}

function boxOf(node: RuleGroup | RuleCondition): SimpleRule[] | null {
  if (!isRuleGroup(node) || node.match !== 'all' || node.not) return null;
  const rules = node.rules.map((rule) => (isRuleGroup(rule) ? null : conditionToSimple(rule)));
  return rules.every((rule) => rule !== null) ? rules : null;
}

/** A rule tree as boxes of simple rules, or null when the simple editor cannot show it. */
export function groupToSimpleRules(group: RuleGroup | null | undefined): SimpleRule[][] | null {
  if (!group?.rules.length) return [];
  if (group.match !== 'any' || group.not) return null;
  const boxes = group.rules.map(boxOf);
  return boxes.every((box) => box !== null) ? boxes : null;
}

/** Words joined as "a, b or c". */
export function joinWithOr(words: readonly string[]): string {
  if (words.length < 2) return words[0] ?? '';
  return `${words.slice(0, -1).join(', ')} or ${words[words.length - 1]}`;
}

function linkWords(rule: SimpleRule, plan: PlanDocument | undefined): string {
  if (rule.picks.length === 0) return 'a goal or pillar';
  const labels = new Map(simpleRuleChoices('links', plan).map((choice) => [choice.id, choice.label]));
  const words = rule.picks.map((pick, index) => {
    const label = labels.get(pick);
    if (!label) return pick === 'anygoal' ? 'any goal' : 'a pillar';
    return index === 0 && pick.startsWith('any') ? label.replace('Any', 'any') : label;
  });
  return joinWithOr(words);
}

/** What a simple rule says of tasks, as the end of a sentence that starts with "Tasks that". */
export function describeSimpleRule(rule: SimpleRule, plan?: PlanDocument): string {
  const are = rule.not ? 'are not' : 'are';
  const said = (phrases: Readonly<Record<string, string>>): string =>
    joinWithOr(rule.picks.map((pick) => phrases[pick] ?? pick));
  switch (rule.field) {
    case 'links':
      return `${are} linked to ${linkWords(rule, plan)}`;
    case 'scheduled':
      return `${are} ${rule.picks.length ? said(scheduledPhrases) : 'scheduled'}`;
    case 'deadline':
      if (rule.picks.length) return `${are} ${said(deadlinePhrases)}`;
      return rule.not ? 'have no deadline' : 'have a deadline';
    case 'impact': {
      const levels = rule.picks.length ? rule.picks : ['high'];
      const words = levels.map(withCapital);
      return `${are} ${joinWithOr(words)} impact`;
    }
    case 'pinned':
      return `${are} Priority Pinned`;
    case 'repeating':
      return `${are} recurring`;
  }
}

/** What a column with these boxes of rules takes, as a sentence. */
export function describeSimpleRules(boxes: readonly (readonly SimpleRule[])[], plan?: PlanDocument): string {
  const said = boxes
    .filter((box) => box.length > 0)
    .map((box) => box.map((rule) => describeSimpleRule(rule, plan)).join(' and '));
  if (said.length === 0) return 'No rules yet: this column takes nothing.';
  return `Tasks that ${said.join(', or tasks that ')}`;
}
