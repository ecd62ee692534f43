import type { IsoTime } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { lastMoment } from '#plan/document/stamps.ts';
import { changesBetween } from './changes-between.ts';
import { type PlanPicture, planText, takePicture } from './plan-picture.ts';
import type { RecentList } from './recent-list.ts';
import type { PlanRepository, SaveName } from './repository.ts';

/** What a store needs of the place where its plan is saved. */
export type PlanKeeper = Pick<PlanRepository, 'save'> & Partial<Pick<PlanRepository, 'saveSync'>>;

const saveDelayMs = 150;

/** The plan as a save leaves it on the device. */
interface Save {
  number: number;
  picture: PlanPicture;
  /** The last moment before its picture was taken. */
  agreed: IsoTime;
}

/** The plan in memory and its way to the device. */
export class SavedPlan {
  /** The plan; only store operations change it. */
  readonly data: PlanDocument;
  readonly repo: PlanKeeper;

  /** Called after each good save. */
  onSaved: ((revision: number, at: IsoTime) => void) | undefined;
  /** Awaited before each save that can wait. */
  beforeSave: (() => Promise<void>) | undefined;
  /** Runs a save while no other tab saves. */
  saveLock: ((save: () => Promise<void>) => Promise<void>) | undefined;

  /** Number of commits so far. */
  revision = 0;
  /** The revision that the last good save wrote. */
  savedRevision = 0;
  lastSavedAt: IsoTime | undefined;
  /** Why the last save failed. */
  saveError: string | undefined;
  /** When saving first failed since the last good save. */
  saveErrorAt: IsoTime | undefined;

  /** The plan at the last commit. */
  protected picture: PlanPicture;

  /** Keeps what changed until a save has brought it to the device. */
  #recent: RecentList | undefined;
  #isRecentDue = false;
  /** The last save that has succeeded, and those under way after it. */
  #saves: [Save, ...Save[]];
  #lastSave = 0;

  readonly #listeners = new Set<() => void>();
  #saveTimer: ReturnType<typeof setTimeout> | undefined;

  /** `stored` is what the device has of the plan, if that is known. */
  constructor(data: PlanDocument, repo: PlanKeeper, stored?: PlanPicture) {
    this.data = data;
    this.repo = repo;
    this.picture = takePicture(data, stored);
    this.#saves = [{ number: 0, picture: stored ?? new Map(), agreed: lastMoment() }];
  }

  /** From now on writes down every change at once, so that it outlives a page that ends before it is saved. */
  keepRecent(list: RecentList): void {
    this.#recent = list;
  }

  /** Removes what any tab has written down of this plan or another, when a person leaves this device. */
  async forgetRecent(): Promise<void> {
    await this.#recent?.forget();
  }

  /** To be called after each change of `picture`. */
  protected noteRecent(): void {
    if (!this.#recent || this.#isRecentDue) return;
    this.#isRecentDue = true;
    // Several commits of one turn are written together.
    queueMicrotask(() => this.#writeRecent());
  }

  #writeRecent(): void {
    if (!this.#isRecentDue) return;
    this.#isRecentDue = false;
    const parts = this.#saves.flatMap(({ picture }, index) => {
      const next = this.#saves[index + 1];
      const changes = changesBetween(picture, next?.picture ?? this.picture);
      return Object.keys(changes).length > 0 ? [{ save: next?.number ?? this.#lastSave + 1, changes }] : [];
    });
    this.#recent?.keep(parts, this.#saves[0].agreed);
  }

  #beginSave(): { save: Save; name: SaveName | undefined } {
    this.#writeRecent();
    const picture = takePicture(this.data, this.picture);
    const save = { number: ++this.#lastSave, picture, agreed: lastMoment() };
    this.#saves.push(save);
    return { save, name: this.#recent && { tab: this.#recent.tab, number: save.number } };
  }

  #endSave(save: Save, isGood: boolean): void {
    const index = this.#saves.indexOf(save);
    // Another plan has taken the place of the one that was saved.
    if (index < 1) return;
    this.#saves.splice(isGood ? 0 : index, isGood ? index : 1);
    this.noteRecent();
  }

  /** Notes which plan the device has now, because another tab has saved it. */
  noteStored(plan: PlanDocument): void {
    // What is not saved yet was changed after the last agreement, not after this one.
    const agreed = this.hasUnsaved ? this.#saves[0].agreed : lastMoment();
    this.#saves = [{ number: this.#lastSave, picture: takePicture(plan, this.picture), agreed }];
    this.noteRecent();
  }

  /** Calls a function after every commit and whenever saving begins to fail or work again; the result ends that. */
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

  protected scheduleSave(): void {
    this.#cancelSave();
    this.#saveTimer = setTimeout(() => void this.flush(), saveDelayMs);
  }

  #cancelSave(): void {
    clearTimeout(this.#saveTimer);
    this.#saveTimer = undefined;
  }

  /** Takes the plan for saved, because another tab saved the same. */
  markSaved(): void {
    this.#cancelSave();
    this.savedRevision = this.revision;
    this.noteStored(this.data);
  }

  /** Saves now instead of in a moment. */
  async flush(): Promise<void> {
    this.#cancelSave();
    await this.persist();
  }

  /** Saves; a failure is told by `saveError`. */
  async persist(): Promise<void> {
    try {
      if (this.saveLock) await this.saveLock(() => this.#save());
      else await this.#save();
    } catch (error) {
      this.#noteFailure(error);
      this.tellListeners();
    }
  }

  /** Saves now, unless the device has the plan as it is. */
  async persistNews(): Promise<void> {
    const [{ picture }] = this.#saves;
    if (Object.keys(changesBetween(picture, takePicture(this.data, this.picture))).length > 0) {
      await this.persist();
    }
  }

  async #save(): Promise<void> {
    try {
      await this.beforeSave?.();
    } catch {
      // What another tab saved could not be taken in; this plan is saved all the same.
    }
    const { revision } = this;
    const at = new Date().toISOString();
    const { save, name } = this.#beginSave();
    let isGood = false;
    try {
      await this.repo.save(this.data, planText(this.data, save.picture), name);
      isGood = true;
    } finally {
      this.#endSave(save, isGood);
    }
    const failedBefore = this.saveError !== undefined;
    this.#noteSaved(revision, at);
    if (failedBefore) this.tellListeners();
  }

  /** Saves without waiting, for a page that may be gone in a moment. */
  flushSync(): void {
    if (!this.hasUnsaved && this.saveError === undefined && this.#saveTimer === undefined) return;
    if (!this.repo.saveSync) {
      void this.flush();
      return;
    }
    this.#cancelSave();
    const { revision, savedRevision } = this;
    const at = new Date().toISOString();
    const { save, name } = this.#beginSave();
    try {
      const written = this.repo.saveSync(this.data, planText(this.data, save.picture), name);
      this.#noteSaved(revision, at);
      if (!written) this.#endSave(save, true);
      written?.then(
        () => this.#endSave(save, true),
        (error) => {
          this.#endSave(save, false);
          this.#takeBackSaved(error, at, savedRevision);
        },
      );
    } catch (error) {
      this.#endSave(save, false);
      this.#noteFailure(error);
    }
  }

  #noteSaved(revision: number, at: IsoTime): void {
    this.lastSavedAt = at;
    this.savedRevision = revision;
    this.saveError = undefined;
    this.saveErrorAt = undefined;
    this.onSaved?.(revision, at);
  }

  #noteFailure(error: unknown): void {
    this.saveError = error instanceof Error ? error.message : String(error);
    this.saveErrorAt ??= new Date().toISOString();
  }

  /** A page that was only hidden lives on, and must not believe in a save that came to nothing. */
  #takeBackSaved(error: unknown, at: IsoTime, savedRevision: number): void {
    if (this.lastSavedAt !== at) return;
    this.savedRevision = savedRevision;
    this.#noteFailure(error);
    this.tellListeners();
  }
}
