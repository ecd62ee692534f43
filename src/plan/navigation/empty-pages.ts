import type { PlanDocument } from '#plan/document/plan-document.ts';

const isTagged = ({ tags }: { tags?: readonly string[] }): boolean => Boolean(tags?.length);

// Pages that would be empty in a new plan, each with the test for whether it has something to show.
const earnedViews: ReadonlyMap<string, (plan: PlanDocument) => boolean> = new Map([
  [
    'tags',
    ({ tasks, goals, projects = [], notes, habits, pillars }: PlanDocument) =>
      [tasks, goals, projects, notes, habits, pillars].some((records) => records.some(isTagged)),
  ],
  ['released', ({ tasks }: PlanDocument) => tasks.some((task) => task.status === 'released')],
]);

/** The pages that have nothing to show yet. */
export function unearnedViews(plan: PlanDocument): string[] {
  return [...earnedViews].flatMap(([view, isEarned]) => (isEarned(plan) ? [] : view));
}

/** The pages that the plan has hidden by itself, and that have something to show now. */
export function earnedHiddenViews(plan: PlanDocument): string[] {
  return (plan.settings.autoHidden ?? []).filter((view) => earnedViews.get(view)?.(plan));
}
