import { isPlainObject } from '#plan/changes/change-lists.ts';
import type { Block } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RuleCondition } from '#plan/document/rule-types.ts';
import type { FeedSpec } from '#plan/feeds/feed-spec.ts';
import { unearnedViews } from '#plan/navigation/empty-pages.ts';
import { dashboardsFor } from '#plan/pages/layout-keys.ts';
import { isRuleGroup, type RuleNode } from '#plan/rules/rule-nodes.ts';
import { columnBlocks, removeBlocks } from './layouts.ts';
import { isUntouched } from './samples.ts';
import type { UpgradeStep } from './steps.ts';

/** A step that removes pages from the navigation. */
export function hidePages(...pages: string[]): UpgradeStep {
  return ({ settings }) => {
    settings.hiddenViews = [...new Set([...(settings.hiddenViews ?? []), ...pages])];
  };
}

/** A step that puts a page back into the navigation. */
export function showPage(page: string): UpgradeStep {
  return ({ settings }) => {
    settings.hiddenViews = (settings.hiddenViews ?? []).filter((hidden) => hidden !== page);
  };
}

/** Hides the pages that would be empty in a new plan, until there is something on them. */
export function hideEmptyPages(plan: PlanDocument): void {
  if (plan.settings.autoHidden) return;
  plan.settings.autoHidden = isUntouched(plan) ? unearnedViews(plan) : [];
  hidePages(...plan.settings.autoHidden)(plan);
}

/** Switches off the planners' own buttons, which no longer exist. Their settings stay. */
export function turnOffPlannerButtons({ settings }: PlanDocument): void {
  for (const view of Object.values(settings.planViews ?? {})) view.on = false;
}

/** Puts the tabs for planning and reviewing before those for doing, if they are still in their old order. */
export function reorderTabs({ settings }: PlanDocument): void {
  const [first, second, third, fourth, ...others] = settings.tabsDesktop ?? [];
  if (!first || !second || !third || !fourth) return;
  const order = [first, second, third, fourth].map(({ id }) => id).join();
  if (order === 'do,calendar,plan,review') settings.tabsDesktop = [third, fourth, first, second, ...others];
}

/** The stored settings of a Feed Box: what it gathers, and how. */
function feedOf({ kind, config }: Block): Partial<FeedSpec> | undefined {
  return kind === 'feed' && isPlainObject(config.feed) ? config.feed : undefined;
}

const feedsOn = (plan: PlanDocument, page: string) =>
  columnBlocks(dashboardsFor(plan, page)).flatMap((block) => feedOf(block) ?? []);

/** Puts what has the Priority Pin first on Today, unless the person chose an order. */
export function sortTodayByPins(plan: PlanDocument): void {
  for (const feed of feedsOn(plan, 'today')) if ((feed.sort ?? 'manual') === 'manual') feed.sort = 'starred';
}

/** Shows on Today what others have assigned to the person. */
export function showAssignedOnToday(plan: PlanDocument): void {
  for (const layout of dashboardsFor(plan, 'today')) {
    if (columnBlocks([layout]).some(({ kind }) => kind === 'assigned')) continue;
    const block: Block = {
      id: `${layout.id}-assigned`,
      kind: 'assigned',
      title: 'Assigned to me',
      config: { when: 'today', limit: 5 },
    };
    const column = layout.rows.find(({ part }) => part === 'header')?.columns[0];
    if (column) column.blocks.unshift(block);
    else {
      layout.rows.unshift({
        id: `${layout.id}-assigned-row`,
        height: 0,
        part: 'header',
        columns: [{ id: `${layout.id}-assigned-col`, span: 1, blocks: [block] }],
      });
    }
  }
}

const isDayWithin = (rule: RuleNode | undefined, days: string): rule is RuleCondition =>
  rule !== undefined &&
  !isRuleGroup(rule) &&
  rule.field === 'day' &&
  rule.op === 'within' &&
  rule.value === days;

function conditionsIn(node: RuleNode | undefined): RuleCondition[] {
  if (!node) return [];
  return isRuleGroup(node) ? node.rules.flatMap(conditionsIn) : [node];
}

/** Whether the only rule of a Feed Box is that the day lies within a range. */
function asksOnlyForDays(feed: Partial<FeedSpec> | undefined, days: string): boolean {
  const rules = feed?.rules?.rules;
  return rules?.length === 1 && isDayWithin(rules[0], days);
}

/** Makes the boxes of Today and of the week follow the day or week that the page shows. */
export function followShownDays(plan: PlanDocument): void {
  for (const [page, range, days] of [
    ['today', 'day', 'today'],
    ['week', 'week', 'thisWeek'],
  ] as const) {
    for (const { kind, config } of columnBlocks(dashboardsFor(plan, page))) {
      if (kind === 'agenda' && (config.range ?? 'day') === range) config.range = 'view';
    }
    for (const condition of feedsOn(plan, page).flatMap((feed) => conditionsIn(feed.rules))) {
      if (isDayWithin(condition, days)) condition.value = 'view';
    }
  }
}

/** Removes the strip of overdue tasks from Today. */
export function dropOverdueStrip(plan: PlanDocument): void {
  removeBlocks(dashboardsFor(plan, 'today'), (block) => {
    const feed = feedOf(block);
    return (feed?.shape as string | undefined) === 'strip' && asksOnlyForDays(feed, 'past');
  });
}

/** Keeps overdue tasks out of the boxes with what is due this week. */
export function keepOverdueOutOfTheWeek(plan: PlanDocument): void {
  for (const block of columnBlocks(plan.dashboards)) {
    const feed = feedOf(block);
    if (block.title !== 'Due this week' || !asksOnlyForDays(feed, 'thisWeek')) continue;
    feed?.rules?.rules.push({ id: 'c2', field: 'day', op: 'after', value: 'past' });
  }
}
