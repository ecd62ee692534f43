import type { Pillar } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isActiveGoal } from '#plan/goals/goal-categories.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';

/** A record that is listed under the row of its page. */
export interface NavChild {
  readonly id: string;
  readonly label: string;
  /** The page that shows it, with its id as the query. */
  readonly route: string;
}

/** The pillars that the sidebar shows, in order. */
export function sidebarPillars(plan: PlanDocument): Pillar[] {
  const hidden = plan.settings.sidebarHiddenPillars ?? [];
  return sortedPillars(plan).filter(({ id, system }) => system !== 'unassigned' && !hidden.includes(id));
}

/** The records that are listed under the row of a page. Only some pages have any. */
export function navChildrenOf(plan: PlanDocument, page: string): NavChild[] {
  const titled = (route: string) => (record: { id: string; title: string }) => ({
    id: record.id,
    label: record.title,
    route,
  });
  switch (page) {
    case 'pillars':
      return sidebarPillars(plan).map(({ id, name }) => ({ id, label: name, route: 'pillar' }));
    case 'goals':
      return plan.goals.filter(isActiveGoal).map(titled('goal'));
    case 'projects':
      return plan.projects.filter(({ status }) => status === 'active').map(titled('project'));
    default:
      return [];
  }
}
