import { sameContent, snapshotOf } from './plain-values.ts';

// A computed value, be it a number or a part of the screen, stays valid until something that it has read changes. The
// reads are recorded while the value is computed, so nobody has to list them, and none can be forgotten.

/** Something that can be read and that changes, such as a setting or the plan. */
export interface Source {
  /** Whether it has changed after a moment. Moments are counted in changes, see `changesSoFar`. */
  changedSince(since: number): boolean;
}

let moment = 0;
let reading: Set<Source> | undefined;
let tell = (): void => {};

/** Sets the function that is called after every change. There is only one. */
export function onEveryChange(listener: () => void): void {
  tell = listener;
}

/** The number of changes since the application was started. It serves as a clock for what is out of date. */
export function changesSoFar(): number {
  return moment;
}

/** Whether reads are being recorded now. */
export function isRecording(): boolean {
  return reading !== undefined;
}

/** Records that the running computation has read a source. */
export function track(source: Source): void {
  reading?.add(source);
}

/** Notes when something has changed. Whoever reads that thing calls `track`, and whoever changes it calls `note`. */
export class Trigger implements Source {
  #last = 0;

  note(): void {
    this.noteQuietly();
    tell();
  }

  /** Notes a change without causing a redraw. The screen shows it with the next redraw. */
  noteQuietly(): void {
    moment += 1;
    this.#last = moment;
  }

  changedSince(since: number): boolean {
    return this.#last > since;
  }
}

/**
 * What everything on the screen depends on without reading it explicitly: the time format, the available colours, the
 * width of the window. Whoever changes one of these calls `note`.
 */
export const surroundings = new Trigger();

/**
 * A value that screens remember for as long as the application runs. When it changes, the parts that have read it are
 * redrawn.
 */
export class Signal<Value> {
  readonly #changes = new Trigger();
  #value: Value;

  constructor(first: Value) {
    this.#value = first;
  }

  get value(): Value {
    track(this.#changes);
    return this.#value;
  }

  set value(next: Value) {
    if (next === this.#value) return;
    this.#value = next;
    this.#changes.note();
  }
}

/**
 * An object whose fields screens remember, each field separately. Changes inside the value of a field aren't noticed:
 * assign a new value instead.
 */
export function reactive<Fields extends object>(first: Fields): Fields {
  const changes = new Map<PropertyKey, Trigger>();
  const changesOf = (key: PropertyKey) => {
    const known = changes.get(key) ?? new Trigger();
    changes.set(key, known);
    return known;
  };
  return new Proxy(first, {
    get(fields, key) {
      track(changesOf(key));
      return Reflect.get(fields, key);
    },
    set(fields, key, next) {
      const isSame = Object.hasOwn(fields, key) && Reflect.get(fields, key) === next;
      Reflect.set(fields, key, next);
      if (!isSame) changesOf(key).note();
      return true;
    },
  });
}

/** A set that screens remember. */
export class SignalSet<Value> {
  readonly #changes = new Trigger();
  readonly #values: Set<Value>;

  constructor(first: Iterable<Value> = []) {
    this.#values = new Set(first);
  }

  /** The whole set, as it is now. */
  get values(): ReadonlySet<Value> {
    track(this.#changes);
    return this.#values;
  }

  get size(): number {
    return this.values.size;
  }

  has(value: Value): boolean {
    return this.values.has(value);
  }

  /** Adds or removes a value, and returns whether that changed anything. */
  set(value: Value, isIn: boolean): boolean {
    if (this.#values.has(value) === isIn) return false;
    if (isIn) this.#values.add(value);
    else this.#values.delete(value);
    this.#changes.note();
    return true;
  }

  add(value: Value): void {
    this.set(value, true);
  }

  delete(value: Value): boolean {
    return this.set(value, false);
  }

  clear(): void {
    if (this.#values.size === 0) return;
    this.#values.clear();
    this.#changes.note();
  }
}

/** A map that screens remember. */
export class SignalMap<Key, Value> {
  readonly #changes = new Trigger();
  readonly #values = new Map<Key, Value>();

  get(key: Key): Value | undefined {
    track(this.#changes);
    return this.#values.get(key);
  }

  has(key: Key): boolean {
    track(this.#changes);
    return this.#values.has(key);
  }

  set(key: Key, value: Value): void {
    if (this.#values.has(key) && this.#values.get(key) === value) return;
    this.#values.set(key, value);
    this.#changes.note();
  }

  delete(key: Key): boolean {
    const wasThere = this.#values.delete(key);
    if (wasThere) this.#changes.note();
    return wasThere;
  }

  clear(): void {
    if (this.#values.size === 0) return;
    this.#values.clear();
    this.#changes.note();
  }
}

/** The sources that a computation has read. */
export class Reads {
  #since: number;
  readonly #sources: readonly Source[];
  #checked: number;
  #hold = true;

  private constructor(since: number, sources: readonly Source[]) {
    this.#since = since;
    this.#checked = since;
    this.#sources = sources;
  }

  /**
   * Runs a computation and returns its result together with its reads. They aren't recorded for an outer computation.
   */
  static of<Result>(work: () => Result): { result: Result; reads: Reads } {
    const outer = reading;
    const since = moment;
    const sources = new Set<Source>();
    reading = sources;
    try {
      const result = work();
      return { result, reads: new Reads(since, [...sources]) };
    } finally {
      reading = outer;
    }
  }

  /** Whether none of the sources has changed, so that the result is still valid. */
  get hold(): boolean {
    if (this.#hold && this.#checked !== moment) {
      this.#hold = !this.#sources.some((source) => source.changedSince(this.#since));
      this.#checked = moment;
    }
    return this.#hold;
  }

  /** Treats everything as read just now, so that earlier changes no longer count. */
  renew(): void {
    // A computed value is only recomputed when it is asked whether it has changed, so ask all of them now.
    for (const source of this.#sources) source.changedSince(this.#since);
    this.#since = moment;
    this.#checked = moment;
    this.#hold = true;
  }

  /** Records all of these reads for the outer computation, too. */
  noteAll(): void {
    if (reading) for (const source of this.#sources) reading.add(source);
  }
}

class Computed<Value> implements Source {
  value: Value;
  readonly #ask: () => Value;
  #reads: Reads;
  #snapshot: unknown;
  #changed = 0;

  constructor(ask: () => Value) {
    this.#ask = ask;
    const { result, reads } = Reads.of(ask);
    this.value = result;
    this.#reads = reads;
    this.#snapshot = snapshotOf(result);
  }

  changedSince(since: number): boolean {
    if (!this.#reads.hold) {
      const { result, reads } = Reads.of(this.#ask);
      this.value = result;
      this.#reads = reads;
      if (!sameContent(result, this.#snapshot)) {
        this.#snapshot = snapshotOf(result);
        moment += 1;
        this.#changed = moment;
      }
    }
    return this.#changed > since;
  }
}

/**
 * Computes a value that must be plain data, and makes the caller depend only on this result: what `ask` reads may
 * change without a redraw, as long as the result stays the same.
 */
export function computed<Value>(ask: () => Value): Value {
  if (!reading) return ask();
  const source = new Computed(ask);
  reading.add(source);
  return source.value;
}
