import { emptyPlan } from '#plan/document/empty-plan.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';
import type { LoadResult } from '#store/repository.ts';
import { SyncEngine } from './sync-engine.ts';
import { coordinateTabs, type SharedRepository } from './tabs.ts';

/** The plan with what keeps it: on the device, between tabs and in the account. */
export interface OpenPlan {
  readonly store: PlanStore;
  readonly sync: SyncEngine;
}

/**
 * Opens the plan that was found on this device, or a new one. To be called while no other tab saves.
 *
 * `render` draws what another tab has changed, `onSync` what syncing has.
 */
export function openPlan(
  repo: SharedRepository,
  found: Exclude<LoadResult, { kind: 'unreadable' }>,
  render: () => void,
  onSync: (plan: OpenPlan) => void,
): OpenPlan {
  const store = new PlanStore(upgradePlan(found.kind === 'data' ? found.data : emptyPlan()), repo);
  const sync = new SyncEngine(store, () => onSync(open));
  const open: OpenPlan = { store, sync };
  coordinateTabs(store, repo, sync, render);
  if (found.kind === 'data') repo.savedText = found.text;
  // The account's plan is not replaced by an empty one because this device has lost its copy.
  else sync.plan.abandon();
  return open;
}
