import { recordById } from '#foundation/records.ts';
import { safeLink } from '#foundation/safe-link.ts';
import type { Shortcut } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import type { ShellCore } from '#shell/shell-core.ts';

type Target = Pick<Shortcut, 'targetType' | 'targetId'>;

const pageOfTarget: Readonly<Partial<Record<string, string>>> = {
  pillar: 'pillars',
  goal: 'goals',
  note: 'notes',
  project: 'projects',
};

/** The page and query for the target of a link. */
function routeOf(plan: PlanDocument, { targetType, targetId }: Target): [page: string, query?: string] {
  switch (targetType) {
    case 'filter':
      return ['tasks', recordById(plan.filters, targetId)?.query ?? ''];
    case 'dashboard':
      return ['views', targetId];
    case 'list':
      return ['list', targetId];
    case 'notepad':
      return notebookRoute(recordById(plan.notepads, targetId) ?? { id: targetId, view: 'pages' });
    case 'view':
      return [targetId];
    default:
      return [pageOfTarget[targetType] ?? 'tasks'];
  }
}

/** Opens the target of a sidebar link. */
export function openShortcut({ store, go }: Pick<ShellCore, 'store' | 'go'>, shortcut: Target): void {
  if (shortcut.targetType !== 'link') {
    go(...routeOf(store.data, shortcut));
    return;
  }
  const address = safeLink(shortcut.targetId);
  if (address) window.open(address, '_blank', 'noopener,noreferrer');
}
