import { randomId } from '#plan/document/ids.ts';
import { schemaVersion } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import { areSound } from '#plan/intake/plan-fields.ts';
import { newSides, type PlanChanges, withChanges } from '#plan/sync/plan-changes.ts';
import { takeInChanges } from '#plan/sync/take-in-changes.ts';
import { NewerPlanError, upgradePlan } from '#plan/upgrade/upgrade.ts';
import { type NewestSave, newestSaveKey, readNewestSave } from '#store/newest-save.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type LoadResult, type PlanRepository, parseStoredPlan } from '#store/repository.ts';
import type { GoodSave } from '#store/saved-plan.ts';
import type { PlanMark, StoredState } from '#store/stored-plan.ts';
import type { NewStanding, PlanTabs } from './device-plan.ts';
import type { LeftOvers } from './left-overs.ts';
import { withLock, withLockSoon } from './named-locks.ts';
import type { SyncEngine } from './sync-engine.ts';
import { writeSharedJson } from './sync-meta.ts';

// Every tab holds the whole plan in memory. A save tells which stored plan it was made to; when another tab has saved
// since, what that one stored is taken in first, and what was done here comes on top of it.

const channelName = 'orvane.data.v1';

/** What tells one save from all others. */
const nameOfSave = (save: Pick<NewestSave, 'n' | 'mark'> | undefined): string | undefined =>
  save?.mark ?? save?.n.toString();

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

/** What a tab tells the others as it is closed. */
interface LeavingNews {
  t: 'left';
  from: string;
}

/** What a tab tells the others after a save. */
interface SaveNews {
  t: 'saved';
  planId?: string | undefined;
  /** The stored text that there was before, and the one that there is now. */
  base?: PlanMark | undefined;
  mark?: PlanMark | undefined;
  /** What came to it; none when it was too much to tell, or all of it is new. */
  changes?: PlanChanges | undefined;
  /** The last save of each tab whose own changes were taken in with it. */
  leftOvers?: Readonly<Record<string, number>> | undefined;
}

/** From so many changed records on, the others read the plan for themselves. */
const mostRecordsTold = 1_000;
/** So many saves a hidden tab remembers until it is looked at; after more it reads the plan. */
const mostNews = 500;

/** A tab that is closed may still save by itself what it has to. */
const leavingMs = 1_000;

/** What a tab shares with the others, and with what. */
interface SharedPlan {
  store: PlanStore;
  repository: PlanRepository;
  sync: SyncEngine;
  leftOvers: LeftOvers;
}

class Tabs implements PlanTabs {
  readonly #store: PlanStore;
  readonly #repository: PlanRepository;
  readonly #sync: SyncEngine;
  readonly #leftOvers: LeftOvers;
  readonly #channel = globalThis.BroadcastChannel && new BroadcastChannel(channelName);

  /** The name under which syncing saves for this tab. */
  readonly #syncing = randomId('sync');
  #puts = 0;

  /** The newest save that this tab has taken in, or tried to. */
  #tried: string | undefined;
  /** What was told and not taken in yet: a hidden tab waits until somebody looks at it. */
  #news: SaveNews[] = [];

  constructor({ store, repository, sync, leftOvers }: SharedPlan) {
    this.#store = store;
    this.#repository = repository;
    this.#sync = sync;
    this.#leftOvers = leftOvers;
    this.#tried = nameOfSave(readNewestSave());
  }

  connect(): void {
    const store = this.#store;
    const { plan } = this.#sync;
    plan.tabs = this;
    store.nameOfPlan = () => plan.planId;
    store.saveLock = whileNoTabSaves;
    store.beforeSave = () => {
      this.#sync.followTabs();
      this.#takeNews();
    };
    store.onMoved = (stored) => this.#takeStored(parseStoredPlan(stored));
    store.onSaved = (save) => this.#announce(save);
    store.catchUp = async (act) => {
      const work = async (save: () => Promise<boolean>) => {
        if (!act) return;
        act();
        if (Object.keys(store.unsavedChanges).length > 0) await save();
      };
      await this.hold(work).catch(() => {});
    };
    this.#channel?.addEventListener(
      'message',
      ({ data }: MessageEvent<SaveNews | LeavingNews | undefined>) => {
        if (data?.t === 'left') setTimeout(() => void this.#takeLeft(data.from).catch(() => {}), leavingMs);
        if (data?.t !== 'saved') return;
        this.#news = this.#news.length < mostNews ? [...this.#news, data] : [];
        this.#catchUpInSight();
      },
    );
    document.addEventListener('visibilitychange', () => this.#catchUpInSight());
    addEventListener('pagehide', () => this.#tell({ t: 'left', from: store.tab }));
  }

  #tell(news: SaveNews | LeavingNews): void {
    this.#channel?.postMessage(news);
  }

  /** Takes in what a closed tab has done and could not save. */
  #takeLeft(tab: string): Promise<void> {
    return this.hold(async (save) => {
      const taken = await this.#leftOvers.takeIn(tab);
      if (taken.length === 0) return;
      if (await save()) await this.#leftOvers.drop(taken);
    });
  }

  #catchUpInSight(): void {
    if (this.#store.isOutdated) return;
    const isDue = this.#news.length > 0 || !this.hasAll();
    if (isDue && document.visibilityState === 'visible') void this.#store.catchUp?.();
  }

  hold<Result>(work: (save: () => Promise<boolean>) => Promise<Result>): Promise<Result> {
    return whileNoTabSaves(async () => {
      this.#sync.followTabs();
      // What others have noted in the small storage may not have come here yet.
      const state = await this.stored().catch(() => undefined);
      const isBehind = () =>
        state?.planId === this.#sync.plan.planId && state?.mark !== this.#store.storedMark;
      this.#takeNews();
      if (isBehind() || !this.hasAll()) await this.#takeNewest();
      return work(() => this.#store.saveHeld());
    });
  }

  startOver(): void {
    this.#store.noteStored(this.#store.data, undefined);
  }

  hasAll(): boolean {
    const newest = readNewestSave();
    if (!newest || newest.planId !== this.#sync.plan.planId) return true;
    // A save that can't be read is not waited for.
    return [this.#store.storedMark, this.#tried].includes(nameOfSave(newest));
  }

  stored(): Promise<StoredState | undefined> {
    return this.#repository.state();
  }

  async put(plan: PlanDocument, standing: NewStanding): Promise<boolean> {
    const store = this.#store;
    const changes = store.changesTo(plan);
    const name = { tab: this.#syncing, number: ++this.#puts, planId: this.#sync.plan.planId };
    const save = {
      ...name,
      base: store.storedMark,
      changes,
      ...standing,
      needsText: standing.originText !== undefined,
    };
    const outcome = await this.#repository.save(save, () => JSON.stringify(plan));
    if (outcome.kind === 'moved') {
      this.#takeStored(parseStoredPlan(outcome));
      return false;
    }
    // The account was left meanwhile.
    if (save.planId !== this.#sync.plan.planId) return false;
    this.#takeIn(changes, outcome.mark);
    this.#announce({ ...save, mark: outcome.mark });
    return true;
  }

  #announce({ planId, base, mark, changes, leftOvers }: Omit<GoodSave, 'at'>): void {
    const { plan } = this.#sync;
    const n = (readNewestSave()?.n ?? 0) + 1;
    const newest = { n, at: new Date().toISOString(), tab: this.#store.tab, ...(mark && { mark }) };
    writeSharedJson(newestSaveKey, { ...newest, ...(planId && { planId }) } satisfies NewestSave);
    // The account was left while its plan was being saved. Whoever left it saves the new one next.
    if (planId !== plan.planId) return;
    this.#tried = nameOfSave(newest);
    plan.noteSaved();
    const isLong = changes && recordsIn(changes) > mostRecordsTold;
    const told = changes && !isLong ? newSides(changes) : undefined;
    this.#tell({ t: 'saved', planId, base, mark, changes: told, leftOvers });
  }

  /** Takes in what others have told, as far as it follows on what is known here. */
  #takeNews(): void {
    const news = this.#news;
    this.#news = [];
    for (const { planId, base, mark, changes, leftOvers } of news) {
      const follows = base !== undefined && base === this.#store.storedMark;
      if (!changes || !follows || planId !== this.#sync.plan.planId) continue;
      // Of what is odd, or of a newer build, the plan is read itself.
      const theirs = withChanges(this.#store.storedPlan, changes);
      if (theirs.version > schemaVersion || !areSound(changes, theirs)) continue;
      this.#store.noteTakenElsewhere(leftOvers?.[this.#store.tab]);
      this.#takeIn(changes, mark);
    }
  }

  /** Reads what another tab has saved. */
  async #takeNewest(): Promise<void> {
    const newest = readNewestSave();
    const found = await this.#repository.load();
    this.#tried = nameOfSave(newest);
    if (found.kind !== 'data' || found.state.planId !== this.#sync.plan.planId) return;
    if (found.state.mark !== this.#store.storedMark) this.#takeStored(found);
  }

  #takeStored(found: LoadResult): void {
    if (found.kind !== 'data') throw new Error('what another tab saved can’t be read');
    const theirs = this.#upgraded(found.data);
    this.#store.noteTakenElsewhere(found.state.saves[this.#store.tab]);
    this.#takeIn(this.#store.changesTo(theirs), found.state.mark);
    this.#leftOvers.noteAllTaken(found.state.saves);
  }

  /** What another tab has saved, as this build knows it. Where a newer one runs there, this tab gives way. */
  #upgraded(plan: PlanDocument): PlanDocument {
    try {
      return upgradePlan(plan);
    } catch (error) {
      if (error instanceof NewerPlanError) this.#store.giveWay();
      throw error;
    }
  }

  /** Takes in what others did to the stored plan; what was done here since comes on top of it. */
  #takeIn(changes: PlanChanges, mark: PlanMark | undefined): void {
    const store = this.#store;
    const theirs = withChanges(store.storedPlan, changes);
    // They may have found written down what was done here, and have it in theirs.
    const mine = store.unseenChanges;
    const hasNews = Object.keys(mine).length > 0;
    const both = hasNews ? takeInChanges(theirs, mine) : theirs;
    // Only now: the next save takes the place of what this tab is said to know.
    store.noteStored(theirs, mark);
    if (mark) this.#leftOvers.noteTaken(mark);
    if (hasNews) {
      logEvent('sync_merged', { with: 'tab' });
      const merged = upgradePlan(both);
      // With edits of this tab in it, it counts as one.
      if (store.hasUnsaved) store.takeOver(merged, true);
      else this.#sync.plan.takeOver(merged, true);
    } else {
      this.#sync.plan.takeOver(theirs, false);
      store.markSaved();
    }
  }
}

function recordsIn(changes: PlanChanges): number {
  const counts = Object.values(changes).map((change) =>
    change.kind === 'records' ? change.records.length : 1,
  );
  return counts.reduce((sum, count) => sum + count, 0);
}

/**
 * Lets the tabs of this browser share one plan: installs itself in the store and in the engine. To be called once,
 * while the plan that was loaded into the store is still the saved one.
 */
export function coordinateTabs(shared: SharedPlan): void {
  new Tabs(shared).connect();
}
