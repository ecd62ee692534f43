import type { Shortcut } from '#plan/document/layout-types.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a link of the sidebar is called, and whether what it points at is gone. */
export function linkTarget(
  store: PlanStore,
  link: Pick<Shortcut, 'targetType' | 'targetId' | 'label'>,
): { name: string; missing: boolean } {
  const target = store.shortcutTarget(link);
  // A page goes by the name that it has everywhere else.
  if (link.targetType !== 'view' || link.label) return target;
  return { ...target, name: store.viewName(link.targetId, pageLabel(link.targetId)) };
}
