import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import type { RuleCondition } from '#plan/document/rule-types.ts';
import { flatFeedSpec, ruleCondition, todayHabitsFeedSpec } from '#plan/feeds/ready-feeds.ts';

function keptLook({ showName, card }: BlockConfig): BlockConfig {
  return { ...(showName !== undefined && { showName }), ...(card !== undefined && { card }) };
}

const titlesOfScope = new Map([
  ['today', 'Today'],
  ['week', 'This week'],
  ['unscheduled', 'No date'],
]);

function conditionOfScope(
  scope: string,
  config: BlockConfig,
  inboxId: string | null | undefined,
): RuleCondition | undefined {
  switch (scope) {
    case 'today':
      return ruleCondition('day', 'within', 'today');
    case 'week':
      return ruleCondition('day', 'within', 'thisWeek');
    case 'unscheduled':
      return ruleCondition('day', 'undated');
    case 'inbox':
      return inboxId ? ruleCondition('board', 'is', [inboxId]) : undefined;
    case 'pillar':
      return config.pillarId ? ruleCondition('pillar', 'is', [String(config.pillarId)]) : undefined;
    default:
      return undefined;
  }
}

/** The Feed Box that takes the place of a task or habit block of earlier versions, when there is one for it. */
export function convertLegacyListBlock(block: Block, inboxId: string | null | undefined): Block | undefined {
  const config = block.config ?? {};
  if (block.kind === 'habits') {
    return { ...block, kind: 'feed', config: { ...keptLook(config), feed: todayHabitsFeedSpec() } };
  }
  if (block.kind !== 'tasks') return undefined;
  const scope = String(config.scope || 'today');
  const condition = conditionOfScope(scope, config, inboxId);
  if (!condition) return undefined;
  const feed = { ...flatFeedSpec('task', condition), limit: Number(config.limit) || 50 };
  return {
    ...block,
    kind: 'feed',
    title: block.title || (titlesOfScope.get(scope) ?? ''),
    config: { ...keptLook(config), feed },
  };
}
