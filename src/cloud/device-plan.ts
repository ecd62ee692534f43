import type { IsoTime } from '#foundation/basic-types.ts';
import { emptyPlan } from '#plan/document/empty-plan.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type PlanMark, saveOf } from '#store/stored-plan.ts';
import { storedSession } from './session.ts';
import { keepStanding, keepSyncBase, readStanding, readSyncBase } from './sync-base.ts';
import {
  freshSyncMeta,
  newPlanId,
  readSyncMeta,
  type SyncMeta,
  type SyncStep,
  type SyncWrite,
  writeSyncMeta,
} from './sync-meta.ts';

/** What syncing asks of the tabs that share the plan with this one. */
export interface PlanTabs {
  /**
   * Runs work while no other tab saves. What others saved is taken in first; `save` keeps what the work has made of
   * the plan, and tells whether it could.
   */
  hold<Result>(work: (save: () => Promise<boolean>) => Promise<Result>): Promise<Result>;
  /** Whether this tab has taken in everything that was saved. */
  hasAll(): boolean;
  /** The number of the last save of a tab that went into the stored plan. */
  lastSaveOf(tab: string): Promise<number>;
  /** Told when a fresh plan has taken the place of one that is of no account any more. */
  startOver(): void;
}

/** The plan at a moment. */
export interface PlanState {
  /** How often it had been changed. */
  changes: number;
  /** Whether the device has it so. */
  isSaved: boolean;
}

/** The plan as it is sent to the account. */
export interface PreparedPlan extends PlanState {
  /** The text that the device has of it; none when it has it otherwise or not at all. */
  mark: PlanMark | undefined;
  /** Gives the plan as JSON, at some cost. */
  text(): string;
}

/**
 * The plan in this tab, and how it stands to the account.
 *
 * All tabs share what is written in the sync meta. What this tab alone knows are its edits of the last moment, which
 * no save has shown to the others yet.
 */
export class DevicePlan {
  readonly store: PlanStore;
  /** Without other tabs to think of, holding and saving are plain. */
  tabs: PlanTabs = {
    hold: (work) => work(() => this.store.flush().then(() => !this.store.hasUnsaved)),
    hasAll: () => true,
    lastSaveOf: async () => 0,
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
  /** The account's revision after which the whole plan was last compared with it. */
  comparedRev: number | undefined;
  /** What the account took of this tab before the device did. */
  #ahead: SyncStep | undefined;
  #hasRecalled = false;
  /** True while a plan is put in place, which is no edit. */
  #replacing = false;

  constructor(store: PlanStore) {
    this.store = store;
    const meta = readSyncMeta();
    // Kept at once, because the device gets its name here.
    writeSyncMeta(meta);
    this.planId = meta.planId;
  }

  /** What the tabs share, and what this tab alone has. */
  get meta(): SyncMeta {
    const shared = readSyncMeta();
    const meta = this.#ahead && this.#ahead.baseRev > shared.baseRev ? { ...shared, ...this.#ahead } : shared;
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
    if (this.#replacing) return false;
    this.changes++;
    this.#editedSince ??= new Date().toISOString();
    this.#shareEdits();
    return true;
  }

  /** Another tab may have synced since the edits were made, and not have known of them. */
  noteSaved(): void {
    if (this.#ahead) this.note(this.meta);
    this.#ahead = undefined;
    this.#shareEdits();
    if (!this.store.hasUnsaved) this.#editedSince = undefined;
  }

  #shareEdits(): void {
    const { dirty, dirtySince } = this.meta;
    const known = readSyncMeta();
    if (dirty !== known.dirty || dirtySince !== known.dirtySince) this.note({ dirty, dirtySince });
  }

  /** Brings the plan to the device, to be sent to the account. */
  prepare(): Promise<PreparedPlan> {
    return this.tabs.hold(async (save) => {
      const { changes, store } = this;
      const text = store.textNow();
      const isSaved = !store.hasUnsaved || (await save());
      return { text, changes, isSaved, mark: isSaved ? store.storedMark : undefined };
    });
  }

  /** Notes that the account has the plan as it was after so many changes; false when it has become another since. */
  noteInStep({ changes, isSaved }: PlanState, step: SyncStep): boolean {
    const isInStep = this.changes === changes && this.tabs.hasAll();
    this.noteStep(step, isSaved);
    if (isInStep && isSaved) {
      this.#editedSince = undefined;
      this.note({ dirty: false, dirtySince: null, agreedMark: this.store.storedMark });
      void keepStanding();
    }
    return isInStep;
  }

  /**
   * Notes what of the account this plan has in it. That is told to other tabs and visits only once the device has the
   * plan: else what it lacks after a crash would seem to have been removed here.
   */
  noteStep(step: SyncStep, isSaved: boolean): void {
    this.note({
      lastSyncedAt: new Date().toISOString(),
      writing: [],
      taking: undefined,
      ...(isSaved && step),
    });
    this.#ahead = isSaved ? undefined : step;
    if (isSaved) void keepStanding();
  }

  /** Puts in place what was made of the account's plan, and brings it to the device. */
  async takeIn(plan: PlanDocument, step: SyncStep, save: () => Promise<boolean>): Promise<PlanState> {
    this.replace(plan);
    const { changes, store } = this;
    this.note({ taking: { step, tab: store.tab, saves: store.savesBegun } });
    return { changes, isSaved: await save() };
  }

  /** Finds out what became of a plan that was taken in by a tab which ended before it could note that. */
  async finishTaking(): Promise<void> {
    const { taking } = readSyncMeta();
    if (!taking) return;
    const isSaved = (await this.tabs.lastSaveOf(taking.tab)) > taking.saves;
    this.note({ taking: undefined, ...(isSaved && taking.step) });
  }

  /** Finds out, once in a visit, how far the plan had come with the account, should the browser have forgotten it. */
  async recallStanding(): Promise<void> {
    if (this.#hasRecalled) return;
    const standing = await readStanding(this.planId);
    this.#hasRecalled = true;
    const { baseRev } = readSyncMeta();
    if (!standing || standing.baseRev < baseRev) return;
    const { baseAt, writing = [] } = standing;
    if (standing.baseRev === baseRev) this.note({ writing });
    else if (await this.#hasSave(standing.agreedMark))
      this.note({ ...standing, baseAt, writing, taking: undefined });
  }

  /** Whether the stored plan goes back to a save; it does not when the plan was lost since. */
  async #hasSave(mark: PlanMark | undefined): Promise<boolean> {
    const save = mark === undefined ? undefined : saveOf(mark);
    return save !== undefined && (await this.tabs.lastSaveOf(save.tab)) >= save.number;
  }

  /** Notes which writes are on their way to the account. */
  noteWriting(writing: readonly SyncWrite[]): void {
    this.note({ writing });
    void keepStanding();
  }

  /**
   * Finds edits that are on the device but not noted as such: a browser writes down what is small some seconds later, and
   * has forgotten it when it is killed before.
   */
  async findEdits(): Promise<void> {
    const { agreedMark, baseRev, dirty } = this.meta;
    const { storedMark } = this.store;
    if (dirty || baseRev === 0 || storedMark === agreedMark) return;
    const base = await readSyncBase(this.meta);
    const isEdited = !base || Object.keys(this.store.changesTo(base)).length > 0;
    if (isEdited) this.noteEdit();
    else this.note({ agreedMark: storedMark });
  }

  /** Whether the plan is still that of an account which is signed in. */
  belongsTo(userId: string, planId: string | undefined): boolean {
    return readSyncMeta().planId === planId && storedSession()?.userId === userId;
  }

  /** Puts a plan in place without counting it as an edit. */
  replace(plan: PlanDocument): void {
    this.#withoutEdits(() => this.store.replaceAll(plan));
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
    }
    this.changes++;
    this.replaced++;
  }

  /** Makes room for the plan of another account, or of none: `reset` puts it in place. */
  begin(userId: string | null, reset?: () => void): void {
    const { deviceId } = readSyncMeta();
    const planId = newPlanId();
    writeSyncMeta({ ...freshSyncMeta, deviceId, userId, planId });
    this.planId = readSyncMeta().planId;
    this.#startAfresh(reset);
    this.#awaitAccount();
    void this.store.forgetRecent();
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
    this.#awaitAccount();
  }

  /** Nobody's work is in a fresh plan yet: what the account has comes before it. */
  #awaitAccount(): void {
    this.note({ agreedAt: new Date().toISOString() });
    const meta = readSyncMeta();
    void keepSyncBase(meta, meta, JSON.stringify(this.store.data));
  }

  #startAfresh(reset = () => this.store.replaceAll(upgradePlan(emptyPlan()))): void {
    this.#withoutEdits(() => {
      // A step that can't hold in the new plan takes all others with it: nothing can be undone from one account
      // into another.
      this.store.batch('Left the account', () => this.store.updateSettings({ displayName: newPlanId() }));
      reset();
    });
    this.#editedSince = undefined;
    this.#ahead = undefined;
    this.comparedRev = undefined;
    // What the old plan had yet to save must not be saved over the new one.
    this.store.markSaved();
    this.tabs.startOver();
  }
}
