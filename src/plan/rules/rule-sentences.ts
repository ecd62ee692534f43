import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RuleCondition } from '#plan/document/rule-types.ts';
import { dateValueWords } from './rule-dates.ts';
import { type RuleField, ruleFieldById } from './rule-fields.ts';
import { isRuleGroup, type RuleNode, ruleValues } from './rule-nodes.ts';
import { anyBoardValue } from './rule-values.ts';
import { isEmptyRule } from './rules.ts';
import { joinWithOr } from './simple-rules.ts';

/** The labels of chosen values, joined as "a, b or c". A value without a label is shown as it is. */
export function choiceLabels(plan: PlanDocument, field: RuleField, ids: readonly string[]): string {
  const labels = new Map(field.choices?.(plan).map((choice) => [choice.id, choice.label]));
  return joinWithOr(ids.map((id) => labels.get(id) ?? id));
}

function missingFieldText(condition: RuleCondition): string {
  return `a filter on “${condition.field}”, which no longer exists`;
}

function describeChosen(plan: PlanDocument, field: RuleField, condition: RuleCondition): string {
  const label = field.label.toLowerCase();
  const ids = ruleValues(condition.value);
  if (ids.length === 0) return `any ${label}`;
  const says = field.says ?? label;
  const chosen = `${says}${says && ' '}${choiceLabels(plan, field, ids)}`;
  return condition.op === 'isNot' ? `not ${chosen}` : chosen;
}

function describeDate(label: string, { op, value }: RuleCondition): string {
  if (op === 'dated') return `has a ${label}`;
  if (op === 'undated') return `has no ${label}`;
  const named = String(value || 'today');
  const words = dateValueWords[named] ?? named;
  return op === 'before' || op === 'after' ? `${label} ${op} ${words}` : `${label} ${words}`;
}

/** What one condition asks, in words. */
export function describeCondition(plan: PlanDocument, condition: RuleCondition): string {
  const field = ruleFieldById(condition.field);
  if (!field) return missingFieldText(condition);
  const label = field.label.toLowerCase();
  const { op, value } = condition;
  switch (field.kind) {
    case 'set':
      return describeChosen(plan, field, condition);
    case 'text':
      return `${label} ${op === 'hasNot' ? 'does not contain' : 'contains'} “${value ?? ''}”`;
    case 'date':
      return describeDate(label, condition);
    case 'number':
      return `${label} ${op === 'lt' ? 'under' : 'over'} ${value ?? 0}${field.unit ? ` ${field.unit}` : ''}`;
    case 'bool':
      return op === 'yes' ? label : `not ${label}`;
  }
}

function describeNode(plan: PlanDocument, node: RuleNode, isRoot: boolean): string {
  if (!isRuleGroup(node)) return describeCondition(plan, node);
  const parts = node.rules
    .filter((rule) => !isEmptyRule(rule))
    .map((rule) => describeNode(plan, rule, false));
  const joined = parts.join(node.match === 'all' ? ' and ' : ' or ');
  const said = parts.length > 1 && (!isRoot || node.not) ? `(${joined})` : joined;
  return node.not ? `not ${said}` : said;
}

/** What a rule tree lets through, in words. */
export function describeRule(plan: PlanDocument, node: RuleNode | null | undefined): string {
  return !node || isEmptyRule(node) ? 'everything' : describeNode(plan, node, true);
}

function boardExists(plan: PlanDocument, id: string): boolean {
  if (id === anyBoardValue) return true;
  return !!(recordById(plan.goals, id) ?? recordById(plan.projects, id) ?? recordById(plan.lists, id));
}

function conditionWarnings(plan: PlanDocument, condition: RuleCondition): string[] {
  const field = ruleFieldById(condition.field);
  if (!field) return [missingFieldText(condition)];
  // A tag exists only while some record has it, and excluding a deleted value does no harm.
  if (!field.choices || field.id === 'tag' || condition.op === 'isNot') return [];
  const choices = new Set(field.id === 'board' ? [] : field.choices(plan).map((choice) => choice.id));
  return ruleValues(condition.value)
    .filter((value) => (field.id === 'board' ? !boardExists(plan, value) : !choices.has(value)))
    .map((value) => `${field.label}: “${value}” has gone`);
}

/** A warning for each field or value in a rule tree that no longer exists. */
export function ruleWarnings(plan: PlanDocument, node: RuleNode | null | undefined): string[] {
  if (!node) return [];
  if (!isRuleGroup(node)) return conditionWarnings(plan, node);
  return node.rules.flatMap((rule) => ruleWarnings(plan, rule));
}
