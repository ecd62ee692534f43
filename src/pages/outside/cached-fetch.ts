import { type Source, Trigger, track } from '#foundation/signals.ts';

/** What is known so far of data from another service. */
export interface Fetched<Data> {
  /** The latest data. It is kept if a later request fails. */
  readonly data: Data | undefined;
  /** The error message of the last request, if it failed. */
  readonly error: string | undefined;
  readonly isPending: boolean;
}

class Entry<Data> implements Fetched<Data>, Source {
  data: Data | undefined;
  error: string | undefined;
  isPending = false;
  readonly #changes = new Trigger();
  #settledAt = Number.NEGATIVE_INFINITY;
  #maxAgeMs = 0;

  /** Requests the data, unless a request is already running or the data is recent enough. */
  use(maxAgeMs: number, fetcher: () => Promise<Data>): void {
    this.#maxAgeMs = maxAgeMs;
    if (this.#isOld) void this.#ask(fetcher);
    track(this);
  }

  /**
   * Outdated data counts as changed. The block that shows it is then drawn again at the next change of anything, and
   * drawing requests new data.
   */
  changedSince(since: number): boolean {
    return this.#isOld || this.#changes.changedSince(since);
  }

  get #isOld(): boolean {
    return !this.isPending && Date.now() - this.#settledAt >= this.#maxAgeMs;
  }

  /** A page that was opened before its device was connected does not have to wait until its data is due again. */
  readonly #becomeOld = () => {
    if (this.error === undefined) return;
    this.#settledAt = Number.NEGATIVE_INFINITY;
    this.#changes.note();
  };

  async #ask(fetcher: () => Promise<Data>): Promise<void> {
    this.isPending = true;
    try {
      this.data = await fetcher();
      this.error = undefined;
    } catch (error) {
      this.error = error instanceof Error ? error.message : String(error);
      addEventListener('online', this.#becomeOld, { once: true });
    }
    this.isPending = false;
    this.#settledAt = Date.now();
    this.#changes.note();
  }
}

const entries = new Map<string, Entry<unknown>>();

/**
 * Returns what is known now of data from another service, for a block that is being drawn. If it is older than
 * `maxAgeMs`, it is requested, once for all blocks that show it. They are drawn again when the request has ended.
 */
export function cachedFetch<Data>(
  key: string,
  maxAgeMs: number,
  fetcher: () => Promise<Data>,
): Fetched<Data> {
  const entry = (entries.get(key) ?? new Entry()) as Entry<Data>;
  entries.set(key, entry);
  entry.use(maxAgeMs, fetcher);
  return entry;
}
