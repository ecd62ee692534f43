import type { AssistantProposal } from '#plan/assistant/proposals.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What of an answer's proposals can be offered now, in their order. */
export function readProposals(_store: PlanStore, _raw: readonly unknown[]): readonly AssistantProposal[] {
  return [];
}
