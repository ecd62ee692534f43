import { buildConfig } from '#foundation/build-settings.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { mendPlan } from '#plan/intake/plan-fields.ts';
import { newPlan, upgradePlan } from '#plan/upgrade/upgrade.ts';
import { readNewestSave } from '#store/newest-save.ts';
import { pictureOfRead, takePicture } from '#store/plan-picture.ts';
import { PlanStore } from '#store/plan-store.ts';
import { RecentList, type RecentPlace } from '#store/recent-changes.ts';
import type { LoadResult, PlanRepository } from '#store/repository.ts';
import type { StoredState } from '#store/stored-plan.ts';
import { ClosedTabChanges } from './closed-tab-changes.ts';
import { SyncEngine } from './sync-engine.ts';
import { recallPlan } from './sync-meta.ts';
import { coordinateTabs, openBetweenSaves } from './tabs.ts';

/** The plan, with everything that saves it on the device, shares it between tabs and syncs it with the account. */
interface OpenedPlan {
  kind: 'open';
  store: PlanStore;
  sync: SyncEngine;
  /** Saves changes that were made while opening: leftovers from closed tabs, and the upgrade to this version. */
  settle(): Promise<void>;
}

/** The part of the screen that has to follow the account. */
export interface PlanScreen {
  /** Called when syncing has come to rest, possibly with another person's plan. */
  synced(store: PlanStore, sync: SyncEngine): void;
}

/**
 * Opens the plan on this device, including everything that was typed in tabs which were closed before they could save
 * it.
 */
export function openPlan(
  repository: PlanRepository,
  recentPlace: RecentPlace,
  { synced }: PlanScreen,
): Promise<OpenedPlan | Extract<LoadResult, { kind: 'unreadable' }>> {
  // No other tab may save between loading the plan and starting to watch the saves of other tabs.
  return openBetweenSaves(async () => {
    const found = await repository.load();
    if (found.kind === 'unreadable') return found;
    if (found.kind === 'data') recallPlan(found.state.planId);
    const store = found.kind === 'data' ? storeOf(found, repository) : new PlanStore(newPlan(), repository);
    const sync: SyncEngine = new SyncEngine(store, () => synced(store, sync));
    const recent = new RecentList(recentPlace, store.tab, () => store.nameOfPlan());
    const leftOvers = new ClosedTabChanges(sync.plan, recent, found.kind === 'data' ? found.state.saves : {});
    coordinateTabs({ store, repository, sync, leftOvers });
    // If this device has lost its copy, the account's plan must not be replaced by an empty one. And if the browser was
    // killed right after somebody signed in, the sync meta may still be that of the previous person, whose plan must
    // not be used either.
    if (found.kind === 'empty' || isOfOther(found.state, sync.plan.planId)) sync.plan.abandon();

    store.keepRecent(recent);
    const taken = await leftOvers.takeIn();
    const isStored = found.kind === 'data' && sync.plan.replaced === 0;
    const settle = async () => {
      await (isStored ? store.persistNews() : store.persist());
      if (!store.hasUnsaved) await leftOvers.drop(taken);
    };
    return { kind: 'open', store, sync, settle };
  });
}

/** Whether a stored plan has another id than expected. Older builds store the id only separately. */
function isOfOther({ planId = readNewestSave()?.planId }: StoredState, known: string | undefined): boolean {
  return planId !== undefined && planId !== known;
}

/**
 * Creates the store for a plan that was loaded from the device. A plan that this build has saved needs no upgrade, but
 * it is still checked, because anything may have changed the stored data.
 */
function storeOf(
  { data, text, state, isForgettable }: Extract<LoadResult, { kind: 'data' }>,
  repository: PlanRepository,
): PlanStore {
  const isKnown = state.currentFor !== undefined && state.currentFor === buildConfig.builtAt;
  const isCurrent = isKnown && !mendPlan(data);
  // What was corrected here is not stored yet.
  const asStored = () => takePicture(isKnown ? (JSON.parse(text) as PlanDocument) : data);
  const picture = isCurrent ? pictureOfRead(data) : asStored();
  return new PlanStore(isCurrent ? data : upgradePlan(data), repository, {
    picture,
    mark: state.mark,
    isCurrent,
    upgradedBy: isKnown ? undefined : buildConfig.builtAt || undefined,
    isForgettable,
  });
}
