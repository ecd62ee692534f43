import type { IsoTime } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { diffPictures, type PlanPicture, planText, takePicture } from './plan-picture.ts';
import type { PlanRepository } from './repository.ts';

/** What a store needs of the place where its plan is saved. */
export type PlanKeeper = Pick<PlanRepository, 'save'> & Partial<Pick<PlanRepository, 'saveSync'>>;

const saveDelayMs = 150;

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

  readonly #listeners = new Set<() => void>();
  #saveTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(data: PlanDocument, repo: PlanKeeper) {
    this.data = data;
    this.repo = repo;
    this.picture = takePicture(data);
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

  /** Saves now, unless the plan is still what it was when the picture of it was taken. */
  async persistSince(then: PlanPicture | undefined): Promise<void> {
    if (then && diffPictures(then, takePicture(this.data, then)).length === 0) return;
    await this.persist();
  }

  async #save(): Promise<void> {
    try {
      await this.beforeSave?.();
    } catch {
      // What another tab saved could not be taken in; this plan is saved all the same.
    }
    const { revision } = this;
    const at = new Date().toISOString();
    await this.repo.save(this.data, planText(this.data, this.picture));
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
    try {
      const written = this.repo.saveSync(this.data, planText(this.data, this.picture));
      this.#noteSaved(revision, at);
      written?.catch((error) => this.#takeBackSaved(error, at, savedRevision));
    } catch (error) {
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
