import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The name of the record that a link of the sidebar points to, or none when there is no such record. */
export function linkedRecordName(plan: PlanDocument, targetType: string, id: string): string | undefined {
  switch (targetType) {
    case 'pillar':
      return recordById(plan.pillars, id)?.name;
    case 'goal':
      return recordById(plan.goals, id)?.title;
    case 'project':
      return recordById(plan.projects, id)?.title;
    case 'list':
      return recordById(plan.lists, id)?.name;
    case 'filter':
      return recordById(plan.filters, id)?.name;
    case 'dashboard':
      return recordById(plan.dashboards, id)?.name;
    case 'notepad':
      return recordById(plan.notepads, id)?.name;
    default:
      return recordById(plan.notes, id)?.title;
  }
}
