import type { IsoTime } from '#foundation/basic-types.ts';
import { isOutOfRoom } from '#foundation/device-storage.ts';
import { isRecording, Signal } from '#foundation/signals.ts';
import { holdPlan, readablePlan } from '#plan/document/derived.ts';
import { withAllCollections } from '#plan/document/empty-plan.ts';
import { randomId } from '#plan/document/ids.ts';
import type { IncomingPlan, OpenPlan, PlanDocument } from '#plan/document/plan-document.ts';
import { type PlanChanges, withoutChanges } from '#plan/sync/plan-changes.ts';
import { changesBetween, withoutOldSides } from './changes-between.ts';
import { type PlanPicture, planText, takePicture } from './plan-picture.ts';
import type { RecentList, RecentPart } from './recent-changes.ts';
import type { PlanRepository } from './repository.ts';
import type { PlanMark, PlanSave, SaveOutcome, StoredPlan } from './stored-plan.ts';

/** What a store needs of the place where its plan is saved. `save` gives undefined where nothing is kept. */
export interface PlanKeeper extends Pick<PlanRepository, 'saveSync'> {
  save(save: PlanSave, whole: () => string): Promise<SaveOutcome | undefined>;
}

const saveDelayMs = 150;
/** How many written states a tab remembers: another tab that takes one in reports this only a moment later. */
const writtenKept = 20;

/** The plan as the device has it. */
export interface KnownPlan {
  picture: PlanPicture;
  /** Whether the store's plan is exactly this one. */
  isCurrent?: boolean;
  /** The build that has just upgraded it for the store. */
  upgradedBy?: string | undefined;
  /** Identifies the stored text; undefined when the plan has yet to replace whatever is stored. */
  mark: PlanMark | undefined;
  /** Whether it is stored where a browser that is killed loses the last seconds. */
  isForgettable?: boolean | undefined;
}

/** A save with the plan as it was when it began. */
interface Attempt {
  save: PlanSave;
  picture: PlanPicture;
  revision: number;
  at: IsoTime;
}

/** What a successful save has brought to the device. */
export interface GoodSave extends Pick<PlanSave, 'base' | 'changes' | 'planId' | 'leftOvers'> {
  mark: PlanMark | undefined;
  at: IsoTime;
}

/** The plan in memory and its way to the device. */
export class SavedPlan {
  /** The plan itself, without the recording that `data` does; for work on all of it. */
  protected readonly plan: PlanDocument;
  readonly repo: PlanKeeper;
  /** Names this tab among those that save the same plan. */
  readonly tab = randomId('tab');

  /** Gives the name that the plan has on this device. */
  nameOfPlan = (): string | undefined => undefined;
  /** Tells how the plan relates to the account's plan. */
  standing = (): Pick<PlanSave, 'isAhead' | 'origin'> => ({});
  /** Called after each good save. */
  onSaved: ((save: GoodSave) => void) | undefined;
  /** Called before each save. */
  beforeSave: (() => void) | undefined;
  /**
   * Takes in what another tab has saved, with `noteStored` and all that follows from that. The save is then tried
   * again.
   */
  onMoved: ((stored: StoredPlan) => void) | undefined;
  /**
   * Takes in what other tabs have saved, which a hidden tab does not do by itself. What `act` then does is saved before
   * another tab can do the same.
   */
  catchUp: ((act?: () => void) => Promise<void>) | undefined;
  /** Runs a save while no other tab saves. */
  saveLock: (<Result>(save: () => Promise<Result>) => Promise<Result>) | undefined;

  /** Number of commits so far. */
  revision = 0;
  /** The revision that the last good save wrote. */
  savedRevision = 0;
  lastSavedAt: IsoTime | undefined;
  /** When saving first failed since the last good save. */
  saveErrorAt: IsoTime | undefined;

  /** The plan at the last commit. */
  protected picture: PlanPicture;

  #stored: KnownPlan;
  /**
   * Which changes of other tabs were taken in but not yet saved where they last: the number of the last save, by tab.
   */
  #leftOvers: Record<string, number> = {};
  /** Changes that the last saves have only brought to where a killed browser loses them. */
  #forgettable: RecentPart[] = [];
  #isLasting: boolean;
  /** The save that is under way. */
  #saving: Attempt | undefined;
  /** Numbers the saves, and the writes between them. */
  #saves = 0;
  /**
   * States of this tab's plan that the device may have besides the stored plan, each with the number under which it was
   * written or saved.
   */
  #written: { save: number; picture: PlanPicture }[] = [];
  /** The state of this tab's plan up to which another tab has stored its changes. */
  #taken: PlanPicture | undefined;
  #lastSave: Promise<unknown> = Promise.resolve();

  /** Keeps recent changes until a save has stored them. */
  #recent: RecentList | undefined;
  #isRecentDue = false;

  readonly #saveError = new Signal<string | undefined>(undefined);
  readonly #isOutdated = new Signal(false);
  readonly #listeners = new Set<() => void>();
  #saveTimer: ReturnType<typeof setTimeout> | undefined;
  #isStopped = false;

  /** `stored` describes the copy of the plan that is stored on this device, if that is known. */
  constructor(data: IncomingPlan, repo: PlanKeeper, stored?: KnownPlan) {
    this.plan = withAllCollections(data);
    holdPlan(this.plan);
    this.repo = repo;
    this.picture = stored?.isCurrent ? stored.picture : takePicture(this.plan, stored?.picture);
    this.#stored = stored ?? { picture: new Map(), mark: undefined };
    this.#isLasting = !stored?.isForgettable;
  }

  /** Why the last save failed. */
  get saveError(): string | undefined {
    return this.#saveError.value;
  }

  set saveError(reason: string | undefined) {
    this.#saveError.value = reason;
  }

  /** The plan. Only store operations change it. What is read from it during a drawing is recorded. */
  get data(): OpenPlan {
    return isRecording() ? readablePlan(this.plan) : this.plan;
  }

  /** From now on, stores every change at once, so that it survives if the page is closed before it is saved. */
  keepRecent(list: RecentList): void {
    this.#recent = list;
  }

  /** Removes the unsaved changes of all tabs and of all plans, when a person leaves this device. */
  async forgetRecent(): Promise<void> {
    await this.#recent?.forget();
  }

  /** To be called after each change of `picture`. */
  protected noteRecent(): void {
    if (!this.#recent || this.#isRecentDue) return;
    this.#isRecentDue = true;
    // Several commits of the same turn are written together.
    queueMicrotask(() => this.#writeRecent());
  }

  #writeRecent(): void {
    if (!this.#isRecentDue) return;
    this.#isRecentDue = false;
    try {
      this.#recent?.keep(this.#recentParts());
    } catch (error) {
      // The commit itself has succeeded, and is saved in a moment.
      console.error(error);
    }
  }

  #recentParts(): RecentPart[] {
    const { picture } = this.#stored;
    // A save that began before a sign-out has the plan of the person who has left.
    const saving = this.#saving?.save.planId === this.nameOfPlan() ? this.#saving : undefined;
    const at = new Date().toISOString();
    const parts = saving
      ? [{ save: saving.save.number, at, changes: changesBetween(picture, saving.picture) }]
      : [];
    const changes = changesBetween(saving?.picture ?? picture, this.picture);
    parts.push({ save: this.#nextNumber(this.picture), at, changes });
    const due = parts.filter(({ changes }) => Object.keys(changes).length > 0);
    return [
      ...this.#forgettable,
      ...due.map((part) => ({ ...part, changes: withoutOldSides(part.changes) })),
    ];
  }

  #nextNumber(picture: PlanPicture): number {
    this.#written = [...this.#written.slice(1 - writtenKept), { save: ++this.#saves, picture }];
    return this.#saves;
  }

  /** Identifies the stored text that this tab knows. */
  get storedMark(): PlanMark | undefined {
    return this.#stored.mark;
  }

  /** What has changed here since the plan was the same as the stored one. */
  get unsavedChanges(): PlanChanges {
    return changesBetween(this.#stored.picture, this.picture);
  }

  /** What has changed here and was not stored by any tab, as far as this tab knows. */
  get unseenChanges(): PlanChanges {
    return changesBetween(this.#taken ?? this.#stored.picture, this.picture);
  }

  /** The plan as this tab knows the device to have it. */
  get storedPlan(): PlanDocument {
    return withoutChanges(this.plan, this.unsavedChanges);
  }

  /** The changes that turn the stored plan into the given one, made elsewhere. */
  changesTo(plan: PlanDocument): PlanChanges {
    const { picture } = this.#stored;
    return changesBetween(picture, takePicture(plan, picture));
  }

  /** Returns a function that gives the plan of this moment as JSON. */
  textNow(): () => string {
    const { picture } = this;
    return () => planText(picture);
  }

  /** Returns a function that gives the plan that is stored at this moment as JSON. */
  textStored(): () => string {
    const { picture } = this.#stored;
    return () => planText(picture);
  }

  /** Called when another tab has saved: notes which plan is now stored on this device. */
  noteStored(plan: PlanDocument, mark: PlanMark | undefined): void {
    if (mark === undefined) this.#forgettable = [];
    // What both plans share has not changed since the last commit.
    this.#stored = { picture: takePicture(plan, this.picture), mark };
    this.#written = [];
    this.#taken = undefined;
    this.noteRecent();
  }

  /**
   * Calls a function after every commit and whenever saving begins to fail or to work again. Returns a function that
   * ends that.
   */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  protected tellListeners(): void {
    for (const listener of this.#listeners) listener();
  }

  /** Whether there are commits that no save has written yet. */
  get hasUnsaved(): boolean {
    return this.revision !== this.savedRevision;
  }

  /** Notes that another tab has stored what was done here, up to the write or save with the given number. */
  noteTakenElsewhere(save: number | undefined): void {
    this.#taken = this.#written.find((written) => written.save === save)?.picture;
  }

  /** Notes that the plan contains the changes of another tab, up to one of its saves. */
  noteLeftOver(tab: string, save: number): void {
    this.#leftOvers = { ...this.#leftOvers, [tab]: save };
  }

  /** Whether what was stored last survives when the browser is killed, as far as this tab has read or saved it. */
  get isLasting(): boolean {
    return this.#isLasting;
  }

  protected scheduleSave(): void {
    this.#cancelSave();
    this.#saveTimer = setTimeout(() => void this.flush(), saveDelayMs);
  }

  #cancelSave(): void {
    clearTimeout(this.#saveTimer);
    this.#saveTimer = undefined;
  }

  /** Marks the plan as saved, because the device already has the same. */
  markSaved(): void {
    this.#cancelSave();
    this.savedRevision = this.revision;
  }

  /** Saves now instead of in a moment. */
  async flush(): Promise<void> {
    this.#cancelSave();
    await this.persist();
  }

  /** Saves; if that fails, `saveError` tells why. */
  async persist(): Promise<void> {
    const save = () => this.saveHeld();
    await (this.saveLock ? this.saveLock(save) : save());
  }

  /** From now on, leaves the stored plan alone, whatever happens to the plan in this tab. */
  stopSaving(): void {
    this.#cancelSave();
    this.#isStopped = true;
  }

  /** Whether a newer version of the application has saved the plan. This version then no longer saves over it. */
  get isOutdated(): boolean {
    return this.#isOutdated.value;
  }

  /**
   * Leaves the stored plan to a newer version. Changes made here are still stored separately, for the page that opens
   * next.
   */
  giveWay(): void {
    this.stopSaving();
    this.#isOutdated.value = true;
    this.tellListeners();
  }

  /** Saves, while the caller keeps other tabs from saving; returns whether that succeeded. */
  saveHeld(): Promise<boolean> {
    // One save after the other, because each one builds on what the last one has stored.
    const save = this.#lastSave.then(async () => {
      if (this.#isStopped) return false;
      try {
        await this.#save();
        return true;
      } catch (error) {
        this.#noteFailure(error);
        return false;
      }
    });
    this.#lastSave = save;
    return save;
  }

  /** Saves now, unless the device already has the plan. What only makes the next start quicker is not waited for. */
  async persistNews(): Promise<void> {
    if (Object.keys(this.unsavedChanges).length > 0) await this.persist();
    else if (this.#stored.upgradedBy) void this.persist();
  }

  async #save(): Promise<void> {
    this.beforeSave?.();
    // No other tab can save meanwhile, so a second attempt is enough.
    if (!(await this.#try()) && !(await this.#try())) throw new Error('another tab is saving');
  }

  /** Tries to save. False when another tab's save was taken in first, and saving has to be tried again. */
  async #try(): Promise<boolean> {
    const attempt = this.#begin();
    this.#saving = attempt;
    try {
      return this.#end(attempt, await this.repo.save(attempt.save, attempt.whole));
    } finally {
      this.#saving = undefined;
    }
  }

  #begin() {
    // Every recent change that is written down belongs either to this save or to the next one, never to both.
    this.#writeRecent();
    const { picture: known, mark: base, upgradedBy } = this.#stored;
    const { picture } = this;
    const changes = base === undefined ? undefined : changesBetween(known, picture);
    const name = { tab: this.tab, number: this.#nextNumber(picture), planId: this.nameOfPlan() };
    // A fresh plan is based on itself, as it was before anybody changed it.
    const isFresh = base === undefined && known.size > 0;
    const fresh = isFresh && { origin: { rev: 0 }, originText: planText(known) };
    const save: PlanSave = {
      ...name,
      base,
      changes,
      // What was done since the upgrade can leave something to mend.
      currentFor: this.revision === 0 ? upgradedBy : undefined,
      ...fresh,
      ...this.standing(),
      leftOvers: this.#leftOvers,
    };
    const at = new Date().toISOString();
    return { save, picture, whole: () => planText(picture), revision: this.revision, at };
  }

  #end({ save, picture, revision, at }: Attempt, outcome: SaveOutcome | undefined): boolean {
    if (outcome?.kind === 'moved') {
      if (!this.onMoved) throw new Error('another plan is stored');
      this.onMoved(outcome);
      return false;
    }
    const mark = outcome?.mark;
    this.#saving = undefined;
    // Another plan may have replaced this one meanwhile, and is saved next.
    if (save.planId === this.nameOfPlan()) {
      this.#noteForgettable({ save, at }, outcome);
      this.#stored = { picture, mark };
      this.#written = this.#written.filter((written) => written.save > save.number);
      this.savedRevision = revision;
    }
    this.noteRecent();
    const failedBefore = this.saveError !== undefined;
    this.lastSavedAt = at;
    this.saveError = undefined;
    this.saveErrorAt = undefined;
    this.onSaved?.({ ...save, mark, at });
    if (failedBefore) this.tellListeners();
    return true;
  }

  #noteForgettable({ save, at }: Pick<Attempt, 'save' | 'at'>, outcome: SaveOutcome | undefined): void {
    this.#isLasting = outcome?.kind !== 'saved' || !outcome.isForgettable;
    if (this.#isLasting) {
      this.#forgettable = [];
      if (save.leftOvers === this.#leftOvers) this.#leftOvers = {};
    } else if (save.changes) {
      const changes = withoutOldSides(save.changes);
      this.#forgettable = [...this.#forgettable, { save: save.number, at, changes }];
    }
  }

  /**
   * Saves before it returns, where that is possible, and keeps what is not saved then; for a page that may be closed in
   * the next moment.
   */
  flushSync(): void {
    this.#saveSync();
    this.#writeRecent();
    // This comes last, because a plan that is saved in local storage needs the room.
    this.#recent?.keepForClosing();
  }

  #saveSync(): void {
    if (this.#isStopped) return;
    if (!this.hasUnsaved && this.saveError === undefined && this.#saveTimer === undefined) return;
    const { saveSync } = this.repo;
    if (!saveSync) {
      void this.flush();
      return;
    }
    this.#cancelSave();
    const save = () => {
      const attempt = this.#begin();
      return this.#end(attempt, saveSync.call(this.repo, attempt.save, attempt.whole));
    };
    try {
      this.beforeSave?.();
      if (!save()) save();
    } catch (error) {
      this.#noteFailure(error);
    }
  }

  #noteFailure(error: unknown): void {
    if (this.#isStopped) return;
    // Nobody misses a save that would only have made the next start quicker.
    if (this.#stored.upgradedBy && Object.keys(this.unsavedChanges).length === 0) return;
    this.saveError = failureText(error);
    this.saveErrorAt ??= new Date().toISOString();
    this.tellListeners();
  }
}

/** Why the device could not save, in words for the person. */
function failureText(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  // Browsers report a lack of room in technical terms.
  return isOutOfRoom(error) ? 'No room left' : error.message.replace(/\.$/, '');
}
