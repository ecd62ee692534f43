import { isOwnerAccount } from '#cloud/account/account-access.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { hasScreen } from './page-builders.ts';

/** Whether this person can ask the Assistant questions. Its suggestions are available to everybody. */
export function assistantOffered(plan: PlanDocument): boolean {
  return hasScreen('chat') && (experimentalOn(plan) || isOwnerAccount());
}

/** The name of the Assistant on the screen. */
export function assistantName(plan: PlanDocument): string {
  return assistantOffered(plan) ? 'AI Assistant' : 'Assistant';
}
