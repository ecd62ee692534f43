import { groupBy } from '#foundation/grouping.ts';
import { derived } from '#plan/document/derived.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** Pages of one item: each goal, project and list may have a layout of its own. */
export const itemLayoutKinds: readonly string[] = ['goal', 'project', 'list'];

/** The key under which the person's own views are kept. */
export const ownViewKey = 'dashboard';

/** The key that links layouts to a page, or to one item if the page shows one. */
export function layoutKeyFor(page: string, id?: string | null): string {
  return id && itemLayoutKinds.includes(page) ? `${page}:${id}` : page;
}

/** The kind of page that a layout key names. */
export function layoutKeyKind(key: string): string {
  const end = key.indexOf(':');
  return end < 0 ? key : key.slice(0, end);
}

const blockPageKinds: ReadonlySet<string> = new Set([
  ownViewKey,
  'today',
  'huddle',
  'views',
  'week',
  'projects',
  'tasks',
  'habits',
  'notes',
  ...itemLayoutKinds,
]);

/** Whether the page of a layout key is made of blocks, and so can be arranged. */
export function hasBlockLayout(key: string): boolean {
  return blockPageKinds.has(layoutKeyKind(key));
}

/** Whether a layout key names the page of one item. */
export function isItemLayoutKey(key: string): boolean {
  return key.includes(':');
}

const layoutsByKey = derived((plan) => {
  const layouts = groupBy(plan.dashboards, ({ target }) => target ?? ownViewKey);
  for (const group of layouts.values()) group.sort((a, b) => a.order - b.order);
  return layouts;
});

/** The layouts of a page in their order; with the key "dashboard" the person's own views. */
export function dashboardsFor(plan: PlanDocument, key: string): readonly Dashboard[] {
  return layoutsByKey(plan).get(key) ?? [];
}

/** Whether an own view is listed on a side of the sidebar. */
export function onSide(view: Pick<Dashboard, 'side'>, side: 'do' | 'plan'): boolean {
  const { side: chosen = 'do' } = view;
  return chosen === 'both' || chosen === side;
}
