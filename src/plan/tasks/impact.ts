import type { Impact } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** Anything that can have an impact; `priority` is the older name of the field. */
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

/** The impact that is stored in a record, or null. */
export function storedImpact(item: WithImpact): Impact | null {
  return (item.impact === undefined ? item.priority : item.impact) ?? null;
}

/** The impact of a record; low when none is stored. */
export function impactOf(item: WithImpact): Impact {
  return storedImpact(item) ?? 'low';
}

/** A number to sort by, which is lower for a higher impact. */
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
