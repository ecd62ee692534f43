import type { Shortcut } from '#plan/document/layout-types.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The name of a sidebar link, and whether its target still exists. */
export function linkTarget(
  store: PlanStore,
  link: Pick<Shortcut, 'targetType' | 'targetId' | 'label'>,
): { name: string; missing: boolean } {
  const target = store.shortcutTarget(link);
  // A page without its own label has the same name as everywhere else.
  if (link.targetType !== 'view' || link.label) return target;
  return { ...target, name: store.viewName(link.targetId, pageLabel(link.targetId)) };
}
