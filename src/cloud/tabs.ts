import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredJson } from '#foundation/device-storage.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { lastMoment } from '#plan/document/stamps.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import { mergeDocuments } from '#plan/sync/merge-documents.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { LoadResult, PlanRepository, SaveName } from '#store/repository.ts';
import type { PlanTabs } from './device-plan.ts';
import { withLock } from './named-locks.ts';
import type { SyncEngine } from './sync-engine.ts';
import { writeSharedJson } from './sync-meta.ts';

// Every tab holds the plan in memory and saves it whole. So before a tab saves or syncs it takes in what another has
// saved since: as it is when there is nothing unsaved here, merged with it otherwise.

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

/** Runs work while no other tab saves the plan. */
export function whileNoTabSaves<Result>(work: () => Promise<Result>): Promise<Result> {
  return withLock('orvane.save', work);
}

/** A repository that remembers the text it last saved: what has changed since is told by it. */
export class SharedRepository implements PlanRepository {
  readonly #place: PlanRepository;
  savedText: string | undefined;
  /** Gives the name that this tab's plan has on the device. */
  nameOfPlan = (): string | undefined => undefined;
  /** The name of the plan that was last saved: another may have taken its place while it was written. */
  savedName: string | undefined;

  constructor(place: PlanRepository) {
    this.#place = place;
  }

  load(): Promise<LoadResult> {
    return this.#place.load();
  }

  async save(plan: PlanDocument, text: string = JSON.stringify(plan), save?: SaveName): Promise<void> {
    const name = this.nameOfPlan();
    await this.#place.save(plan, text, save);
    this.#noteSaved(name, text);
  }

  saveSync(
    plan: PlanDocument,
    text: string = JSON.stringify(plan),
    save?: SaveName,
  ): Promise<void> | undefined {
    const written = this.#place.saveSync(plan, text, save);
    this.#noteSaved(this.nameOfPlan(), text);
    return written;
  }

  #noteSaved(name: string | undefined, text: string): void {
    this.savedName = name;
    if (name === this.nameOfPlan()) this.savedText = text;
  }

  clear(): Promise<void> {
    return this.#place.clear();
  }

  quarantine(raw: string | undefined): Promise<void> {
    return this.#place.quarantine(raw);
  }
}

class Tabs implements PlanTabs {
  readonly #store: PlanStore;
  readonly #repository: SharedRepository;
  readonly #sync: SyncEngine;
  readonly #render: () => void;
  readonly #id = Math.random().toString(36).slice(2);
  readonly #channel = globalThis.BroadcastChannel && new BroadcastChannel(channelName);

  /** The newest save that this tab has in it. */
  #seen: number;
  /** The newest save that it has tried to take in. */
  #tried = 0;
  /** When the plan here was last the saved one. */
  #agreedAt = lastMoment();

  constructor(store: PlanStore, repository: SharedRepository, sync: SyncEngine, render: () => void) {
    this.#store = store;
    this.#repository = repository;
    this.#sync = sync;
    this.#render = render;
    this.#seen = readTabGeneration()?.n ?? 0;
    this.#tried = this.#seen;
  }

  connect(): void {
    const { plan } = this.#sync;
    plan.tabs = this;
    this.#repository.nameOfPlan = () => plan.planId;
    const generation = readTabGeneration();
    if (generation && generation.planId !== plan.planId) plan.abandon();
    this.#store.saveLock = whileNoTabSaves;
    this.#store.beforeSave = async () => void (await this.#takeOtherSave());
    this.#store.onSaved = (_, at) => this.#announce(at);
    let queue = Promise.resolve();
    this.#channel?.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
      const { t, from } = Object(data) as { t?: unknown; from?: unknown };
      if (t === 'saved' && from !== this.#id)
        queue = queue.then(() => this.hold(async () => {})).catch(() => {});
    });
  }

  hold<Result>(work: (save: () => Promise<void>) => Promise<Result>): Promise<Result> {
    return whileNoTabSaves(async () => {
      if (await this.#takeOtherSave().catch(() => false)) this.#render();
      return work(() => this.#save());
    });
  }

  startOver(): void {
    this.#agreedAt = lastMoment();
    this.#repository.savedText = JSON.stringify(this.#store.data);
  }

  hasAll(): boolean {
    // A save that can't be read is not waited for.
    const generation = readTabGeneration();
    return generation?.n === this.#tried || generation?.planId !== this.#sync.plan.planId;
  }

  /** Saves at once, for whoever holds the plan already. */
  async #save(): Promise<void> {
    const { revision } = this.#store;
    const at = new Date().toISOString();
    try {
      await this.#repository.save(this.#store.data);
    } catch {
      // The store tries again in a moment, and tells the person when that fails too.
      return;
    }
    if (this.#store.revision === revision) this.#store.markSaved();
    this.#announce(at);
  }

  #announce(at: IsoTime): void {
    const { plan } = this.#sync;
    const { savedName: planId } = this.#repository;
    const n = (readTabGeneration()?.n ?? 0) + 1;
    const generation = { n, at: new Date().toISOString(), tab: this.#id };
    writeTabGeneration({ ...generation, ...(planId && { planId }) });
    // The account was left while its plan was being saved. Whoever left it saves the new one next.
    if (planId !== plan.planId) return;
    this.#seen = n;
    this.#tried = n;
    this.#agreedAt = lastMoment(at);
    plan.noteSaved();
    this.#channel?.postMessage({ t: 'saved', from: this.#id });
  }

  /** Takes in what another tab has saved; false when there was nothing. */
  async #takeOtherSave(): Promise<boolean> {
    this.#sync.followTabs();
    const generation = readTabGeneration();
    const { plan } = this.#sync;
    if (!generation || generation.n === this.#seen || generation.planId !== plan.planId) return false;
    try {
      return await this.#take(generation);
    } finally {
      this.#tried = generation.n;
    }
  }

  async #take(generation: SaveGeneration): Promise<boolean> {
    const store = this.#store;
    const found = await this.#repository.load();
    if (found.kind !== 'data' || generation.planId !== this.#sync.plan.planId) return false;
    const theirs = upgradePlan(found.data);
    const text = JSON.stringify(theirs);
    store.noteStored(theirs);
    if (store.hasUnsaved) {
      const mine = store.data;
      const base = this.#repository.savedText;
      const merged = base
        ? mergeFromBase(JSON.parse(base), mine, theirs)
        : mergeDocuments(mine, theirs, this.#agreedAt);
      logEvent('sync_merged', { with: 'tab' });
      this.#sync.adoptFromTab(upgradePlan(merged), true);
    } else {
      this.#sync.adoptFromTab(theirs, false);
      store.markSaved();
      this.#agreedAt = lastMoment();
    }
    this.#seen = generation.n;
    this.#repository.savedText = text;
    return true;
  }
}

/**
 * Lets the tabs of this browser share one plan: installs itself in the store and in the engine. To be called once,
 * while the plan that was loaded into the store is still the saved one.
 */
export function coordinateTabs(
  store: PlanStore,
  repository: SharedRepository,
  sync: SyncEngine,
  render: () => void,
): void {
  new Tabs(store, repository, sync, render).connect();
}
