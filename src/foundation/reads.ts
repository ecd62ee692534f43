import { matchesTrace, type Trace, traceOf } from './value-trace.ts';

// What is worked out of something, be it a number or a piece of the screen, holds until something changes that it has
// read. What it reads is recorded while it is made: nobody has to list it, so nothing can be left out.

/** Something that can be read, and that changes. */
export interface Source {
  /** Whether it has changed since a moment. */
  changedSince(since: number): boolean;
}

let moment = 0;
let reading: Set<Source> | undefined;
let tell = (): void => {};

/** Has somebody told of every change. */
export function onEveryChange(listener: () => void): void {
  tell = listener;
}

/** Counts the changes that there have been. */
export function changesSoFar(): number {
  return moment;
}

/** Whether what is read now is recorded. */
export function isRecording(): boolean {
  return reading !== undefined;
}

/** Notes that something is read. */
export function noteRead(source: Source): void {
  reading?.add(source);
}

/** The changes of something. Whoever reads it calls `noteRead`, and whoever changes it calls `note`. */
export class ChangeSignal implements Source {
  #last = 0;

  note(): void {
    this.noteQuietly();
    tell();
  }

  /** Notes a change that is drawn with the next one: nothing on the screen waits for it. */
  noteQuietly(): void {
    moment += 1;
    this.#last = moment;
  }

  changedSince(since: number): boolean {
    return this.#last > since;
  }
}

/**
 * What all that is drawn goes by without asking for it: how times are written, which colours there are, how wide the
 * window is. Whoever changes that notes it here.
 */
export const surroundings = new ChangeSignal();

/** A value that screens remember for as long as the application runs. What was drawn from it is drawn anew when it changes. */
export class Remembered<Value> {
  readonly #changes = new ChangeSignal();
  #value: Value;

  constructor(first: Value) {
    this.#value = first;
  }

  get value(): Value {
    noteRead(this.#changes);
    return this.#value;
  }

  set value(next: Value) {
    if (next === this.#value) return;
    this.#value = next;
    this.#changes.note();
  }
}

/**
 * An object whose fields screens remember, each for itself. What is changed within a field is noted by nobody: it is given
 * another value.
 */
export function remembered<Fields extends object>(first: Fields): Fields {
  const changes = new Map<PropertyKey, ChangeSignal>();
  const changesOf = (key: PropertyKey) => {
    const known = changes.get(key) ?? new ChangeSignal();
    changes.set(key, known);
    return known;
  };
  return new Proxy(first, {
    get(fields, key) {
      noteRead(changesOf(key));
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
export class RememberedSet<Value> {
  readonly #changes = new ChangeSignal();
  readonly #values: Set<Value>;

  constructor(first: Iterable<Value> = []) {
    this.#values = new Set(first);
  }

  /** All of it, as it is now. */
  get values(): ReadonlySet<Value> {
    noteRead(this.#changes);
    return this.#values;
  }

  get size(): number {
    return this.values.size;
  }

  has(value: Value): boolean {
    return this.values.has(value);
  }

  /** Adds a value or removes it, and tells whether that changed anything. */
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
export class RememberedMap<Key, Value> {
  readonly #changes = new ChangeSignal();
  readonly #values = new Map<Key, Value>();

  get(key: Key): Value | undefined {
    noteRead(this.#changes);
    return this.#values.get(key);
  }

  has(key: Key): boolean {
    noteRead(this.#changes);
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

/** What some work has read. */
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

  /** Does some work and gives its result with what it has read; what goes on around it has not read that. */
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

  /** Whether nothing of it has changed. */
  get hold(): boolean {
    if (this.#hold && this.#checked !== moment) {
      this.#hold = !this.#sources.some((source) => source.changedSince(this.#since));
      this.#checked = moment;
    }
    return this.#hold;
  }

  /** Counts as read just now, with all that has changed meanwhile. */
  renew(): void {
    // An answer is worked out when somebody asks whether it has changed.
    for (const source of this.#sources) source.changedSince(this.#since);
    this.#since = moment;
    this.#checked = moment;
    this.#hold = true;
  }

  /** Notes all of it as read by what goes on around. */
  noteAll(): void {
    if (reading) for (const source of this.#sources) reading.add(source);
  }
}

class Answer<Value> implements Source {
  value: Value;
  readonly #ask: () => Value;
  #reads: Reads;
  #trace: Trace;
  #changed = 0;

  constructor(ask: () => Value) {
    this.#ask = ask;
    const { result, reads } = Reads.of(ask);
    this.value = result;
    this.#reads = reads;
    this.#trace = traceOf(result);
  }

  changedSince(since: number): boolean {
    if (!this.#reads.hold) {
      const { result, reads } = Reads.of(this.#ask);
      this.value = result;
      this.#reads = reads;
      if (!matchesTrace(result, this.#trace)) {
        this.#trace = traceOf(result);
        moment += 1;
        this.#changed = moment;
      }
    }
    return this.#changed > since;
  }
}

/**
 * Gives the answer to a question, plain data, and has whoever asks depend on that alone: what the question reads may
 * change as long as its answer stays the same.
 */
export function answer<Value>(ask: () => Value): Value {
  if (!reading) return ask();
  const source = new Answer(ask);
  reading.add(source);
  return source.value;
}
