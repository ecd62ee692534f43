import { emptyPlan } from '#plan/document/empty-plan.ts';
import { takeInChanges } from '#plan/sync/take-in-changes.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { takePicture } from '#store/plan-picture.ts';
import { PlanStore } from '#store/plan-store.ts';
import { type LeftOver, RecentList, type RecentPlace } from '#store/recent-list.ts';
import type { LoadResult, PlanRepository } from '#store/repository.ts';
import { SyncEngine } from './sync-engine.ts';
import { coordinateTabs, openBetweenSaves } from './tabs.ts';

/** The plan with what keeps it: on the device, between tabs and in the account. */
export interface OpenPlan {
  kind: 'open';
  store: PlanStore;
  sync: SyncEngine;
  /** Saves what is new about the plan since the device last had it: what was taken in, and what the upgrade did. */
  settle(): Promise<void>;
}

/** What is drawn when the plan changes by itself. */
export interface PlanScreen {
  /** Another tab has changed it. */
  render(): void;
  /** The account has, or syncing stands otherwise than before. */
  synced(store: PlanStore, sync: SyncEngine): void;
}

/** Opens the plan of this device, with everything that was typed in tabs which ended before they could save it. */
export function openPlan(
  repository: PlanRepository,
  recentPlace: RecentPlace,
  { render, synced }: PlanScreen,
): Promise<OpenPlan | Extract<LoadResult, { kind: 'unreadable' }>> {
  // Nothing is saved by another tab between the reading of the plan and the watch over what others save.
  return openBetweenSaves(async () => {
    const found = await repository.load();
    if (found.kind === 'unreadable') return found;
    const stored =
      found.kind === 'data' ? { picture: takePicture(found.data), mark: found.state.mark } : undefined;
    const plan = upgradePlan(found.kind === 'data' ? found.data : emptyPlan());
    const store = new PlanStore(plan, repository, stored);
    const sync: SyncEngine = new SyncEngine(store, () => synced(store, sync));
    coordinateTabs(store, repository, sync, render);
    // The account's plan is not replaced by an empty one because this device has lost its copy.
    if (found.kind === 'empty') sync.plan.abandon();

    const recent = new RecentList(recentPlace, store.tab, store.nameOfPlan);
    store.keepRecent(recent);
    const saves = found.kind === 'data' ? found.state.saves : undefined;
    const taken = takeInLeftOvers(store, sync, await recent.leftOvers(), saves);
    const isStored = found.kind === 'data' && sync.plan.replaced === 0;
    const settle = async () => {
      await (isStored ? store.persistNews() : store.persist());
      if (!store.hasUnsaved) await recent.drop(taken);
    };
    return { kind: 'open', store, sync, settle };
  });
}

/**
 * Does to the plan what other tabs did and could not save, and gives what can go from the device once that is saved.
 * `saves` tells what went into the plan already.
 */
function takeInLeftOvers(
  store: PlanStore,
  sync: SyncEngine,
  leftOvers: readonly LeftOver[],
  saves: Readonly<Record<string, number>> = {},
): LeftOver[] {
  let plan = store.data;
  const taken = leftOvers.filter(({ tab, recent }) => {
    const due = recent.parts.filter(({ save }) => save > (saves[tab] ?? 0));
    try {
      if (due.length > 0)
        plan = upgradePlan(due.reduce((old, { changes }) => takeInChanges(old, changes), plan));
      return true;
    } catch (error) {
      // The plan is worth more than its last change, which stays for a build that can read it.
      console.error(error);
      return false;
    }
  });
  if (plan === store.data) return taken;
  store.replaceAll(plan);
  // The account lacks it as well.
  sync.plan.noteEdit();
  return taken;
}
