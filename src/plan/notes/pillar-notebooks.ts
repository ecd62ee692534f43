import type { Notebook } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isNotUserPillar } from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';

/** The notebooks that are linked to a pillar. There are none for a pillar that the person did not make. */
export function pillarNotebooks(plan: PlanDocument, pillarId: string): Notebook[] {
  if (isNotUserPillar(plan, pillarId)) return [];
  return plan.notepads.filter((notebook) => pillarIdsOf(notebook).includes(pillarId));
}

/** The notebook for new notes of a pillar: the one in which a note was changed last. */
export function pillarNotebookId(plan: PlanDocument, pillarId: string): string | null {
  const ids = pillarNotebooks(plan, pillarId).map(({ id }) => id);
  let latest = { id: ids[0] ?? null, at: '' };
  if (ids.length < 2) return latest.id;
  for (const { notebookId, updatedAt, createdAt } of plan.notes) {
    const at = updatedAt ?? createdAt;
    if (notebookId && at > latest.at && ids.includes(notebookId)) latest = { id: notebookId, at };
  }
  return latest.id;
}
