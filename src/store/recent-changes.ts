import type { IsoTime } from '#foundation/basic-types.ts';
import { readStoredText, removeStoredKey, storedKeys, writeStoredText } from '#foundation/device-storage.ts';
import { schemaVersion } from '#plan/document/plan-constants.ts';
import type { PlanChanges } from '#plan/sync/plan-changes.ts';
import { changeTexts, changeTextsAtOnce, eachText, openTexts } from './plan-database.ts';

// Writing the whole plan takes too long for a page that is about to close. So every tab writes what it has changed
// since its last save to a small database at once, under a key of its own. The next start takes in what is left there.
// When a tab is closed, browsers can drop what it has just begun to write to a database, but not what it has written to
// local storage. So a tab that may be about to close writes its changes there as well.

/** The start of the keys in local storage for the recent changes of tabs that may be about to close. */
const closingPrefix = 'orvane.recent.';

/** Changes that one save of a tab brings to the device. */
export interface RecentPart {
  /** The number of that save among the saves of the tab. */
  save: number;
  /** When they were written down, or saved. */
  at: IsoTime;
  changes: PlanChanges;
}

/** What a tab has changed and not yet saved on the device. */
export interface RecentChanges {
  /** The plan that was changed, by the name it has on this device. */
  planId?: string;
  /** The schema of the plan. */
  version: number;
  parts: RecentPart[];
}

/** The unsaved changes of a tab that is gone. */
export interface LeftOver {
  tab: string;
  /** The changes as they are stored in the database. */
  text: string | undefined;
  /** The changes as they are stored in local storage. */
  closingText: string | undefined;
  /** The later ones of both. */
  recent: RecentChanges;
}

/** The storage in which the tabs of one browser keep their recent changes, one text per tab. */
export interface RecentPlace {
  /** Starts writing and does not wait for the end. If the text is undefined, the key is removed. */
  write(tab: string, text: string | undefined): void;
  readAll(): Promise<ReadonlyMap<string, string>>;
  /** Removes the texts that have not changed since they were read. */
  removeSame(texts: ReadonlyMap<string, string | undefined>): Promise<void>;
  clear(): Promise<void>;
}

/** The recent changes of this tab, and what others have left. */
export class RecentList {
  readonly #place: RecentPlace;
  readonly #tab: string;
  /** Gives the name that this tab's plan has on the device. */
  readonly #nameOfPlan: () => string | undefined;
  /** What is stored of this tab. */
  #text: string | undefined;
  /** Whether the tab may be about to close. */
  #isClosing = false;

  constructor(place: RecentPlace, tab: string, nameOfPlan: () => string | undefined) {
    this.#place = place;
    this.#tab = tab;
    this.#nameOfPlan = nameOfPlan;
  }

  /** Stores what no save has brought to the device yet, replacing what was stored here before. Never throws. */
  keep(parts: RecentPart[]): void {
    if (parts.length === 0 && this.#text === undefined) return;
    const planId = this.#nameOfPlan();
    const recent: RecentChanges = { ...(planId && { planId }), version: schemaVersion, parts };
    try {
      this.#text = parts.length === 0 ? undefined : JSON.stringify(recent);
      this.#place.write(this.#tab, this.#text);
    } catch {
      // The save that follows in a moment stores the changes, or reports that it can't.
    }
    // A tab can go on for a moment after it was told that it is closed.
    if (this.#isClosing) this.keepForClosing();
  }

  /** Stores the changes in local storage as well, from now on until all of them are saved. */
  keepForClosing(): void {
    const key = closingPrefix + this.#tab;
    if (this.#text === undefined) removeStoredKey(key);
    else writeStoredText(key, this.#text);
    this.#isClosing = this.#text !== undefined;
  }

  /** What other tabs have changed in this tab's plan and not saved. What this build can't read stays where it is. */
  async leftOvers(): Promise<LeftOver[]> {
    const stored = await this.#place.readAll().catch(() => new Map<string, string>());
    const closing = storedKeys(closingPrefix).map((key) => key.slice(closingPrefix.length));
    const tabs = new Set([...stored.keys(), ...closing]);
    tabs.delete(this.#tab);
    return [...tabs].flatMap((tab) => {
      const [text, closingText] = [stored.get(tab), readStoredText(closingPrefix + tab)];
      const recent = laterOf(readRecent(text), readRecent(closingText));
      return recent && recent.planId === this.#nameOfPlan() ? [{ tab, text, closingText, recent }] : [];
    });
  }

  /** Removes changes of other tabs that are now part of the saved plan, unless their tab has written more since. */
  async drop(leftOvers: readonly LeftOver[]): Promise<void> {
    if (leftOvers.length === 0) return;
    for (const { tab, closingText } of leftOvers) {
      const key = closingPrefix + tab;
      if (readStoredText(key) === closingText) removeStoredKey(key);
    }
    await this.#place.removeSame(new Map(leftOvers.map(({ tab, text }) => [tab, text]))).catch(() => {});
  }

  /** Removes the unsaved changes of all tabs and of all plans, when a person leaves this device. */
  async forget(): Promise<void> {
    for (const key of storedKeys(closingPrefix)) removeStoredKey(key);
    await this.#place.clear().catch(() => {});
  }
}

function readRecent(text = ''): RecentChanges | undefined {
  try {
    const recent: RecentChanges = JSON.parse(text);
    return recent.version <= schemaVersion && Array.isArray(recent.parts) ? recent : undefined;
  } catch {
    return undefined;
  }
}

/** Either can lack the latest changes: the database after closing a tab, and local storage after killing the browser. */
function laterOf(one?: RecentChanges, other?: RecentChanges): RecentChanges | undefined {
  const lastSave = (recent?: RecentChanges) => recent?.parts.at(-1)?.save ?? 0;
  return lastSave(one) > lastSave(other) ? one : other;
}

/** Keeps recent changes in a separate database, so that no write of a whole plan can hold them up. */
export class RecentDatabase implements RecentPlace {
  readonly #name: string;
  #database: IDBDatabase | undefined;
  #opening: Promise<void> | undefined;
  /** What could not be written yet. */
  readonly #waiting = new Map<string, string | undefined>();

  constructor(name = 'orvane.recent') {
    this.#name = name;
    void this.#open();
  }

  #open(): Promise<void> {
    this.#opening ??= openTexts(this.#name).then((database) => {
      this.#opening = undefined;
      this.#database = database;
      this.#writeWaiting();
    });
    return this.#opening;
  }

  write(tab: string, text: string | undefined): void {
    this.#waiting.set(tab, text);
    if (this.#database) this.#writeWaiting();
    else void this.#open();
  }

  #writeWaiting(): void {
    if (!this.#database || this.#waiting.size === 0) return;
    try {
      changeTextsAtOnce(this.#database, (texts) => {
        for (const [tab, text] of this.#waiting)
          text === undefined ? texts.delete(tab) : texts.put(text, tab);
      });
      this.#waiting.clear();
    } catch {
      // The browser has closed the connection.
      this.#database = undefined;
      void this.#open();
    }
  }

  async #change(change: (texts: IDBObjectStore) => void): Promise<void> {
    if (!this.#database) await this.#open();
    if (this.#database) await changeTexts(this.#database, change);
  }

  async readAll(): Promise<ReadonlyMap<string, string>> {
    const found = new Map<string, string>();
    await this.#change((texts) => eachText(texts, ({ key, value }) => found.set(String(key), value)));
    return found;
  }

  async removeSame(known: ReadonlyMap<string, string | undefined>): Promise<void> {
    await this.#change((texts) =>
      eachText(texts, (cursor) => {
        if (known.get(String(cursor.key)) === cursor.value) cursor.delete();
      }),
    );
  }

  async clear(): Promise<void> {
    this.#waiting.clear();
    await this.#change((texts) => texts.clear());
  }
}
