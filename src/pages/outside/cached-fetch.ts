import { Changes, noteRead, type Source } from '#foundation/reads.ts';

/** What is known so far of something that comes from outside. */
export interface Fetched<Data> {
  /** What came last; it stays when a later try fails. */
  readonly data: Data | undefined;
  /** Why the last try failed. */
  readonly error: string | undefined;
  readonly isPending: boolean;
}

class Entry<Data> implements Fetched<Data>, Source {
  data: Data | undefined;
  error: string | undefined;
  isPending = false;
  readonly #changes = new Changes();
  #settledAt = Number.NEGATIVE_INFINITY;
  #maxAgeMs = 0;

  /** Asks for it unless it is on its way, or young enough. */
  use(maxAgeMs: number, fetcher: () => Promise<Data>): void {
    this.#maxAgeMs = maxAgeMs;
    if (this.#isOld) void this.#ask(fetcher);
    noteRead(this);
  }

  /** What shows it is drawn again after any change once it is old: that is when it is asked for anew. */
  changedSince(since: number): boolean {
    return this.#isOld || this.#changes.changedSince(since);
  }

  get #isOld(): boolean {
    return !this.isPending && Date.now() - this.#settledAt >= this.#maxAgeMs;
  }

  async #ask(fetcher: () => Promise<Data>): Promise<void> {
    this.isPending = true;
    try {
      this.data = await fetcher();
      this.error = undefined;
    } catch (error) {
      this.error = error instanceof Error ? error.message : String(error);
    }
    this.isPending = false;
    this.#settledAt = Date.now();
    this.#changes.note();
  }
}

const entries = new Map<string, Entry<unknown>>();

/**
 * Something from outside for a block that is being drawn: what there is of it now. It is asked for when it is older than
 * `maxAgeMs`, once for all blocks that show it, and they are drawn again when it has come or failed.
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
