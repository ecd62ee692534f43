import { AsyncLocalStorage } from 'node:async_hooks';
import { afterAll, vi } from 'vitest';
import { Databases } from './databases.ts';
import { Due, type SimulatedTime } from './simulated-time.ts';
import { Channel, workersIn } from './workers.ts';

// Whole browsers in one process. Code that runs in a simulated tab finds that tab's storage, locks, channels, timers
// and clock under their usual names, even after it has waited for something.

const current = new AsyncLocalStorage<Tab>();
const real = { Date, setTimeout, clearTimeout, setImmediate, fetch, random: Math.random };

/**
 * When time in the tabs started, and how many times faster than here it passes. With `time`, the tabs have a simulated
 * time instead.
 */
let started = real.Date.now();
let speed = 1;
let time: SimulatedTime | undefined;

/** Does something that a browser does a little later. Things in the same line happen one after the other. */
function soon(line: string, ms: number, work: () => void): void {
  if (time) time.inLine(line, time.some(ms), work);
  else real.setTimeout(work);
}

function tabNow(): Tab {
  const tab = current.getStore();
  if (!tab) throw new Error('This only works while the code of a simulated tab is running.');
  return tab;
}

type Lock = { name: string; tab: Tab; run: () => void };

/** A browser writes small storage to the disk some seconds after it has changed. */
const writeDownMs = 5_000;
let browsers = 0;

/** A simulated browser: the storage that its tabs share, and a clock that may be wrong. */
export class Browser {
  readonly name = `browser ${++browsers}`;
  readonly clockError: number;
  readonly stored = new Map<string, string>();
  /** The part of `stored` that has been written to the disk. */
  #written = new Map<string, string>();
  #isWriting = false;
  /** How many times it was killed. */
  kills = 0;
  readonly tabs = new Set<Tab>();
  readonly databases = new Databases();
  /** How many characters a stored value may have. */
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
        if (tab.closed) return;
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
    if (!next) return;
    this.#waiting = this.#waiting.filter((lock) => lock !== next);
    this.#held.set(name, next.tab);
    if (time) soon(`${this.name} ${name}`, 2, next.run);
    else next.run();
  }

  /** Releases everything that a closed tab held or waited for. */
  forget(tab: Tab): void {
    this.tabs.delete(tab);
    this.databases.forget(tab);
    this.#waiting = this.#waiting.filter((lock) => lock.tab !== tab);
    for (const [name, holder] of [...this.#held]) if (holder === tab) this.#release(name, tab);
  }

  /** Has to be called after each change of `stored`. */
  noteStored(): void {
    if (!time || this.#isWriting) return;
    this.#isWriting = true;
    time.after(writeDownMs, () => {
      this.#isWriting = false;
      this.#written = new Map(this.stored);
    });
  }

  /** Makes everything that waits for the disk wait for some time. */
  stall(ms: number): void {
    time?.inLine(`disk of ${this.name}`, ms, () => {});
  }

  /**
   * Kills the browser with all its tabs. When it is started again, everything is lost that was not written to the disk.
   */
  kill(written: ReadonlyMap<string, string> = this.#written): void {
    const all = [...this.tabs];
    this.kills++;
    this.databases.kill();
    for (const tab of all) tab.close({ crash: true });
    this.stored.clear();
    for (const [key, value] of written) this.stored.set(key, value);
  }
}

let tabs = 0;
const allTabs = new Set<Tab>();
// Their pending timers would not find these globals in the next test file.
afterAll(() => {
  for (const tab of allTabs) tab.close({ crash: true });
});

/** One tab. Events are dispatched to it as to a window. */
export class Tab extends EventTarget {
  readonly name = `tab ${++tabs}`;
  readonly browser: Browser;
  readonly session = new Map<string, string>();
  readonly workers: Tab[] = [];
  closed = false;
  isHidden = false;

  /**
   * The small storage as this tab sees it. Tabs are separate processes, so a change in another tab arrives a moment
   * later. In real time, all tabs see a change at once.
   */
  readonly stored: Map<string, string>;
  /** How many changes of each key this tab has made that others have not heard of yet. */
  readonly #unheard = new Map<string, number>();

  constructor(browser: Browser) {
    super();
    this.browser = browser;
    this.stored = time ? new Map(browser.stored) : browser.stored;
    browser.tabs.add(this);
    allTabs.add(this);
  }

  /** Runs code in this tab. */
  run<Result>(work: () => Result): Result {
    return current.run(this, work);
  }

  /** Dispatches an event to the tab's own listeners a little later, as browsers do. */
  send(event: Event): void {
    soon(`${this.name} ${event.type}`, 5, () => {
      if (!this.closed) this.run(() => this.dispatchEvent(event));
    });
  }

  /** Changes the small storage. */
  store(key: string, value: string | undefined): void {
    const { browser } = this;
    const tell = () => {
      for (const tab of browser.tabs) if (tab !== this) tab.#hear(key, value);
    };
    put(this.stored, key, value);
    if (!time) {
      tell();
      return;
    }
    const { kills } = browser;
    this.#unheard.set(key, (this.#unheard.get(key) ?? 0) + 1);
    soon(`storage of ${browser.name}`, 2, () => {
      if (kills !== browser.kills) return;
      put(browser.stored, key, value);
      browser.noteStored();
      this.#unheard.set(key, (this.#unheard.get(key) ?? 0) - 1);
      tell();
    });
  }

  #hear(key: string, value: string | undefined): void {
    soon(`storage to ${this.name}`, 2, () => {
      if (this.closed) return;
      // If this tab has changed the key itself meanwhile, its own change comes later and stays.
      if (time && !this.#unheard.get(key)) put(this.stored, key, value);
      this.run(() => this.dispatchEvent(Object.assign(new Event('storage'), { key })));
    });
  }

  /** Hides this tab behind another one, or brings it to the front. */
  setHidden(isHidden: boolean): void {
    this.isHidden = isHidden;
    this.run(() => this.dispatchEvent(new Event('visibilitychange')));
  }

  /** Tells the tab that it is closed. It can go on for a moment. */
  leave(): void {
    this.run(() => this.dispatchEvent(new Event('pagehide')));
  }

  /** Closes the tab as a person does or, with `crash`, without any event. */
  close({ crash = false } = {}): void {
    if (!crash) this.leave();
    this.closed = true;
    this.browser.forget(this);
    for (const worker of this.workers) worker.close({ crash: true });
  }

  /** Opens a scope for a worker. Other tabs don't see it as a tab, and it ends with this one. */
  openWorker(): Tab {
    const worker = new Tab(this.browser);
    this.browser.tabs.delete(worker);
    this.workers.push(worker);
    return worker;
  }
}

const put = (entries: Map<string, string>, key: string, value: string | undefined) =>
  value === undefined ? entries.delete(key) : entries.set(key, value);

function storageOf(
  entries: () => Map<string, string>,
  change: (key: string, value: string | undefined) => void = (key, value) => {
    put(entries(), key, value);
  },
) {
  return {
    get length() {
      return entries().size;
    },
    key: (index: number) => [...entries().keys()][index] ?? null,
    getItem: (key: string) => entries().get(key) ?? null,
    setItem(key: string, value: string) {
      if (tabNow().closed) return;
      if (value.length > tabNow().browser.room) throw new Error('Storage is full.');
      change(key, value);
    },
    removeItem(key: string) {
      if (!tabNow().closed && entries().has(key)) change(key, undefined);
    },
  };
}

class TabDate extends real.Date {
  constructor(...given: []) {
    if (given.length === 0) super(TabDate.now());
    else super(...given);
  }

  static override now(): number {
    const tab = current.getStore();
    if (tab && time) return Math.floor(time.now()) + tab.browser.clockError;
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

/** Settles like a promise, but never in a tab that was closed meanwhile. */
async function whileOpen<Result>(ask: () => Promise<Result>): Promise<Result> {
  const tab = current.getStore();
  if (tab?.closed) return new Promise(() => {});
  const settled = await ask().then(
    (value) => () => value,
    (error) => () => {
      throw error;
    },
  );
  if (tab?.closed) await new Promise(() => {});
  return settled();
}

/** How long a request or its answer takes, at most, in milliseconds. */
const travelMs = 150;

async function fetchInTime(
  simulated: SimulatedTime,
  ...request: Parameters<typeof fetch>
): Promise<Response> {
  await simulated.sleep(simulated.some(travelMs));
  const answer = await simulated.outside(fetchWhole(...request));
  await simulated.sleep(simulated.some(travelMs));
  return answer;
}

async function fetchWhole(...request: Parameters<typeof fetch>): Promise<Response> {
  // This runs outside the tab, because Node's own network code must not get the tab's timers.
  return current.exit(async () => {
    const answer = await real.fetch(...request);
    const text = await answer.text();
    return new Response(text || null, { status: answer.status, headers: answer.headers });
  });
}

afterAll(() => {
  time = undefined;
  Math.random = real.random;
});

/** Stops simulated time until some work is done that is not part of the simulation. */
function outside<Result>(work: Promise<Result>): Promise<Result> {
  return time ? time.outside(work) : work;
}

function timer(work: (...given: unknown[]) => void, delay = 0, ...given: unknown[]): unknown {
  const tab = current.getStore();
  if (!tab) return real.setTimeout(work, delay, ...given);
  const run = () => !tab.closed && tab.run(() => work(...given));
  return time ? time.after(delay, run) : real.setTimeout(run, delay / speed);
}

function cancel(handle: unknown): void {
  if (handle instanceof Due) handle.isOff = true;
  else real.clearTimeout(handle as NodeJS.Timeout);
}

function repeat(work: () => void, delay: number): unknown {
  return timer(() => {
    work();
    repeat(work, delay);
  }, delay);
}

/**
 * Installs the globals of simulated browsers until the end of the test file. Time in them passes `passing` times as
 * fast as here, or is a simulated time.
 */
export function openBrowsers(passing: number | SimulatedTime = 1): void {
  started = real.Date.now();
  speed = typeof passing === 'number' ? passing : 1;
  time = typeof passing === 'number' ? undefined : passing;
  const listen = (type: string, listener: EventListener) => tabNow().addEventListener(type, listener);
  const globals = {
    Date: TabDate,
    // Nobody can set this clock.
    performance: { now: () => TabDate.now() - (current.getStore()?.browser.clockError ?? 0) },
    BroadcastChannel: TabChannel,
    MessageChannel: Channel,
    Worker: workersIn(tabNow, () => tabNow().openWorker(), outside),
    setTimeout: timer,
    clearTimeout: cancel,
    setInterval: repeat,
    addEventListener: listen,
    dispatchEvent: (event: Event) => tabNow().dispatchEvent(event),
    document: {
      get visibilityState() {
        return tabNow().isHidden ? 'hidden' : 'visible';
      },
      addEventListener: listen,
    },
    localStorage: storageOf(
      () => tabNow().stored,
      (key, value) => tabNow().store(key, value),
    ),
    sessionStorage: storageOf(() => tabNow().session),
    indexedDB: {
      open: (name: string, version: number) => tabNow().browser.databases.open(tabNow(), name, version),
    },
    navigator: {
      locks: {
        request: (name: string, ...given: [...unknown[], () => Promise<unknown>]) =>
          tabNow().browser.lock(tabNow(), name, given.at(-1) as () => Promise<unknown>),
      },
    },
    fetch: (...request: Parameters<typeof fetch>) =>
      whileOpen(() => (time && current.getStore() ? fetchInTime(time, ...request) : fetchWhole(...request))),
  };
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
  if (!time) return;
  const simulated = time;
  Math.random = () => (current.getStore() ? simulated.random() : real.random());
  vi.stubGlobal('setImmediate', (work: () => void) => {
    const tab = current.getStore();
    return tab ? soon(`disk of ${tab.browser.name}`, 3, () => tab.run(work)) : real.setImmediate(work);
  });
}
