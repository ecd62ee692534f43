import type { AccountSync } from '#cloud/engines.ts';
import { cutText } from '#foundation/text.ts';
import { randomId } from '#plan/document/ids.ts';
import { setEventLogSink, type UsageProperties, type UsageSubject } from '#plan/document/usage-hooks.ts';

/** The fields of an event that are sent, with the names that the event log uses. */
interface LoggedEvent {
  at: string;
  name: string;
  /** The platform, or the channel through which the event came. */
  source: string;
  device?: string;
  object_type?: string;
  object_id?: string;
  props?: Record<string, unknown>;
}

/** An event that is stored on the device until it is sent. */
interface WaitingEvent extends LoggedEvent {
  /** A unique key, also across tabs. */
  k: string;
  /** The id of the account. */
  u: string;
}

/** The most events that are stored. The oldest are dropped first. */
export const usageEventsMax = 2000;
/** The most events in one request. */
export const usageBatchSize = 500;

const storageKey = 'orvane.events.v1';
const lockName = 'orvane.events';
const longestText = 80;
const awayMs = 30 * 60_000;

/** Options for an event queue. */
export interface UsageQueueOptions {
  /** Sends events to the log. Throws if that fails. */
  send(rows: readonly LoggedEvent[]): Promise<unknown>;
  /** The id of the signed-in account, if there is one. */
  user(): string | null | undefined;
  device(): string | null | undefined;
  platform: 'android' | 'web';
  /** Storage that all tabs share. Without it, events wait only in this tab. */
  storage: Storage | undefined;
}

/**
 * The events that wait to be sent. All tabs share one list in the storage. Each tab reads it again before writing, and
 * only one tab sends at a time.
 */
export class UsageEventQueue {
  readonly #options: UsageQueueOptions;
  #rows: WaitingEvent[];
  /** Events of this tab that aren't in the storage yet. */
  #added: WaitingEvent[] = [];
  #isSaveDue = false;
  #isBusy = false;
  /** Set if the backend has no event log. */
  #isOff = false;

  constructor(options: UsageQueueOptions) {
    this.#options = options;
    this.#rows = this.#stored() ?? [];
  }

  /** The number of waiting events. */
  get pending(): number {
    return this.#rows.length;
  }

  /** Adds an event for the signed-in account. */
  add(name: string, props: UsageProperties = {}, subject?: UsageSubject): void {
    const { user, device, platform } = this.#options;
    const userId = user();
    if (!userId) return;
    const { via, ...others } = props;
    const deviceId = device();
    const entries = Object.entries(others).map(([key, value]) => [
      key,
      typeof value === 'string' ? cutText(value, longestText) : value,
    ]);
    const row: WaitingEvent = {
      k: newKey(),
      u: userId,
      at: new Date().toISOString(),
      name,
      source: via === undefined ? platform : String(via),
      ...(deviceId && { device: deviceId }),
      ...(subject && { object_type: subject.type, object_id: subject.id }),
      ...(entries.length > 0 && { props: Object.fromEntries(entries) }),
    };
    this.#rows.push(row);
    this.#added.push(row);
    this.#trim();
    if (this.#isSaveDue) return;
    // A single change can cause hundreds of events. They are stored together, but still before any other event handler
    // runs.
    this.#isSaveDue = true;
    queueMicrotask(() => this.save());
  }

  /** Stores the waiting events. */
  save(): void {
    this.#isSaveDue = false;
    this.#change((rows) => rows);
  }

  /** Sends the waiting events. */
  async flush(): Promise<void> {
    if (this.#isBusy || this.#isOff || !this.#options.user()) return;
    this.#isBusy = true;
    try {
      const locks = this.#options.storage && navigator.locks;
      // If another tab is already sending, it includes these events.
      if (locks) await locks.request(lockName, { ifAvailable: true }, (lock) => lock && this.#sendAll());
      else await this.#sendAll();
    } catch (error) {
      this.#isOff = /log_events|PGRST202|could not find the function/i.test(String(error));
    } finally {
      this.#isBusy = false;
    }
  }

  async #sendAll(): Promise<void> {
    const userId = this.#options.user();
    this.#change((rows) => rows.filter((row) => row.u === userId));
    while (this.#rows.length > 0 && this.#options.user() === userId) {
      const batch = this.#rows.slice(0, usageBatchSize);
      await this.#options.send(batch.map(({ k: _key, u: _user, ...event }) => event));
      const sent = new Set(batch.map((row) => row.k));
      this.#change((rows) => rows.filter((row) => !sent.has(row.k)));
    }
  }

  /** Changes the shared list of waiting events. */
  #change(next: (rows: WaitingEvent[]) => WaitingEvent[]): void {
    const stored = this.#stored();
    const known = new Set(stored?.map((row) => row.k));
    this.#rows = next(stored ? [...stored, ...this.#added.filter((row) => !known.has(row.k))] : this.#rows);
    this.#trim();
    try {
      this.#options.storage?.setItem(storageKey, JSON.stringify(this.#rows));
      this.#added = [];
    } catch {
      // The storage is full or blocked, so this tab keeps its own events in memory.
      const left = new Set(this.#rows);
      this.#added = this.#added.filter((row) => left.has(row));
    }
  }

  #trim(): void {
    if (this.#rows.length > usageEventsMax) this.#rows = this.#rows.slice(-usageEventsMax);
  }

  /** The stored events of all tabs. Undefined if they can't be read. */
  #stored(): WaitingEvent[] | undefined {
    const { storage } = this.#options;
    if (!storage) return undefined;
    try {
      const rows: unknown = JSON.parse(storage.getItem(storageKey) ?? '[]');
      // Earlier versions stored events without a key.
      return Array.isArray(rows) ? rows.slice(-usageEventsMax).map((row) => ({ k: newKey(), ...row })) : [];
    } catch {
      return undefined;
    }
  }
}

const newKey = () => randomId('u');

function localStorageIfOpen(): Storage | undefined {
  try {
    return localStorage;
  } catch {
    return undefined;
  }
}

/** Calls a function each time the person returns to the page after a long absence. */
export function onLongReturn(returned: () => void): void {
  let hiddenAt: number | undefined;
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') hiddenAt = Date.now();
    else if (hiddenAt !== undefined) {
      if (Date.now() - hiddenAt >= awayMs) returned();
      hiddenAt = undefined;
    }
  });
}

let queue: UsageEventQueue | undefined;

/** Starts the queue that sends events to the log of the account. There is one for the page. */
export function startUsageEvents(
  sync: Pick<AccountSync, 'userId' | 'storedUserId' | 'deviceId' | 'accessToken' | 'rest'>,
  platform: UsageQueueOptions['platform'],
): UsageEventQueue {
  if (queue) return queue;
  const started = new UsageEventQueue({
    async send(rows) {
      // Without a signed-in person, the backend would answer just as if the events were stored.
      if (!(await sync.accessToken())) throw new Error('signed out');
      await sync.rest('POST', 'rpc/log_events', { p_rows: rows });
    },
    user: () => sync.userId ?? sync.storedUserId,
    device: () => sync.deviceId,
    platform,
    storage: localStorageIfOpen(),
  });
  queue = started;
  setEventLogSink((name, props, subject) => started.add(name, props, subject));
  started.add('app_opened');
  onLongReturn(() => started.add('app_opened'));
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') void started.flush();
  });
  setInterval(() => void started.flush(), 60_000);
  setTimeout(() => void started.flush(), 5_000);
  return started;
}
