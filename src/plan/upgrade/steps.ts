import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { UpgradeMarks } from '#plan/document/settings-types.ts';

/** One change that brings older plans up to date. It does nothing to a plan that already has the change. */
export type UpgradeStep = (plan: PlanDocument) => void;

/** Makes a step that runs only once for each plan, whatever is changed in the plan afterwards. */
export function once(mark: keyof UpgradeMarks, step: UpgradeStep): UpgradeStep {
  return (plan) => {
    if (plan.settings[mark]) return;
    plan.settings[mark] = true;
    step(plan);
  };
}
