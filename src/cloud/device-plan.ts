import type { IsoTime } from '#foundation/basic-types.ts';
import { isOutOfRoom } from '#foundation/device-storage.ts';
import { randomId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { newPlan } from '#plan/upgrade/upgrade.ts';
import { forgetSetAside, noteAccepted } from '#store/plan-standing.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  type PlanMark,
  type PlanOrigin,
  type PlanSave,
  type StoredState,
  saveOf,
} from '#store/stored-plan.ts';
import { storedSession } from './session.ts';
import { freshSyncMeta, nextPlanId, readSyncMeta, type SyncMeta, writeSyncMeta } from './sync-meta.ts';

/** What syncing asks of the tabs that share the plan with this one. */
export interface PlanTabs {
  /**
   * Runs work while no other tab saves. What others saved is taken in first; `save` keeps what is new about the plan
   * here, and tells whether it could.
   */
  hold<Result>(work: (save: () => Promise<boolean>) => Promise<Result>): Promise<Result>;
  /** Whether this tab has taken in everything that was saved. */
  hasAll(): boolean;
  /** What is known of the stored plan. */
  stored(): Promise<StoredState | undefined>;
  /**
   * Stores what syncing has made of the stored plan, and takes it in as if another tab had done that. Gives false when
   * something else is stored by now.
   */
  put(plan: PlanDocument, standing: NewStanding): Promise<boolean>;
  /** Told when a fresh plan has taken the place of one that is of no account any more. */
  startOver(): void;
}

/** How a plan stands to the account that has just come into it. */
export type NewStanding = Required<Pick<PlanSave, 'isAhead' | 'origin'>> & Pick<PlanSave, 'originText'>;

/** How the plan stands to the account. */
export type Standing = Pick<StoredState, 'origin' | 'sent' | 'isAhead'>;

/** The plan as it is sent to the account. */
export interface PreparedPlan {
  /** How often it had been changed. */
  changes: number;
  standing: Standing;
  /** The text that the device has of it; none when it could not be saved. */
  mark: PlanMark | undefined;
  /** Gives the plan as JSON, at some cost. */
  text(): string;
}

/** After so many failures the device is taken not to have room for what the account has beside the plan. */
const patience = 3;

/**
 * The plan in this tab, and how it stands to the account.
 *
 * What it goes on from is stored together with it. What all tabs share beside that is in the sync meta: it is there at
 * once, but a browser that is killed forgets the last seconds of it.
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

  /** The plan that the store holds, by the name it got when its account came to this device. */
  planId: string | undefined;
  /** Counts the changes of the plan, to tell whether there were any while a request was under way. */
  changes = 0;
  /** Counts how often another plan was put in its place. */
  replaced = 0;
  /** When the first of those edits was made that no save has shown to the other tabs yet. */
  #editedSince: IsoTime | undefined;
  /** True while a plan is put in place, which is no edit. */
  #replacing = false;
  /** The plan as it was last heard of: the store also tells that saving fails, or works again. */
  #heardOf: number;
  /** How the plan here stands to the account while the device refuses to store it. */
  #unstored: NewStanding | undefined;
  #failures = 0;

  constructor(store: PlanStore) {
    this.store = store;
    const meta = readSyncMeta();
    // Kept at once, because the device gets its name here.
    writeSyncMeta(meta);
    this.planId = meta.planId;
    this.#heardOf = store.revision;
    store.standing = () => this.#unstored ?? { isAhead: this.meta.dirty };
  }

  /** What the tabs share, and what this tab alone has. */
  get meta(): SyncMeta {
    const meta = readSyncMeta();
    const since = this.#editedSince;
    if (!since) return meta;
    const dirtySince = meta.dirtySince && meta.dirtySince < since ? meta.dirtySince : since;
    return { ...meta, dirty: true, dirtySince };
  }

  /** Writes down what has changed, unless another account's plan has come to this device. */
  note(changes: Partial<SyncMeta>): void {
    const meta = readSyncMeta();
    if (meta.planId === this.planId) writeSyncMeta({ ...meta, ...changes });
  }

  /** Takes note of a change of the store; false when it was no edit. */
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

  /** Another tab may have synced since the edits were made, and not have known of them. */
  noteSaved(): void {
    this.#unstored = undefined;
    // Also where they seem to be known: what the other has noted may not have come here yet.
    if (this.#editedSince) this.#shareEdits();
    if (!this.store.hasUnsaved) this.#editedSince = undefined;
  }

  #shareEdits(): void {
    const { dirty, dirtySince } = this.meta;
    this.note({ dirty, dirtySince });
  }

  /** How the stored plan stands to the account. */
  async standing(): Promise<Standing> {
    if (this.#unstored) return this.#unstored;
    const state = await this.tabs.stored().catch(async (error) => {
      await this.withRoom(() => Promise.reject(error));
      return undefined;
    });
    const { storedMark } = this.store;
    const isKnown = state?.mark === storedMark && state?.planId === this.planId;
    // The device may have no room for what was done since.
    const isAhead = state?.isAhead || this.store.saveError !== undefined;
    if (state?.origin && isKnown) return { ...state, isAhead };
    if (state && !isKnown && storedMark !== undefined && saveOf(storedMark)) {
      throw new Error('another tab is saving');
    }
    // Older builds leave no more than what the tabs share, and a fresh plan is not stored yet.
    return { isAhead: this.meta.dirty };
  }

  /** Brings the plan to the device, to be sent to the account. */
  prepare(): Promise<PreparedPlan> {
    return this.tabs.hold(async (save) => {
      const { changes, store } = this;
      const isSaved = !store.hasUnsaved || (await save());
      const mark = isSaved ? store.storedMark : undefined;
      const text = isSaved ? store.textStored() : store.textNow();
      const standing = await this.standing();
      // A browser that was killed has forgotten it.
      if (standing.isAhead && !this.meta.dirty)
        this.note({ dirty: true, dirtySince: new Date().toISOString() });
      return { text, changes, mark, standing };
    });
  }

  /**
   * Does what needs the place on the device where it is kept what the account has. Syncing waits while that fails, but
   * not for ever, and not for a full disk: edits that the device can't keep are safer in the account. Gives false when it
   * goes on without.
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

  /** Puts in place what was made of the account's plan. Gives false when another tab was quicker. */
  async takeIn(plan: PlanDocument, standing: NewStanding): Promise<boolean> {
    let isTaken = true;
    const put = async (given: NewStanding) => {
      isTaken = await this.tabs.put(plan, given);
    };
    if (await this.withRoom(() => put(standing))) return isTaken;
    const { originText: _, ...bare } = standing;
    await put(bare).catch(() => {
      this.#unstored = standing;
      this.takeOver(plan, true);
    });
    return isTaken;
  }

  /** Notes that the account has the plan as it was sent; false when it has become another since. */
  async noteSent({ changes, mark, text }: PreparedPlan, origin: PlanOrigin): Promise<boolean> {
    // What the device has still goes on from what it did.
    if (mark === undefined)
      this.#unstored = { origin, originText: text(), isAhead: this.changes !== changes };
    // Where this fails the next cycle finds the write in the account.
    else await noteAccepted(this.planId, origin).catch(() => {});
    return this.endInStep(changes);
  }

  /** Notes that the account has a write of this device whose answer was lost. */
  async noteFound(origin: PlanOrigin): Promise<Standing> {
    await noteAccepted(this.planId, origin);
    return this.standing();
  }

  /** Does the same as `noteInStep`, for whoever does not hold the other tabs: none of them saves an edit meanwhile. */
  endInStep(changes: number): Promise<boolean> {
    return this.tabs.hold(async () => this.noteInStep(changes));
  }

  /** Notes that the account has the plan as it was after so many changes; false when it has become another since. */
  noteInStep(changes: number, agreedAt = new Date().toISOString()): boolean {
    const isInStep = this.changes === changes && this.tabs.hasAll();
    if (isInStep) this.#editedSince = undefined;
    const lastSyncedAt = new Date().toISOString();
    this.note({ lastSyncedAt, agreedAt, ...(isInStep && { dirty: false, dirtySince: null }) });
    return isInStep;
  }

  /** Whether the plan is still that of an account which is signed in. */
  belongsTo(userId: string, planId: string | undefined): boolean {
    return readSyncMeta().planId === planId && storedSession()?.userId === userId;
  }

  /** Takes over what another tab has made of the plan, without counting it as an edit. */
  takeOver(plan: PlanDocument, isMerged: boolean): void {
    this.#withoutEdits(() => this.store.takeOver(plan, isMerged));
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

  /** Makes room for the plan of another account, or of none: `reset` puts it in place. */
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

  /** Leaves the plan to nobody and lets it lie on the device. */
  release(): void {
    const { deviceId, planId } = readSyncMeta();
    writeSyncMeta({ ...freshSyncMeta, deviceId, ...(planId && { planId }) });
    this.#editedSince = undefined;
  }

  /** Leaves a plan whose account another tab has left; true when there was one. */
  follow(): boolean {
    const { planId } = readSyncMeta();
    if (planId === this.planId) return false;
    this.planId = planId;
    this.#startAfresh();
    return true;
  }

  /** Leaves a plan that lies on the device but is not the account's. */
  abandon(): void {
    this.#startAfresh();
    this.note({ ...freshSyncMeta, userId: readSyncMeta().userId });
  }

  #startAfresh(reset = () => this.store.replaceAll(newPlan())): void {
    this.#withoutEdits(() => {
      // A step that can't hold in the new plan takes all others with it: nothing can be undone from one account
      // into another.
      this.store.batch('Left the account', () =>
        this.store.updateSettings({ displayName: randomId('left') }),
      );
      reset();
    });
    this.#editedSince = undefined;
    this.#unstored = undefined;
    // Nobody's work is in the fresh plan yet: what the account has comes before it.
    this.note({ agreedAt: new Date().toISOString() });
    // What the old plan had yet to save must not be saved over the new one.
    this.store.markSaved();
    this.tabs.startOver();
  }
}
