import { isOwnerAccount } from '#cloud/account-access.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { experimentalOn } from '#plan/settings/offered.ts';

/** Whether the Assistant is offered to this person. */
export function assistantOffered(plan: PlanDocument): boolean {
  return experimentalOn(plan) || isOwnerAccount();
}

/** What the Assistant is called where something else could be meant. */
export function assistantName(plan: PlanDocument): string {
  return assistantOffered(plan) ? 'AI Assistant' : 'Assistant';
}
