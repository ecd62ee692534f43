import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isNotUserPillar } from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { ownerOfList } from './owned-lists.ts';

/** The lists with a pillar, in order. There are none for a pillar that the person did not make. */
export function pillarLists(plan: PlanDocument, pillarId: string): PlanList[] {
  if (isNotUserPillar(plan, pillarId)) return [];
  return plan.lists
    .filter((list) => !list.isInbox && !list.archivedAt && !ownerOfList(list))
    .filter((list) => pillarIdsOf(list).includes(pillarId))
    .sort((a, b) => (a.order ?? 0) - (b.order ?? 0));
}

/** The list for a task that is made from an event: its calendar's, else the only one of its pillar. */
export function calendarList(
  plan: PlanDocument,
  pillarId: string | null,
  sourceId: string | null,
): PlanList | null {
  const source = recordById(plan.calendar?.sources, sourceId);
  const list = recordById(plan.lists, source?.taskListId);
  if (list && !list.archivedAt) return list;
  const [only, ...others] = pillarId ? pillarLists(plan, pillarId) : [];
  return others.length ? null : (only ?? null);
}
