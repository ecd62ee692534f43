import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';

/** One node of a rule tree. */
export type RuleNode = RuleGroup | RuleCondition;

let made = 0;

function newNodeId(letter: string): string {
  return letter + Date.now().toString(36) + (made++).toString(36);
}

/** An id for a new rule or group of rules. */
export function newRuleId(): string {
  return newNodeId('r');
}

/** An id for a rule that the simple column editor makes. */
export function newSimpleRuleId(): string {
  return newNodeId('s');
}

/** Whether a node of a rule tree is a group. */
export function isRuleGroup(node: RuleNode): node is RuleGroup {
  return 'rules' in node && Array.isArray(node.rules);
}

/** A group without rules. */
export function newRuleGroup(match: RuleGroup['match'] = 'all'): RuleGroup {
  return { id: newRuleId(), match, rules: [] };
}

/** The chosen values of a condition as a list of texts. */
export function ruleValues(value: RuleCondition['value']): string[] {
  if (Array.isArray(value)) return value.map(String);
  return value === undefined || value === null ? [] : [String(value)];
}
