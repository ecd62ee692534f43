import type { Impact } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** Anything that says how much it matters; `priority` is the older name. */
interface WithImpact {
  impact?: Impact | null;
  priority?: Impact | null;
}

/** The levels of impact, the highest first. */
export const impactLevels: readonly { id: Impact; label: string }[] = [
  { id: 'high', label: 'High' },
  { id: 'medium', label: 'Medium' },
  { id: 'low', label: 'Low' },
];

/** The impact that a record says itself, or null. */
export function storedImpact(item: WithImpact): Impact | null {
  return (item.impact === undefined ? item.priority : item.impact) ?? null;
}

/** How much a record matters; low unless it says otherwise. */
export function impactOf(item: WithImpact): Impact {
  return storedImpact(item) ?? 'low';
}

/** Sorts what matters more first. */
export function impactRank(item: WithImpact): number {
  const rank = impactLevels.findIndex(({ id }) => id === impactOf(item));
  return rank < 0 ? impactLevels.length : rank;
}

/** Whether the person uses impact levels. */
export function impactEnabled(plan: PlanDocument): boolean {
  return plan.settings.impactOn !== false;
}

/** The impact of a new task. */
export function defaultImpactLevel(plan: PlanDocument): Impact {
  return plan.settings.defaultImpact ?? 'low';
}
