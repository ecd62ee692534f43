import { buildConfig } from '#foundation/build-settings.ts';
import { WorkerLink } from '#foundation/worker-link.ts';
import {
  databaseFlag,
  forgetDatabaseFlag,
  forgetPlan,
  giveUpDatabase,
  newestLocalCopy,
  noteInDatabase,
  readLocalCopy,
  setLocalCopyAside,
  writeLocalCopy,
} from './local-copy.ts';
import { readNewestSave } from './newest-save.ts';
import {
  changeStoredPlan,
  openPlanDatabase,
  readStoredPlan,
  readStoredState,
  removeStoredPlan,
} from './plan-database.ts';
import { because, type LoadResult, type PlanRepository, parseStoredPlan } from './repository.ts';
import type { LookAhead, SaveRequest } from './save-worker.ts';
import {
  inPlaceOf,
  type PlanSave,
  type SaveAnswer,
  type SaveOutcome,
  type Saving,
  type StoredPlan,
  type StoredState,
  saveWhole,
  stateOf,
  wasMadeOf,
  withOriginOf,
} from './stored-plan.ts';

const restMs = 5_000;
/** After this long, every tab has heard what another tab has put into local storage. */
const spreadMs = 100;
const quietMs = 10_000;
/** Longer than the largest plan takes on the slowest phone. */
const patienceMs = 60_000;

/** Keeps the plan in the browser's database, and in local storage while that fails. */
export class DeviceRepository implements PlanRepository {
  #database: IDBDatabase | undefined;
  #opening: Promise<void> | undefined;
  /** Whether the browser gave no database when it was last asked. */
  #hasNone = false;
  /**
   * Whether the browser did not answer when it was last asked for the database. The database may then still hold a
   * plan.
   */
  #isSilent = false;
  #tidied = false;
  #lookAhead: ReturnType<typeof setTimeout> | undefined;
  readonly #worker = new WorkerLink<SaveRequest | LookAhead, SaveAnswer | undefined>(
    () => new Worker(new URL('./save-worker.ts', import.meta.url), { type: 'module' }),
    quietMs,
    patienceMs,
  );

  #open(): Promise<void> {
    this.#database?.close();
    this.#database = undefined;
    if (this.#opening) return this.#opening;
    let isSilent = false;
    const opening = openPlanDatabase(() => {
      isSilent = true;
    });
    this.#opening = opening.then((database) => {
      this.#opening = undefined;
      this.#isSilent = isSilent;
      this.#database = database;
      this.#hasNone = database === undefined;
    });
    return this.#opening;
  }

  /** Runs work on the database. A connection can break at any time, so what fails is tried again on a new one. */
  async #withDatabase<Result>(work: (database: IDBDatabase) => Promise<Result>): Promise<Result> {
    if (this.#database) {
      try {
        return await work(this.#database);
      } catch {
        // The next connection may work.
      }
    }
    await this.#open();
    if (!this.#database) throw new Error('the database can’t be opened');
    return work(this.#database);
  }

  async load(): Promise<LoadResult> {
    await this.#open();
    let readFailed = this.#isSilent;
    if (this.#database) {
      try {
        const stored = await this.#withDatabase(readStoredPlan);
        const passing = newestLocalCopy();
        if (stored && !(passing && isNewer(passing, stored))) {
          // This copy was already removed, but the browser was killed and has forgotten that.
          if (passing) noteInDatabase();
          return parseStoredPlan(stored);
        }
      } catch {
        readFailed = true;
      }
    }
    let local: StoredPlan | undefined;
    try {
      local = readLocalCopy();
    } catch (error) {
      return { kind: 'unreadable', reason: `storage could not be read${because(error)}` };
    }
    if (!local) {
      const flag = databaseFlag();
      return flag === 'yes' || (readFailed && flag !== 'no')
        ? { kind: 'unreadable', reason: 'storage could not be read' }
        : { kind: 'empty' };
    }
    const result = parseStoredPlan(local);
    if (result.kind === 'data' && this.#database && !readFailed) {
      const { text, state } = result;
      const move = (database: IDBDatabase) =>
        changeStoredPlan(database, (stored) => inPlaceOf(stored, { text, state }));
      try {
        await this.#withDatabase(move);
        noteInDatabase();
        return result;
      } catch {
        // The next save tries it again.
      }
    }
    return result.kind === 'data' ? { ...result, isForgettable: true } : result;
  }

  async state(): Promise<StoredState | undefined> {
    const local = newestLocalCopy();
    if (!local) return this.#withDatabase(readStoredState);
    const isComplete = local.state?.origin !== undefined || databaseFlag() !== 'yes';
    return stateOf(isComplete ? local : withOriginOf(await this.#withDatabase(readStoredState), local));
  }

  async save(save: PlanSave, whole: () => string): Promise<SaveOutcome> {
    const local = newestLocalCopy();
    const outcome = await this.#saveSomewhere(local, save, whole);
    // Gives other tabs time to hear where the plan is now. They would still look in the old place.
    if (local || newestLocalCopy()) await new Promise((done) => setTimeout(done, spreadMs));
    return outcome;
  }

  async #saveSomewhere(
    local: StoredPlan | undefined,
    save: PlanSave,
    whole: () => string,
  ): Promise<SaveOutcome> {
    const { saveSync } = this;
    if (saveSync) {
      // The database may be available again for the next save.
      void this.#open();
      return saveSync(save, whole);
    }
    if (local) return this.#saveAfter(local, save, whole());
    return (await this.#saveByWorker(save, whole)) ?? this.#saveInDatabase(save, whole());
  }

  /**
   * Saves on top of the newer copy in local storage, and moves the plan back into the database, which has more room.
   */
  async #saveAfter(local: StoredPlan, save: PlanSave, text: string): Promise<SaveOutcome> {
    let made: Saving<SaveOutcome> | undefined;
    const saveOver = (database: IDBDatabase) =>
      changeStoredPlan(database, (stored) => {
        const newest = stored && !isNewer(local, stored) ? stored : withOriginOf(stored?.state, local);
        made = saveWhole(newest, save, text);
        return made.store && inPlaceOf(stored, made.store);
      });
    try {
      await this.#withDatabase(saveOver);
    } catch (error) {
      if (save.needsText) throw error;
      return saveForNow(saveWhole(local, save, text));
    }
    if (!made) throw new Error('the database did not answer');
    if (made.store) noteInDatabase();
    return made.answer;
  }

  /** Has a worker save; gives nothing when that fails. */
  async #saveByWorker(save: PlanSave, whole: () => string): Promise<SaveOutcome | undefined> {
    clearTimeout(this.#lookAhead);
    try {
      let answer = await this.#worker.ask({ save });
      if (answer?.kind === 'incomplete') answer = await this.#worker.ask({ save, whole: whole() });
      if (!answer || answer.kind === 'incomplete') return undefined;
      this.#noteInDatabase();
      const build = buildConfig.builtAt;
      if (build) this.#lookAhead = setTimeout(() => this.#worker.ask({ build }).catch(() => {}), restMs);
      return answer;
    } catch {
      return undefined;
    }
  }

  #noteInDatabase(): void {
    if (!this.#tidied) noteInDatabase();
    this.#tidied = true;
  }

  async #saveInDatabase(save: PlanSave, text: string): Promise<SaveOutcome> {
    let made: Saving<SaveOutcome> | undefined;
    const saveOver = (database: IDBDatabase) =>
      changeStoredPlan(database, (stored) => {
        made = saveWhole(stored, save, text);
        return made.store;
      });
    try {
      await this.#withDatabase(saveOver);
    } catch (error) {
      if (save.needsText) throw error;
      // A database that can't be written can often still be read.
      made ??= await this.#withDatabase(readStoredPlan).then(
        (stored) => saveWhole(stored, save, text),
        () => saveUnread(save, text),
      );
      return saveForNow(made);
    }
    this.#noteInDatabase();
    if (!made) throw new Error('the database did not answer');
    return made.answer;
  }

  /** Only present where there is no database. */
  get saveSync(): PlanRepository['saveSync'] {
    if (!this.#hasNone) return undefined;
    return (save, whole) => {
      const local = readLocalCopy();
      return saveLocally(local ? saveWhole(local, save, whole()) : saveUnread(save, whole()));
    };
  }

  async clear(): Promise<void> {
    this.#tidied = false;
    await this.#withDatabase((database) => removeStoredPlan(database)).catch(() => {});
    forgetPlan();
  }

  async quarantine(raw: string | undefined): Promise<void> {
    if (raw === undefined) {
      giveUpDatabase();
      return;
    }
    const stored = await this.#withDatabase(readStoredPlan).catch(() => undefined);
    if (stored?.text !== raw) {
      setLocalCopyAside(raw);
      return;
    }
    await this.#withDatabase((database) => removeStoredPlan(database, raw));
    forgetDatabaseFlag();
  }
}

/** Saves although the stored plan can't be read, as long as no other tab has saved since. */
function saveUnread(save: PlanSave, text: string): Saving<SaveOutcome> {
  const newest = readNewestSave();
  const isLatest = !newest?.mark || newest.mark === save.base || newest.planId !== save.planId;
  // The flag is "no" when the person chose to go on without the stored plan that can't be read.
  if (!isLatest && databaseFlag() !== 'no') throw new Error('another tab has saved what can’t be read here');
  return saveWhole(undefined, save, text);
}

/** Whether a copy in local storage is newer than what the database has. */
function isNewer(local: StoredPlan, { state }: StoredPlan): boolean {
  if (wasMadeOf(state, local)) return false;
  return local.state?.age === undefined || local.state.age > (state?.age ?? 0);
}

/** Saves in local storage until the database works again. */
function saveForNow(saving: Saving<SaveOutcome>): SaveOutcome {
  const outcome = saveLocally(saving);
  return outcome.kind === 'saved' ? { ...outcome, isForgettable: true } : outcome;
}

function saveLocally({ answer, store }: Saving<SaveOutcome>): SaveOutcome {
  if (store) writeLocalCopy(store);
  return answer;
}
