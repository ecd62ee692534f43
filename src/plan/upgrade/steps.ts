import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { UpgradeMarks } from '#plan/document/settings-types.ts';

/** One change that brings older plans up to date; it leaves a plan alone that has had it. */
export type UpgradeStep = (plan: PlanDocument) => void;

/** Makes a step that a plan has once in its life, whatever is changed in it afterwards. */
export function once(mark: keyof UpgradeMarks, step: UpgradeStep): UpgradeStep {
  return (plan) => {
    if (plan.settings[mark]) return;
    plan.settings[mark] = true;
    step(plan);
  };
}
