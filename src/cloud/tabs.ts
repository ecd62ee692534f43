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
import type { ClosedTabChanges } from './closed-tab-changes.ts';
import type { NewStanding, PlanTabs } from './device-plan.ts';
import { withLock, withLockSoon } from './named-locks.ts';
import type { SyncEngine } from './sync-engine.ts';
import { writeSharedJson } from './sync-meta.ts';

// Every tab has the whole plan in memory. A save says which stored version it is based on. If another tab has saved
// since, its changes are taken in first, and the changes of this tab are applied on top.

const channelName = 'orvane.data.v1';

/** Identifies a save. */
const nameOfSave = (save: Pick<NewestSave, 'n' | 'mark'> | undefined): string | undefined =>
  save?.mark ?? save?.n.toString();

const saveLock = 'orvane.save';
const patienceMs = 8_000;

/** Runs work while no other tab can save the plan. */
function whileNoTabSaves<Result>(work: () => Promise<Result>): Promise<Result> {
  return withLock(saveLock, work);
}

/** Opens a plan while no other tab can save it. If another tab hangs while saving, this doesn't wait for ever. */
export function openBetweenSaves<Result>(open: () => Promise<Result>): Promise<Result> {
  return withLockSoon(saveLock, patienceMs, open);
}

/** The message that a tab sends when it is closed. */
interface LeavingNews {
  t: 'left';
  from: string;
}

/** The message that a tab sends after a save. */
interface SaveNews {
  t: 'saved';
  planId?: string | undefined;
  /** The stored versions before and after the save. */
  base?: PlanMark | undefined;
  mark?: PlanMark | undefined;
  /** The saved changes. Undefined if there were too many, or if the whole plan is new. */
  changes?: PlanChanges | undefined;
  /** The last save of each closed tab whose leftover changes were included. */
  leftOvers?: Readonly<Record<string, number>> | undefined;
}

/** If more records than this have changed, other tabs load the plan instead of getting the changes in the message. */
const mostRecordsTold = 1_000;
/** How many messages a hidden tab keeps until it becomes visible. If there are more, it loads the plan. */
const mostNews = 500;

/**
 * How long to wait after a tab was closed before taking over its leftover changes, in milliseconds, because it may
 * still save them itself.
 */
const leavingMs = 1_000;

/** The parts of this tab that are involved in sharing the plan. */
interface SharedPlan {
  store: PlanStore;
  repository: PlanRepository;
  sync: SyncEngine;
  leftOvers: ClosedTabChanges;
}

class Tabs implements PlanTabs {
  readonly #store: PlanStore;
  readonly #repository: PlanRepository;
  readonly #sync: SyncEngine;
  readonly #leftOvers: ClosedTabChanges;
  readonly #channel = globalThis.BroadcastChannel && new BroadcastChannel(channelName);

  /** The name under which syncing saves for this tab. */
  readonly #syncing = randomId('sync');
  #puts = 0;

  /** The latest save that this tab has taken in, or tried to. */
  #tried: string | undefined;
  /** Messages about changes that haven't been taken in yet. A hidden tab waits until it becomes visible. */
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
    addEventListener('pagehide', () => {
      // If somebody has just signed out in another tab, this one must not keep their changes for the next visit.
      this.#sync.followTabs();
      this.#tell({ t: 'left', from: store.tab });
    });
  }

  #tell(news: SaveNews | LeavingNews): void {
    this.#channel?.postMessage(news);
  }

  /** Takes in the changes that a closed tab couldn't save. */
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
      // The latest change of the `localStorage` from another tab may not have arrived here yet, so the database is
      // checked as well.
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
    // If loading a save has failed, it isn't tried again.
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
    // The account has changed in the meantime.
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
    // The account has changed while its plan was being saved. The tab that changed it saves the new plan next.
    if (planId !== plan.planId) return;
    this.#tried = nameOfSave(newest);
    plan.noteSaved();
    const isLong = changes && recordsIn(changes) > mostRecordsTold;
    const told = changes && !isLong ? newSides(changes) : undefined;
    this.#tell({ t: 'saved', planId, base, mark, changes: told, leftOvers });
  }

  /** Takes in the changes from messages, as long as each is based on the version that is known here. */
  #takeNews(): void {
    const news = this.#news;
    this.#news = [];
    for (const { planId, base, mark, changes, leftOvers } of news) {
      const follows = base !== undefined && base === this.#store.storedMark;
      if (!changes || !follows || planId !== this.#sync.plan.planId) continue;
      // If the changes are invalid or come from a newer build, the plan itself is loaded instead.
      const theirs = withChanges(this.#store.storedPlan, changes);
      if (theirs.version > schemaVersion || !areSound(changes, theirs)) continue;
      this.#store.noteTakenElsewhere(leftOvers?.[this.#store.tab]);
      this.#takeIn(changes, mark);
    }
  }

  /** Loads what another tab has saved. */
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

  /**
   * Converts a plan that another tab has saved to this build's version. If the other tab has a newer build, this tab
   * stops saving.
   */
  #upgraded(plan: PlanDocument): PlanDocument {
    try {
      return upgradePlan(plan);
    } catch (error) {
      if (error instanceof NewerPlanError) this.#store.giveWay();
      throw error;
    }
  }

  /** Takes in the changes of others to the stored plan, and applies the unsaved changes of this tab on top. */
  #takeIn(changes: PlanChanges, mark: PlanMark | undefined): void {
    const store = this.#store;
    const theirs = withChanges(store.storedPlan, changes);
    // Changes of this tab that others have already taken in aren't included.
    const mine = store.unseenChanges;
    const hasNews = Object.keys(mine).length > 0;
    const both = hasNews ? takeInChanges(theirs, mine) : theirs;
    // This must come after `unseenChanges` was read, because the next save is based on what is set here.
    store.noteStored(theirs, mark);
    if (mark) this.#leftOvers.noteTaken(mark);
    if (hasNews) {
      logEvent('sync_merged', { with: 'tab' });
      const merged = upgradePlan(both);
      // If it contains edits of this tab, the merged plan counts as an edit.
      if (store.hasUnsaved) store.takeOver(merged);
      else this.#sync.plan.takeOver(merged);
    } else {
      this.#sync.plan.takeOver(theirs);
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
 * Lets the tabs of this browser share a plan, by registering with the store and the sync engine. To be called once,
 * while the loaded plan is still the stored one.
 */
export function coordinateTabs(shared: SharedPlan): void {
  new Tabs(shared).connect();
}
