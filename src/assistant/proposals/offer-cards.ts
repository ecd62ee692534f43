import { makeDiv } from '#foundation/ui/element.ts';
import type { AssistantProposal } from '#plan/assistant/proposals.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The cards of what one answer offers. */
export function renderOfferCards(_store: PlanStore, _group: readonly AssistantProposal[]): HTMLElement {
  return makeDiv('coach-offers');
}
