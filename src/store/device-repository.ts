import type { PlanDocument } from '#plan/document/plan-document.ts';
import { changeTexts, openPlanDatabase, readText } from './plan-database.ts';
import {
  because,
  type LoadResult,
  type PlanRepository,
  parseStoredPlan,
  type SaveName,
} from './repository.ts';

const planKey = 'orvane.data.v1';
/** Present while the copy in local storage is newer than the one in the database. */
const localMarkerKey = `${planKey}.inLocalStorage`;
const databaseFlagKey = `${planKey}.inDatabase`;
const keptCopyPrefix = `${planKey}.kept.`;

const databaseKey = 'data';
/** Beside the plan: the number of the last save of each tab that went into it, the latest tab last. */
const savesKey = 'saves';
const keptSaves = 50;
const asideKey = () => `unreadable.${Date.now()}`;

/** Does something with local storage that may fail without harm. */
function tryLocally(work: () => void): void {
  try {
    work();
  } catch {
    // Storage is full or switched off.
  }
}

function hasLocalPlan(): boolean {
  try {
    return localStorage.getItem(localMarkerKey) !== null && localStorage.getItem(planKey) !== null;
  } catch {
    return false;
  }
}

/**
 * Whether the database holds the plan: "yes" after a good save, "no" when the person chose to go on without it.
 *
 * A database that can't be read looks like a first visit otherwise, and the new plan would take the place of the
 * real one.
 */
function databaseFlag(): string | null {
  try {
    return localStorage.getItem(databaseFlagKey);
  } catch {
    return null;
  }
}

/** Writes the plan to local storage, at the cost of the copies that account sync has kept there. */
function writeLocally(text: string): void {
  const marker = localStorage.getItem(localMarkerKey);
  const write = () => {
    localStorage.setItem(localMarkerKey, new Date().toISOString());
    localStorage.setItem(planKey, text);
  };
  try {
    try {
      write();
    } catch (error) {
      const kept = Object.keys(localStorage).filter((key) => key.startsWith(keptCopyPrefix));
      if (kept.length === 0) throw error;
      for (const key of kept) localStorage.removeItem(key);
      write();
    }
  } catch (error) {
    // Whatever older copy lies there must not pass for the newest.
    if (marker === null) tryLocally(() => localStorage.removeItem(localMarkerKey));
    throw error;
  }
}

type SaveNumbers = Record<string, number>;

function readSaves(text: string | undefined): SaveNumbers {
  try {
    return JSON.parse(text ?? '{}');
  } catch {
    return {};
  }
}

function noteSave(texts: IDBObjectStore, { tab, number }: SaveName): void {
  const known = texts.get(savesKey);
  known.onsuccess = () => {
    const { [tab]: _, ...others } = readSaves(known.result);
    const saves = [...Object.entries(others).slice(1 - keptSaves), [tab, number]];
    texts.put(JSON.stringify(Object.fromEntries(saves)), savesKey);
  };
}

/** Keeps the plan in the browser's database, and in local storage while that fails. */
export class DeviceRepository implements PlanRepository {
  #opening: Promise<IDBDatabase | undefined> | undefined;
  /** Where saves go; none until it was read from, and none again once it has failed. */
  #database: IDBDatabase | undefined;
  #tidied = false;
  // Saves may overlap: what an older one still does must not undo a newer one.
  #started = 0;
  #newestLocal = 0;

  #open(): Promise<IDBDatabase | undefined> {
    this.#opening ??= openPlanDatabase();
    return this.#opening;
  }

  async load(): Promise<LoadResult> {
    const database = await this.#open();
    let readFailed = false;
    if (database) {
      try {
        const text = hasLocalPlan() ? undefined : await readText(database, databaseKey);
        this.#database = database;
        if (text !== undefined) return await this.#withSaves(parseStoredPlan(text), database);
      } catch {
        readFailed = true;
      }
    }
    let local: string | null;
    try {
      local = localStorage.getItem(planKey);
    } catch (error) {
      return { kind: 'unreadable', reason: `storage could not be read${because(error)}` };
    }
    if (local === null) {
      const flag = databaseFlag();
      return flag === 'yes' || (readFailed && flag !== 'no')
        ? { kind: 'unreadable', reason: 'storage could not be read' }
        : { kind: 'empty' };
    }
    const result = parseStoredPlan(local);
    if (result.kind === 'data') await this.#moveIntoDatabase(local);
    return result;
  }

  async #withSaves(found: LoadResult, database: IDBDatabase): Promise<LoadResult> {
    const saves = await readText(database, savesKey);
    return found.kind === 'data' && saves !== undefined ? { ...found, saves: readSaves(saves) } : found;
  }

  async #moveIntoDatabase(text: string): Promise<void> {
    if (!this.#database) return;
    try {
      await changeTexts(this.#database, (texts) => {
        const stored = texts.get(databaseKey);
        stored.onsuccess = () => {
          const old = stored.result;
          if (old !== undefined && old !== text) texts.put(old, asideKey());
          texts.put(text, databaseKey);
        };
      });
      this.#tidyLocalStorage();
    } catch {
      this.#database = undefined;
    }
  }

  /** Notes that the plan lies in the database, and removes the copy that it has outlived. */
  #tidyLocalStorage(): void {
    this.#tidied = true;
    tryLocally(() => {
      localStorage.removeItem(planKey);
      localStorage.removeItem(localMarkerKey);
      localStorage.setItem(databaseFlagKey, 'yes');
    });
  }

  async save(plan: PlanDocument, text: string = JSON.stringify(plan), name?: SaveName): Promise<void> {
    await this.#write(text, name);
  }

  saveSync(
    plan: PlanDocument,
    text: string = JSON.stringify(plan),
    name?: SaveName,
  ): Promise<void> | undefined {
    if (this.#database) return this.#write(text, name);
    this.#writeLocally(text, ++this.#started);
    return undefined;
  }

  async #write(text: string, name: SaveName | undefined): Promise<void> {
    const number = ++this.#started;
    if (this.#database) {
      try {
        await changeTexts(this.#database, (texts) => {
          texts.put(text, databaseKey);
          if (name) noteSave(texts, name);
        });
        if (!this.#tidied && number > this.#newestLocal) this.#tidyLocalStorage();
        return;
      } catch {
        this.#database = undefined;
      }
    }
    this.#writeLocally(text, number);
  }

  #writeLocally(text: string, number: number): void {
    if (number < this.#newestLocal) return;
    writeLocally(text);
    this.#newestLocal = number;
  }

  async clear(): Promise<void> {
    this.#tidied = false;
    const database = this.#database ?? (await this.#open());
    if (database) {
      await changeTexts(database, (texts) => {
        texts.delete(databaseKey);
        texts.delete(savesKey);
      }).catch(() => {});
    }
    tryLocally(() => {
      for (const key of [planKey, localMarkerKey, databaseFlagKey]) localStorage.removeItem(key);
    });
  }

  async quarantine(raw: string | undefined): Promise<void> {
    if (raw === undefined) {
      tryLocally(() => localStorage.setItem(databaseFlagKey, 'no'));
      return;
    }
    const database = this.#database ?? (await this.#open());
    try {
      if (database && (await readText(database, databaseKey)) === raw) {
        await changeTexts(database, (texts) => {
          texts.put(raw, asideKey());
          texts.delete(databaseKey);
        });
        tryLocally(() => localStorage.removeItem(databaseFlagKey));
        return;
      }
    } catch {
      return;
    }
    tryLocally(() => {
      // First, because there may be no room for two of them.
      localStorage.removeItem(planKey);
      try {
        localStorage.setItem(`${planKey}.unreadable.${Date.now()}`, raw);
      } catch {
        localStorage.setItem(planKey, raw);
      }
    });
  }
}
