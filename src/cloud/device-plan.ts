import type { IsoTime } from '#foundation/basic-types.ts';
import { isOutOfRoom } from '#foundation/device-storage.ts';
import { randomId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { newPlan } from '#plan/upgrade/upgrade.ts';
import { forgetSetAside, noteAccepted } from '#store/plan-origin.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  type PlanMark,
  type PlanOrigin,
  type PlanSave,
  type StoredState,
  saveOf,
} from '#store/stored-plan.ts';
import { storedSession } from './account/session.ts';
import { freshSyncMeta, nextPlanId, readSyncMeta, type SyncMeta, writeSyncMeta } from './sync-meta.ts';

/** What syncing needs from the code that coordinates the tabs. */
export interface PlanTabs {
  /**
   * Runs work while no other tab can save. First, the tab takes in what others have saved. `save` stores new changes of
   * this tab, and returns whether that worked.
   */
  hold<Result>(work: (save: () => Promise<boolean>) => Promise<Result>): Promise<Result>;
  /** Whether this tab has taken in everything that was saved. */
  hasAll(): boolean;
  /** The information that is stored together with the plan. */
  stored(): Promise<StoredState | undefined>;
  /**
   * Stores a plan that syncing has merged, and takes it in as if another tab had saved it. Returns false if the stored
   * plan has changed in the meantime.
   */
  put(plan: PlanDocument, standing: NewStanding): Promise<boolean>;
  /** Called when an empty plan has replaced one that is no longer needed. */
  startOver(): void;
}

/** The sync state of a plan that comes from the account. */
export type NewStanding = Required<Pick<PlanSave, 'isAhead' | 'origin'>> & Pick<PlanSave, 'originText'>;

/** Which version of the account's plan the plan is based on, and whether it has changes that the account lacks. */
export type Standing = Pick<StoredState, 'origin' | 'sent' | 'isAhead'>;

/** The plan in the form in which it is sent to the account. */
export interface PreparedPlan {
  /** The value of `DevicePlan.changes` at that time. */
  changes: number;
  standing: Standing;
  /** Identifies the text that is stored on the device. Undefined if it couldn't be saved. */
  mark: PlanMark | undefined;
  /** Creates the JSON text of the plan, which is expensive. */
  text(): string;
}

/** After so many failures it is assumed that the device has no room for storing the account's version of the plan. */
const patience = 3;

/**
 * The plan in this tab, and its state in relation to the account.
 *
 * The account's version that it is based on is stored together with the plan. Everything else that tabs share is in the
 * sync meta: this is available to other tabs immediately, but if the browser is killed, the last seconds of it are
 * lost.
 */
export class DevicePlan {
  readonly store: PlanStore;
  tabs: PlanTabs = {
    hold: (work) => work(async () => false),
    hasAll: () => true,
    stored: async () => undefined,
    put: async () => false,
    startOver: () => {},
  };

  /** The id of the plan in the store. A plan gets it when its account comes to this device. */
  planId: string | undefined;
  /** Counts the changes of the plan, to find out whether there were any during a request. */
  changes = 0;
  /** Counts how often the plan was replaced. */
  replaced = 0;
  /** When the first edit was made that other tabs can't know yet, because it hasn't been saved. */
  #editedSince: IsoTime | undefined;
  /** True while the plan is being replaced, which doesn't count as an edit. */
  #replacing = false;
  /**
   * The last revision of the store that was handled. The store also notifies its listeners when saving fails or works
   * again.
   */
  #heardOf: number;
  /** The sync state of the plan while the device can't store it. */
  #unstored: NewStanding | undefined;
  #failures = 0;

  constructor(store: PlanStore) {
    this.store = store;
    const meta = readSyncMeta();
    // Written at once, because a new device gets its id here.
    writeSyncMeta(meta);
    this.planId = meta.planId;
    this.#heardOf = store.revision;
    store.standing = () => this.#unstored ?? { isAhead: this.meta.dirty };
  }

  /** The shared sync meta, combined with unsaved edits of this tab. */
  get meta(): SyncMeta {
    const meta = readSyncMeta();
    const since = this.#editedSince;
    if (!since) return meta;
    const dirtySince = meta.dirtySince && meta.dirtySince < since ? meta.dirtySince : since;
    return { ...meta, dirty: true, dirtySince };
  }

  /** The plan as the device has it, or as it is open here if the device has no room for the latest changes. */
  get kept(): PlanDocument {
    const { store } = this;
    return store.saveError === undefined ? store.storedPlan : { ...store.data };
  }

  /** Stores changes of the sync meta, unless another account's plan has come to this device. */
  note(changes: Partial<SyncMeta>): void {
    const meta = readSyncMeta();
    if (meta.planId === this.planId) writeSyncMeta({ ...meta, ...changes });
  }

  /** Handles a change of the store. Returns false if it wasn't an edit. */
  noteEdit(): boolean {
    if (this.#replacing || this.#heardOf === this.store.revision) return false;
    this.#heardOf = this.store.revision;
    this.changes++;
    this.#editedSince ??= new Date().toISOString();
    if (this.#unstored) this.#unstored.isAhead = true;
    const known = readSyncMeta();
    if (!known.dirty || known.dirtySince !== this.meta.dirtySince) this.#shareEdits();
    return true;
  }

  /**
   * To be called after saving. Shares the edits with other tabs again, because one of them may have synced since
   * without knowing about them.
   */
  noteSaved(): void {
    this.#unstored = undefined;
    // Also if the sync meta already seems to contain them, because the latest version from another tab may not have
    // arrived here yet.
    if (this.#editedSince) this.#shareEdits();
    if (!this.store.hasUnsaved) this.#editedSince = undefined;
  }

  #shareEdits(): void {
    const { dirty, dirtySince } = this.meta;
    this.note({ dirty, dirtySince });
  }

  /** The sync state of the stored plan. */
  async standing(): Promise<Standing> {
    if (this.#unstored) return this.#unstored;
    const state = await this.tabs.stored().catch(async (error) => {
      await this.withRoom(() => Promise.reject(error));
      return undefined;
    });
    const { storedMark } = this.store;
    const isKnown = state?.mark === storedMark && state?.planId === this.planId;
    // The device may have no room for the latest changes.
    const isAhead = state?.isAhead || this.store.saveError !== undefined;
    if (state?.origin && isKnown) return { ...state, isAhead };
    if (state && !isKnown && storedMark !== undefined && saveOf(storedMark)) {
      throw new Error('another tab is saving');
    }
    // Older builds only store the sync meta, and a new plan isn't stored yet.
    return { isAhead: this.meta.dirty };
  }

  /** Saves the plan on the device, and prepares it for sending to the account. */
  prepare(): Promise<PreparedPlan> {
    return this.tabs.hold(async (save) => {
      const { changes, store } = this;
      const isSaved = !store.hasUnsaved || (await save());
      const mark = isSaved ? store.storedMark : undefined;
      const text = isSaved ? store.textStored() : store.textNow();
      const standing = await this.standing();
      // The sync meta can lack the edits after the browser was killed.
      if (standing.isAhead && !this.meta.dirty)
        this.note({ dirty: true, dirtySince: new Date().toISOString() });
      return { text, changes, mark, standing };
    });
  }

  /**
   * Runs work that stores the account's version of the plan on the device. If it fails, the error is passed on, and
   * syncing waits. But after several failures, or if the disk is full, it returns false and syncing continues without:
   * edits that the device can't keep are safer in the account.
   */
  async withRoom(work: () => Promise<void>): Promise<boolean> {
    try {
      await work();
      this.#failures = 0;
      return true;
    } catch (error) {
      if (!isOutOfRoom(error) && ++this.#failures < patience) throw error;
      return false;
    }
  }

  /**
   * Replaces the stored plan by one that was merged with the account's. Returns false if another tab has changed it
   * first.
   */
  async takeIn(plan: PlanDocument, standing: NewStanding): Promise<boolean> {
    let isTaken = true;
    const { changes } = this;
    const put = async (given: NewStanding) => {
      isTaken = await this.tabs.put(plan, given);
    };
    if (await this.withRoom(() => put(standing))) return isTaken;
    const { originText: _, ...bare } = standing;
    await put(bare).catch(() => {
      // What was edited since is not in the given plan.
      isTaken = this.changes === changes;
      if (!isTaken) return;
      this.#unstored = standing;
      this.takeOver(plan);
    });
    return isTaken;
  }

  /**
   * To be called after the account has accepted the plan. Returns false if the plan has changed since it was prepared.
   */
  async noteSent({ changes, mark, text }: PreparedPlan, origin: PlanOrigin): Promise<boolean> {
    // The plan isn't stored, so its sync state has to be kept in memory.
    if (mark === undefined)
      this.#unstored = { origin, originText: text(), isAhead: this.changes !== changes };
    // If this fails, the next cycle recognises the write in the account.
    else await noteAccepted(this.planId, origin).catch(() => {});
    return this.endInStep(changes);
  }

  /** To be called when the account turns out to have a write of this device whose answer was lost. */
  async noteFound(origin: PlanOrigin): Promise<Standing> {
    await noteAccepted(this.planId, origin);
    return this.standing();
  }

  /** Like `noteInStep`, for callers that aren't within `tabs.hold`. No other tab can save an edit meanwhile. */
  endInStep(changes: number): Promise<boolean> {
    return this.tabs.hold(async () => this.noteInStep(changes));
  }

  /** Records that the account has the plan as it was after `changes` changes. Returns false if it has changed since. */
  noteInStep(changes: number, agreedAt = new Date().toISOString()): boolean {
    const isInStep = this.changes === changes && this.tabs.hasAll();
    if (isInStep) this.#editedSince = undefined;
    const lastSyncedAt = new Date().toISOString();
    this.note({ lastSyncedAt, agreedAt, ...(isInStep && { dirty: false, dirtySince: null }) });
    return isInStep;
  }

  /** Whether the plan still belongs to this account, and the account is still signed in. */
  belongsTo(userId: string, planId: string | undefined): boolean {
    return readSyncMeta().planId === planId && storedSession()?.userId === userId;
  }

  /** Takes over a plan from another tab, without counting this as an edit. */
  takeOver(plan: PlanDocument): void {
    this.#withoutEdits(() => this.store.takeOver(plan));
  }

  #withoutEdits(work: () => void): void {
    this.#replacing = true;
    try {
      work();
    } finally {
      this.#replacing = false;
      this.#heardOf = this.store.revision;
    }
    this.changes++;
    this.replaced++;
  }

  /** Replaces the plan when another account signs in, or when the person signs out. `reset` sets the new plan. */
  begin(userId: string | null, reset?: () => void): void {
    const { deviceId, userId: left } = readSyncMeta();
    const planId = nextPlanId(userId);
    writeSyncMeta({ ...freshSyncMeta, deviceId, userId, planId });
    this.planId = readSyncMeta().planId;
    this.#startAfresh(reset);
    void this.store.forgetRecent();
    if (left !== null) void forgetSetAside();
    void this.store.flush();
  }

  /** Signs out, but keeps the plan on the device. It then belongs to no account. */
  release(): void {
    const { deviceId, planId } = readSyncMeta();
    writeSyncMeta({ ...freshSyncMeta, deviceId, ...(planId && { planId }) });
    this.#editedSince = undefined;
  }

  /** Leaves the plan if another tab has changed the account. Returns whether that was the case. */
  follow(): boolean {
    const { planId } = readSyncMeta();
    if (planId === this.planId) return false;
    this.planId = planId;
    this.#startAfresh();
    return true;
  }

  /** Leaves a plan on this device that doesn't belong to the account. */
  abandon(): void {
    this.#startAfresh();
    this.note({ ...freshSyncMeta, userId: readSyncMeta().userId });
  }

  #startAfresh(reset = () => this.store.replaceAll(newPlan())): void {
    this.#withoutEdits(() => {
      // An undo step that can't be applied to the new plan also removes all steps before it. So nothing can be undone
      // across accounts.
      this.store.batch('Left the account', () =>
        this.store.updateSettings({ displayName: randomId('left') }),
      );
      reset();
    });
    this.#editedSince = undefined;
    this.#unstored = undefined;
    // The new plan contains no work of the person yet, so the account's plan has priority in a merge.
    this.note({ agreedAt: new Date().toISOString() });
    // Otherwise the unsaved changes of the old plan would be saved over the new one.
    this.store.markSaved();
    this.tabs.startOver();
  }
}
