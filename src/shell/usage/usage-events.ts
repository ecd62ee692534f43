import type { AccountSync } from '#cloud/engines.ts';
import { cutText } from '#foundation/text.ts';
import { randomId } from '#plan/document/ids.ts';
import { setEventLogSink, type UsageProperties, type UsageSubject } from '#plan/document/usage-hooks.ts';

/** The part of an event that is sent to the event log, under the log's own names. */
interface LoggedEvent {
  at: string;
  name: string;
  /** The platform, or what the event came by. */
  source: string;
  device?: string;
  object_type?: string;
  object_id?: string;
  props?: Record<string, unknown>;
}

/** An event that waits on the device. */
interface WaitingEvent extends LoggedEvent {
  /** Tells it from the others, in whichever tab it was raised. */
  k: string;
  /** The account that it belongs to. */
  u: string;
}

/** How many events wait at most; the oldest give way. */
export const usageEventsMax = 2000;
/** How many events are sent at once at most. */
export const usageBatchSize = 500;

const storageKey = 'orvane.events.v1';
const lockName = 'orvane.events';
const longestText = 80;
const awayMs = 30 * 60_000;

/** What a queue of events stands on. */
export interface UsageQueueOptions {
  /** Fails when the events have not reached the log. */
  send(rows: readonly LoggedEvent[]): Promise<unknown>;
  /** The account that uses the application, if one does. */
  user(): string | null | undefined;
  device(): string | null | undefined;
  platform: 'android' | 'web';
  /** Where the events wait for all tabs; without it they wait in this tab alone. */
  storage: Storage | undefined;
}

/**
 * The events on their way to the event log. All tabs keep theirs in one place: each reads anew what is there before
 * it writes, and one sends at a time.
 */
export class UsageEventQueue {
  readonly #options: UsageQueueOptions;
  #rows: WaitingEvent[];
  /** Raised in this tab, and not yet stored. */
  #added: WaitingEvent[] = [];
  #isSaveDue = false;
  #isBusy = false;
  /** The backend keeps no such log. */
  #isOff = false;

  constructor(options: UsageQueueOptions) {
    this.#options = options;
    this.#rows = this.#stored() ?? [];
  }

  /** How many events wait. */
  get pending(): number {
    return this.#rows.length;
  }

  /** Adds an event of the account that is signed in. */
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
    // One change can raise hundreds of events: they are stored together, still before anything else happens.
    this.#isSaveDue = true;
    queueMicrotask(() => this.save());
  }

  /** Stores what waits. */
  save(): void {
    this.#isSaveDue = false;
    this.#change((rows) => rows);
  }

  /** Sends what waits to the account's event log. */
  async flush(): Promise<void> {
    if (this.#isBusy || this.#isOff || !this.#options.user()) return;
    this.#isBusy = true;
    try {
      const locks = this.#options.storage && navigator.locks;
      // Another tab that is sending takes these events along.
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

  /** Changes what all tabs have waiting. */
  #change(next: (rows: WaitingEvent[]) => WaitingEvent[]): void {
    const stored = this.#stored();
    const known = new Set(stored?.map((row) => row.k));
    this.#rows = next(stored ? [...stored, ...this.#added.filter((row) => !known.has(row.k))] : this.#rows);
    this.#trim();
    try {
      this.#options.storage?.setItem(storageKey, JSON.stringify(this.#rows));
      this.#added = [];
    } catch {
      // Full or closed: this tab keeps its own events in memory.
      const left = new Set(this.#rows);
      this.#added = this.#added.filter((row) => left.has(row));
    }
  }

  #trim(): void {
    if (this.#rows.length > usageEventsMax) this.#rows = this.#rows.slice(-usageEventsMax);
  }

  /** What the tabs have stored; nothing when it can't be read. */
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

/** Calls back each time the person returns to the page after a long time elsewhere. */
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

/** Starts the way of events to the account's event log; there is one for the page. */
export function startUsageEvents(
  sync: Pick<AccountSync, 'userId' | 'storedUserId' | 'deviceId' | 'accessToken' | 'rest'>,
  platform: UsageQueueOptions['platform'],
): UsageEventQueue {
  if (queue) return queue;
  const started = new UsageEventQueue({
    async send(rows) {
      // The log answers with nothing, and so does a call that nobody is signed in for.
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
