import { AsyncLocalStorage } from 'node:async_hooks';
import { IDBFactory } from 'fake-indexeddb';
import { afterAll, vi } from 'vitest';
import type { RecentPlace } from '#store/recent-list.ts';
import { type LoadResult, type PlanRepository, parseStoredPlan } from '#store/repository.ts';
import { type PlanSave, type SaveOutcome, type StoredPlan, saveEither } from '#store/stored-plan.ts';

// Whole browsers in one process. Code that runs in a tab finds that tab's storage, locks, channels, timers and clock
// under their usual names, also after it has waited for something.

const current = new AsyncLocalStorage<Tab>();
const real = { Date, setTimeout, clearTimeout, fetch };

/** Since when, and how many times faster than here, time goes by in tabs. */
let started = real.Date.now();
let speed = 1;

function tabNow(): Tab {
  const tab = current.getStore();
  if (!tab) throw new Error('This runs in no tab.');
  return tab;
}

type Lock = { name: string; tab: Tab; run: () => void };

/** One browser: what its tabs share, and a clock that may be wrong. */
export class Browser {
  readonly clockError: number;
  readonly stored = new Map<string, string>();
  readonly tabs = new Set<Tab>();
  readonly place = new SlowPlace();
  readonly databases = new IDBFactory();
  readonly recent = new SmallPlace();
  /** How many characters storage takes. */
  room = Number.POSITIVE_INFINITY;
  #waiting: Lock[] = [];
  readonly #held = new Map<string, Tab>();

  constructor(clockError = 0) {
    this.clockError = clockError;
  }

  lock<Result>(tab: Tab, name: string, work: () => Promise<Result>): Promise<Result> {
    return new Promise((done, fail) => {
      if (tab.closed) return;
      const run = () => {
        this.#held.set(name, tab);
        tab
          .run(work)
          .then(done, fail)
          .finally(() => this.#release(name, tab));
      };
      this.#waiting.push({ name, tab, run });
      this.#grant(name);
    });
  }

  #release(name: string, tab: Tab): void {
    if (this.#held.get(name) !== tab) return;
    this.#held.delete(name);
    this.#grant(name);
  }

  #grant(name: string): void {
    if (this.#held.has(name)) return;
    const next = this.#waiting.find((lock) => lock.name === name);
    this.#waiting = this.#waiting.filter((lock) => lock !== next);
    next?.run();
  }

  /** Lets go of everything that a closed tab held or waited for. */
  forget(tab: Tab): void {
    this.tabs.delete(tab);
    this.#waiting = this.#waiting.filter((lock) => lock.tab !== tab);
    for (const [name, holder] of [...this.#held]) if (holder === tab) this.#release(name, tab);
  }
}

const allTabs = new Set<Tab>();
// What is still due in them would find nothing of all this in the next test file.
afterAll(() => {
  for (const tab of allTabs) tab.close({ crash: true });
});

/** One tab. It listens as a window does. */
export class Tab extends EventTarget {
  readonly browser: Browser;
  readonly session = new Map<string, string>();
  closed = false;
  isHidden = false;

  constructor(browser: Browser) {
    super();
    this.browser = browser;
    browser.tabs.add(this);
    allTabs.add(this);
  }

  /** Runs code in this tab. */
  run<Result>(work: () => Result): Result {
    return current.run(this, work);
  }

  /** Tells the tab's own listeners, later as browsers do. */
  send(event: Event): void {
    real.setTimeout(() => {
      if (!this.closed) this.run(() => this.dispatchEvent(event));
    });
  }

  /** Puts another tab before this one, or this one before the others. */
  setHidden(isHidden: boolean): void {
    this.isHidden = isHidden;
    this.run(() => this.dispatchEvent(new Event('visibilitychange')));
  }

  /** Closes the tab as a person does, or as a crash does it: without a word. */
  close({ crash = false } = {}): void {
    if (!crash) this.run(() => this.dispatchEvent(new Event('pagehide')));
    this.closed = true;
    this.browser.forget(this);
  }
}

/** Keeps a plan as a database does: after a while, and in the order in which it was asked. */
class SlowPlace implements PlanRepository {
  #stored: StoredPlan | undefined;
  #last: Promise<unknown> = Promise.resolve();

  #do<Result>(work: () => Result): Promise<Result> {
    const next = this.#last.then(() => new Promise((done) => real.setTimeout(done, 1))).then(work);
    this.#last = next;
    return next;
  }

  load(): Promise<LoadResult> {
    return this.#do(() => (this.#stored ? parseStoredPlan(this.#stored) : { kind: 'empty' }));
  }

  async save(save: PlanSave, whole: () => string): Promise<SaveOutcome> {
    if (current.getStore()?.closed) return new Promise(() => {});
    const sent = structuredClone(save);
    return this.#do(() => {
      const { answer, store } = saveEither(this.#stored, sent, whole);
      this.#stored = store ?? this.#stored;
      return answer;
    });
  }

  async clear(): Promise<void> {
    this.#stored = undefined;
  }

  async quarantine(): Promise<void> {
    this.#stored = undefined;
  }
}

/** Keeps the recent changes of a browser's tabs. */
class SmallPlace implements RecentPlace {
  readonly #texts = new Map<string, string>();

  write(tab: string, text: string | undefined): void {
    if (current.getStore()?.closed) return;
    if (text === undefined) this.#texts.delete(tab);
    else this.#texts.set(tab, text);
  }

  async readAll(): Promise<ReadonlyMap<string, string>> {
    return new Map(this.#texts);
  }

  async removeSame(texts: ReadonlyMap<string, string>): Promise<void> {
    for (const [tab, text] of texts) if (this.#texts.get(tab) === text) this.#texts.delete(tab);
  }

  async clear(): Promise<void> {
    this.#texts.clear();
  }
}

function storageOf(entries: () => Map<string, string>, onChange = (_key: string): void => {}) {
  return {
    get length() {
      return entries().size;
    },
    key: (index: number) => [...entries().keys()][index] ?? null,
    getItem: (key: string) => entries().get(key) ?? null,
    setItem(key: string, value: string) {
      if (tabNow().closed) return;
      if (value.length > tabNow().browser.room) throw new Error('Storage is full.');
      entries().set(key, value);
      onChange(key);
    },
    removeItem(key: string) {
      if (!tabNow().closed && entries().delete(key)) onChange(key);
    },
  };
}

function tellOtherTabs(key: string): void {
  for (const tab of tabNow().browser.tabs) {
    if (tab !== tabNow()) tab.send(Object.assign(new Event('storage'), { key }));
  }
}

class TabDate extends real.Date {
  constructor(...given: []) {
    if (given.length === 0) super(TabDate.now());
    else super(...given);
  }

  static override now(): number {
    const tab = current.getStore();
    const now = real.Date.now();
    return tab ? started + (now - started) * speed + tab.browser.clockError : now;
  }
}

class TabChannel extends EventTarget {
  readonly #name: string;
  readonly #tab = tabNow();

  constructor(name: string) {
    super();
    this.#name = name;
    this.#tab.addEventListener(`channel ${name}`, (event) => {
      this.dispatchEvent(new MessageEvent('message', { data: (event as CustomEvent).detail }));
    });
  }

  postMessage(detail: unknown): void {
    if (this.#tab.closed) return;
    for (const tab of this.#tab.browser.tabs) {
      if (tab !== this.#tab)
        tab.send(new CustomEvent(`channel ${this.#name}`, { detail: structuredClone(detail) }));
    }
  }
}

/** Resolves like a promise, but never in a tab that was closed meanwhile. */
async function whileOpen<Result>(promise: Promise<Result>): Promise<Result> {
  const tab = current.getStore();
  const settled = await promise.then(
    (value) => () => value,
    (error) => () => {
      throw error;
    },
  );
  if (tab?.closed) await new Promise(() => {});
  return settled();
}

async function fetchWhole(...request: Parameters<typeof fetch>): Promise<Response> {
  // Outside the tab, whose timers are not for the machinery below.
  const answer = await current.exit(() => real.fetch(...request));
  const text = await answer.text();
  return new Response(text || null, { status: answer.status, headers: answer.headers });
}

/** Puts the browsers' globals in place until the end of the test file. From now on their time goes `times` as fast. */
export function openBrowsers(times = 1): void {
  started = real.Date.now();
  speed = times;
  const timer = (work: (...given: unknown[]) => void, delay = 0, ...given: unknown[]) => {
    const tab = current.getStore();
    return tab
      ? real.setTimeout(() => !tab.closed && work(...given), delay / speed)
      : real.setTimeout(work, delay, ...given);
  };
  const repeat = (work: () => void, delay: number): unknown =>
    timer(() => {
      work();
      repeat(work, delay);
    }, delay);
  const listen = (type: string, listener: EventListener) => tabNow().addEventListener(type, listener);
  const globals = {
    Date: TabDate,
    BroadcastChannel: TabChannel,
    setTimeout: timer,
    setInterval: repeat,
    addEventListener: listen,
    document: {
      get visibilityState() {
        return tabNow().isHidden ? 'hidden' : 'visible';
      },
      addEventListener: listen,
    },
    localStorage: storageOf(() => tabNow().browser.stored, tellOtherTabs),
    sessionStorage: storageOf(() => tabNow().session),
    indexedDB: { open: (name: string, version: number) => tabNow().browser.databases.open(name, version) },
    navigator: {
      locks: {
        request: (name: string, ...given: [...unknown[], () => Promise<unknown>]) =>
          tabNow().browser.lock(tabNow(), name, given.at(-1) as () => Promise<unknown>),
      },
    },
    fetch: (...request: Parameters<typeof fetch>) => whileOpen(fetchWhole(...request)),
  };
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
}
