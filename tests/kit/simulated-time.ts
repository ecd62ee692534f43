/** Returns a function that gives numbers from 0 up to 1. The same seed gives the same numbers. */
export function randomFrom(seed: number): () => number {
  let state = seed | 0;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Something that is going to happen. */
export class Due {
  readonly at: number;
  readonly work: () => void;
  isOff = false;

  constructor(at: number, work: () => void) {
    this.at = at;
    this.work = work;
  }
}

const nextTurn = setImmediate;

/**
 * A time that stands still while something is being done, and then jumps to what is due next. How long a browser takes
 * for things is random, but depends only on the seed. So a seed repeats a whole run exactly, and a long run is over in
 * a moment.
 */
export class SimulatedTime {
  readonly random: () => number;
  #now: number;
  readonly #due: Due[] = [];
  /** For each line of things that happen one after the other, when its last one happens. */
  readonly #lines = new Map<string, number>();
  readonly #outside = new Set<Promise<unknown>>();

  constructor(seed: number, start: number) {
    this.random = randomFrom(seed);
    this.#now = start;
  }

  now(): number {
    return this.#now;
  }

  /** Does something after a while. */
  after(ms: number, work: () => void): Due {
    const due = new Due(this.#now + Math.max(0, ms), work);
    let place = this.#due.length;
    while (place > 0 && (this.#due[place - 1] as Due).at > due.at) place--;
    this.#due.splice(place, 0, due);
    return due;
  }

  /** Does something soon, but not before what was put into the same line earlier. */
  inLine(line: string, ms: number, work: () => void): Due {
    const at = Math.max(this.#lines.get(line) ?? 0, this.#now + ms);
    this.#lines.set(line, at);
    return this.after(at - this.#now, work);
  }

  /** A random time of up to `most` milliseconds, and sometimes up to ten times as much. */
  some(most: number): number {
    return this.random() * most * (this.random() < 0.03 ? 10 : 1);
  }

  sleep(ms: number): Promise<void> {
    return new Promise((done) => this.after(ms, done));
  }

  /** Stops time until some work outside the simulation is done. */
  outside<Result>(work: Promise<Result>): Promise<Result> {
    this.#outside.add(work);
    const end = () => this.#outside.delete(work);
    work.then(end, end);
    return work;
  }

  /** Lets everything happen that is due, until some work is done. */
  async run<Result>(life: () => Promise<Result>): Promise<Result> {
    let isOver = false;
    const end = () => {
      isOver = true;
    };
    const living = life();
    living.then(end, end);
    while (!isOver) {
      await new Promise((done) => nextTurn(done));
      if (this.#outside.size > 0) {
        await Promise.allSettled([...this.#outside]);
        continue;
      }
      const next = this.#due.shift();
      if (!next) {
        if (isOver) break;
        throw new Error('The test still waits, but no timer or request is left that could end the wait.');
      }
      this.#now = Math.max(this.#now, next.at);
      if (!next.isOff) next.work();
    }
    return living;
  }
}
