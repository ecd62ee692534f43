import { buildConfig } from '#foundation/build-settings.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { mendPlan } from '#plan/intake/plan-fields.ts';
import { newPlan, upgradePlan } from '#plan/upgrade/upgrade.ts';
import { readNewestSave } from '#store/newest-save.ts';
import { takePicture } from '#store/plan-picture.ts';
import { PlanStore } from '#store/plan-store.ts';
import { RecentList, type RecentPlace } from '#store/recent-list.ts';
import type { LoadResult, PlanRepository } from '#store/repository.ts';
import { pictureOfStored } from '#store/stored-picture.ts';
import type { StoredState } from '#store/stored-plan.ts';
import { LeftOvers } from './left-overs.ts';
import { SyncEngine } from './sync-engine.ts';
import { recallPlan } from './sync-meta.ts';
import { coordinateTabs, openBetweenSaves } from './tabs.ts';

/** The plan with what keeps it: on the device, between tabs and in the account. */
export interface OpenPlan {
  kind: 'open';
  store: PlanStore;
  sync: SyncEngine;
  /** Saves what is new about the plan since the device last had it: what was taken in, and what the upgrade did. */
  settle(): Promise<void>;
}

/** What follows the account beyond what is drawn from the plan. */
export interface PlanScreen {
  /** Syncing has come to a stand, and with it perhaps the plan of somebody else. */
  synced(store: PlanStore, sync: SyncEngine): void;
}

/** Opens the plan of this device, with everything that was typed in tabs which ended before they could save it. */
export function openPlan(
  repository: PlanRepository,
  recentPlace: RecentPlace,
  { synced }: PlanScreen,
): Promise<OpenPlan | Extract<LoadResult, { kind: 'unreadable' }>> {
  // Nothing is saved by another tab between the reading of the plan and the watch over what others save.
  return openBetweenSaves(async () => {
    const found = await repository.load();
    if (found.kind === 'unreadable') return found;
    if (found.kind === 'data') recallPlan(found.state.planId);
    const store = found.kind === 'data' ? storeOf(found, repository) : new PlanStore(newPlan(), repository);
    const sync: SyncEngine = new SyncEngine(store, () => synced(store, sync));
    const recent = new RecentList(recentPlace, store.tab, () => store.nameOfPlan());
    const leftOvers = new LeftOvers(sync.plan, recent, found.kind === 'data' ? found.state.saves : {});
    coordinateTabs({ store, repository, sync, leftOvers });
    // The account's plan is not replaced by an empty one because this device has lost its copy, nor by that of somebody
    // who signed in just before the browser was killed, which then knows only of the one before.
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

/** Whether a stored plan has another name than the one that is known here. Older builds name it only beside it. */
function isOfOther({ planId = readNewestSave()?.planId }: StoredState, known: string | undefined): boolean {
  return planId !== undefined && planId !== known;
}

/**
 * The store of a plan that was found on the device. What this build has saved itself needs no upgrade; it is still looked
 * at, since anything may have been at it.
 */
function storeOf(
  { data, text, state, isForgettable }: Extract<LoadResult, { kind: 'data' }>,
  repository: PlanRepository,
): PlanStore {
  const isKnown = state.currentFor !== undefined && state.currentFor === buildConfig.builtAt;
  const isCurrent = isKnown && !mendPlan(data);
  const asStored = () => takePicture(isKnown ? (JSON.parse(text) as PlanDocument) : data);
  const picture = isCurrent ? pictureOfStored(data, text) : asStored();
  return new PlanStore(isCurrent ? data : upgradePlan(data), repository, {
    picture,
    mark: state.mark,
    isCurrent,
    isForgettable,
  });
}
