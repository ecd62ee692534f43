import { isOwnerAccount } from '#cloud/account-access.ts';
import { experimentalOn } from '#foundation/build-settings.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** Whether the Assistant is offered to this person. */
export function assistantOffered(plan: PlanDocument): boolean {
  return experimentalOn(plan) || isOwnerAccount();
}

/** What the Assistant is called where something else could be meant. */
export function assistantName(plan: PlanDocument): string {
  return assistantOffered(plan) ? 'AI Assistant' : 'Assistant';
}
