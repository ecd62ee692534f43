import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import { defaultFeedSpec, type FeedSpec } from './feed-spec.ts';

/** One test of the rule language; without a value when the operator needs none. */
export function ruleCondition(field: string, op: string, value?: RuleCondition['value']): RuleCondition {
  const id = `c${Math.random().toString(36).slice(2, 10)}`;
  return { id, field, op, ...(value !== undefined && { value }) };
}

/** The rules of a Feed Box: every condition must hold. */
export function allOf(...conditions: RuleCondition[]): RuleGroup {
  return { id: 'root', match: 'all', rules: conditions };
}

/** A Feed Box of one flat list in the person's own order, holding what meets a condition. */
export function flatFeedSpec(kind: FeedSpec['kinds'][number], condition: RuleCondition): FeedSpec {
  return {
    ...defaultFeedSpec(),
    kinds: [kind],
    rules: allOf(condition),
    group: 'none',
    sort: 'manual',
  };
}

/** A Feed Box with the tasks of today, or of another window of days. */
export function todayTasksFeedSpec(window = 'today'): FeedSpec {
  return flatFeedSpec('task', ruleCondition('day', 'within', window));
}

/** A Feed Box with the habits of today. */
export function todayHabitsFeedSpec(): FeedSpec {
  return flatFeedSpec('habit', ruleCondition('day', 'within', 'today'));
}

/** A Feed Box with every goal as a photo card, by stage. */
export function visionsFeedSpec(): FeedSpec {
  return {
    ...defaultFeedSpec(),
    kinds: ['vision'],
    all: true,
    group: 'visionStage',
    sort: 'pillar',
    shape: 'gallery',
    limit: 0,
  };
}
