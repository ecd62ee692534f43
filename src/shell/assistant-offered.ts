import { isOwnerAccount } from '#cloud/account-access.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { experimentalOn } from '#plan/settings/offered.ts';
import { hasScreen } from './page-builders.ts';

/** Whether this person can ask the Assistant something. What it suggests by itself is there for everybody. */
export function assistantOffered(plan: PlanDocument): boolean {
  return hasScreen('chat') && (experimentalOn(plan) || isOwnerAccount());
}

/** What the Assistant is called where something else could be meant. */
export function assistantName(plan: PlanDocument): string {
  return assistantOffered(plan) ? 'AI Assistant' : 'Assistant';
}
