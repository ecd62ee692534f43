import { checkInDefaults } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { CheckInPrefs } from '#plan/document/settings-types.ts';

/** When the Assistant writes by itself, as the person chose it, or else the usual times. */
export function checkInPrefs(plan: PlanDocument): Readonly<CheckInPrefs> {
  return plan.settings.checkIns ?? checkInDefaults;
}
