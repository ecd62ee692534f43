import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson } from '#foundation/device-storage.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import { takeInChanges } from '#plan/sync/take-in-changes.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type LoadResult, type PlanRepository, parseStoredPlan } from '#store/repository.ts';
import type { GoodSave } from '#store/saved-plan.ts';
import type { PlanTabs } from './device-plan.ts';
import { withLock, withLockSoon } from './named-locks.ts';
import type { SyncEngine } from './sync-engine.ts';
import { writeSharedJson } from './sync-meta.ts';

// Every tab holds the whole plan in memory. A save tells which stored plan it was made to; when another tab has saved
// since, what that one stored is taken in first, and what was done here comes on top of it.

const generationKey = 'orvane.data.gen.v1';
const channelName = 'orvane.data.v1';

/** Which save on this device is the newest. */
export interface SaveGeneration {
  /** One more with every save of any tab. */
  n: number;
  at: IsoTime;
  tab: string;
  /** The plan that was saved, by the name it has on this device. */
  planId?: string;
}

export const readTabGeneration = (): SaveGeneration | undefined => readStoredJson(generationKey);
export const writeTabGeneration = (generation: SaveGeneration): void =>
  writeSharedJson(generationKey, generation);

const saveLock = 'orvane.save';
const patienceMs = 8_000;

/** Runs work while no other tab saves the plan. */
export function whileNoTabSaves<Result>(work: () => Promise<Result>): Promise<Result> {
  return withLock(saveLock, work);
}

/** Opens a plan while no other tab saves it. One that hangs in a save keeps nobody out. */
export function openBetweenSaves<Result>(open: () => Promise<Result>): Promise<Result> {
  return withLockSoon(saveLock, patienceMs, open);
}

class Tabs implements PlanTabs {
  readonly #store: PlanStore;
  readonly #repository: PlanRepository;
  readonly #sync: SyncEngine;
  readonly #render: () => void;
  readonly #channel = globalThis.BroadcastChannel && new BroadcastChannel(channelName);

  /** The newest save that this tab has in it, or has tried to take in. */
  #seen: number;

  constructor(store: PlanStore, repository: PlanRepository, sync: SyncEngine, render: () => void) {
    this.#store = store;
    this.#repository = repository;
    this.#sync = sync;
    this.#render = render;
    this.#seen = readTabGeneration()?.n ?? 0;
  }

  connect(): void {
    const store = this.#store;
    const { plan } = this.#sync;
    plan.tabs = this;
    store.nameOfPlan = () => plan.planId;
    const generation = readTabGeneration();
    if (generation && generation.planId !== plan.planId) plan.abandon();
    store.saveLock = whileNoTabSaves;
    store.beforeSave = () => this.#sync.followTabs();
    store.onMoved = (stored) => this.#takeStored(parseStoredPlan(stored));
    store.onSaved = (save) => this.#announce(save);
    let queue = Promise.resolve();
    this.#channel?.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
      const { t, from } = Object(data) as { t?: unknown; from?: unknown };
      if (t === 'saved' && from !== store.tab)
        queue = queue.then(() => this.hold(async () => {})).catch(() => {});
    });
  }

  hold<Result>(work: (save: () => Promise<boolean>) => Promise<Result>): Promise<Result> {
    return whileNoTabSaves(async () => {
      if (await this.#takeNewest()) this.#render();
      return work(() => this.#store.saveHeld());
    });
  }

  startOver(): void {
    this.#store.noteStored(this.#store.data, undefined);
  }

  hasAll(): boolean {
    // A save that can't be read is not waited for.
    const generation = readTabGeneration();
    return generation?.n === this.#seen || generation?.planId !== this.#sync.plan.planId;
  }

  #announce({ planId }: GoodSave): void {
    const { plan } = this.#sync;
    const n = (readTabGeneration()?.n ?? 0) + 1;
    const generation = { n, at: new Date().toISOString(), tab: this.#store.tab };
    writeTabGeneration({ ...generation, ...(planId && { planId }) });
    // The account was left while its plan was being saved. Whoever left it saves the new one next.
    if (planId !== plan.planId) return;
    this.#seen = n;
    plan.noteSaved();
    this.#channel?.postMessage({ t: 'saved', from: this.#store.tab });
  }

  /** Takes in what another tab has saved; false when there was nothing. */
  async #takeNewest(): Promise<boolean> {
    this.#sync.followTabs();
    const generation = readTabGeneration();
    const { plan } = this.#sync;
    if (!generation || generation.n === this.#seen || generation.planId !== plan.planId) return false;
    const found = await this.#repository.load();
    this.#seen = generation.n;
    if (found.kind !== 'data' || generation.planId !== plan.planId) return false;
    if (found.state.mark === this.#store.storedMark) return false;
    this.#takeStored(found);
    return true;
  }

  /** Takes in what is stored, and what was done here since comes on top of it. */
  #takeStored(found: LoadResult): void {
    if (found.kind !== 'data') throw new Error('what another tab saved can’t be read');
    const store = this.#store;
    const mine = store.unsavedChanges;
    const theirs = upgradePlan(found.data);
    store.noteStored(theirs, found.state.mark);
    if (Object.keys(mine).length > 0) {
      logEvent('sync_merged', { with: 'tab' });
      this.#sync.adoptFromTab(upgradePlan(takeInChanges(theirs, mine)), store.hasUnsaved);
    } else {
      this.#sync.adoptFromTab(theirs, false);
      store.markSaved();
    }
  }
}

/**
 * Lets the tabs of this browser share one plan: installs itself in the store and in the engine. To be called once,
 * while the plan that was loaded into the store is still the saved one.
 */
export function coordinateTabs(
  store: PlanStore,
  repository: PlanRepository,
  sync: SyncEngine,
  render: () => void,
): void {
  new Tabs(store, repository, sync, render).connect();
}
