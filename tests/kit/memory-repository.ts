/*
 * Holds one stored plan in a private field and lets the functions of stored-plan.ts decide what a
 * save makes of it. Loading parses what is held, saving replaces it, and nothing outlives the
 * object.
 */
import { type LoadResult, type PlanRepository, parseStoredPlan } from '#store/repository.ts';
import {
  type PlanSave,
  type SaveOutcome,
  type StoredPlan,
  type StoredState,
  saveChanges,
  saveWhole,
  stateOf,
} from '#store/stored-plan.ts';

/** Keeps a plan for as long as the page lives. */
export class MemoryRepository implements PlanRepository {
  #stored: StoredPlan | undefined;

  constructor(text?: string) {
    this.#stored = text === undefined ? undefined : { text };
  }

  async load(): Promise<LoadResult> {
    return this.#stored ? parseStoredPlan(this.#stored) : { kind: 'empty' };
  }

  async state(): Promise<StoredState | undefined> {
    return this.#stored && stateOf(this.#stored);
  }

  async save(save: PlanSave, whole: () => string): Promise<SaveOutcome> {
    return this.saveSync(save, whole);
  }

  saveSync(save: PlanSave, whole: () => string): SaveOutcome {
    // The text of the whole plan is asked for only when the answer is "incomplete", so other saves
    // never call whole(). Without a new store, the old one stays.
    const { answer, store } = saveChanges(this.#stored, save);
    if (answer.kind !== 'incomplete') {
      this.#stored = store ?? this.#stored;
      return answer;
    }
    const written = saveWhole(this.#stored, save, whole());
    this.#stored = written.store ?? this.#stored;
    return written.answer;
  }

  async clear(): Promise<void> {
    this.#stored = undefined;
  }

  async quarantine(raw: string | undefined): Promise<void> {
    // Another text than the held one is left alone, so a plan saved since then is not lost.
    if (raw !== undefined && raw === this.#stored?.text) this.#stored = undefined;
  }
}
