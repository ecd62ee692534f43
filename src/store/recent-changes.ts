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
/** The longest text that is kept there. It takes a tenth of the room, which is needed for what has no other place. */
const longestClosing = 500_000;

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
  /** Counts what the tab has written. Missing when an older build has written it. */
  turn?: number;
  parts: RecentPart[];
}

/** The unsaved changes of a tab that is gone. */
export interface LeftOver {
  tab: string;
  /** The changes as they are stored, in the database and in local storage. */
  texts: readonly (string | undefined)[];
  /** The later ones of both. */
  recent: RecentChanges;
}

/** The storage in which the tabs of one browser keep their recent changes, one text per tab. */
export interface RecentPlace {
  /** Starts writing and does not wait for the end. If the text is undefined, the key is removed. */
  write(tab: string, text: string | undefined): void;
  readAll(): Promise<ReadonlyMap<string, string>>;
  /** Removes the text of each tab, unless it is none of those given. */
  removeSame(known: ReadonlyMap<string, LeftOver['texts']>): Promise<void>;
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
  #turn = 0;

  constructor(place: RecentPlace, tab: string, nameOfPlan: () => string | undefined) {
    this.#place = place;
    this.#tab = tab;
    this.#nameOfPlan = nameOfPlan;
  }

  /** Stores what no save has brought to the device yet, replacing what was stored here before. Never throws. */
  keep(parts: RecentPart[]): void {
    if (parts.length === 0 && this.#text === undefined) return;
    const planId = this.#nameOfPlan();
    const recent: RecentChanges = {
      ...(planId && { planId }),
      version: schemaVersion,
      turn: ++this.#turn,
      parts,
    };
    try {
      this.#text = parts.length === 0 ? undefined : JSON.stringify(recent);
      this.#place.write(this.#tab, this.#text);
    } catch {
      // The save that follows in a moment stores the changes, or reports that it can't.
    }
    if (this.#text === undefined) removeStoredKey(closingPrefix + this.#tab);
  }

  /** Stores the changes in local storage as well, until all of them are saved. */
  keepForClosing(): void {
    if (this.#text === undefined || this.#text.length > longestClosing) return;
    writeStoredText(closingPrefix + this.#tab, this.#text);
  }

  /** What other tabs have changed in this tab's plan and not saved. What this build can't read stays where it is. */
  async leftOvers(): Promise<LeftOver[]> {
    const stored = await this.#place.readAll().catch(() => new Map<string, string>());
    const closing = storedKeys(closingPrefix).map((key) => key.slice(closingPrefix.length));
    const tabs = new Set([...stored.keys(), ...closing]);
    tabs.delete(this.#tab);
    return [...tabs].flatMap((tab) => {
      const texts = [stored.get(tab), readStoredText(closingPrefix + tab)];
      const recent = latestIn(texts);
      return recent && recent.planId === this.#nameOfPlan() ? [{ tab, texts, recent }] : [];
    });
  }

  /** Removes changes of other tabs that are now part of the saved plan, unless their tab has written more since. */
  async drop(leftOvers: readonly LeftOver[]): Promise<void> {
    if (leftOvers.length === 0) return;
    for (const { tab, texts } of leftOvers) {
      const key = closingPrefix + tab;
      if (texts.includes(readStoredText(key))) removeStoredKey(key);
    }
    await this.#place.removeSame(new Map(leftOvers.map(({ tab, texts }) => [tab, texts]))).catch(() => {});
  }

  /** Removes the unsaved changes of all tabs and of all plans, when a person leaves this device. */
  async forget(): Promise<void> {
    this.#text = undefined;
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

/**
 * Either text can lack the latest changes: that in the database if its tab was closed, that in local storage if the
 * tab went on after it was hidden, or if there was no room for more.
 */
function latestIn(texts: LeftOver['texts']): RecentChanges | undefined {
  const found = texts.flatMap((text) => readRecent(text) ?? []);
  return found.sort((one, other) => (other.turn ?? 0) - (one.turn ?? 0))[0];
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

  async removeSame(known: ReadonlyMap<string, LeftOver['texts']>): Promise<void> {
    await this.#change((texts) =>
      eachText(texts, (cursor) => {
        if (known.get(String(cursor.key))?.includes(cursor.value)) cursor.delete();
      }),
    );
  }

  async clear(): Promise<void> {
    this.#waiting.clear();
    await this.#change((texts) => texts.clear());
  }
}
