/** How a text stood at some time, and what was selected in it. */
export interface TextMoment {
  html: string;
  start: number;
  end: number;
}

const mostMoments = 100;
const pauseMs = 1_000;
const longestStepMs = 5_000;

/**
 * The way back through what was done to a text. The browser keeps one of its own, but loses it with the element, and
 * it knows nothing of what the editor changes itself.
 */
export class TextHistory {
  #past: TextMoment[] = [];
  #future: TextMoment[] = [];
  #doing = '';
  #at = 0;
  #begunAt = 0;

  /**
   * Called before each change. Changes of one kind that follow each other without a pause are one step, but no more than
   * a sentence or so; a change without a kind is always one of its own.
   */
  before(kind: string, now: () => TextMoment): void {
    const at = performance.now();
    const isSoon = at - this.#at < pauseMs && at - this.#begunAt < longestStepMs;
    const goesOn = kind !== '' && kind === this.#doing && isSoon;
    this.#doing = kind;
    this.#at = at;
    if (goesOn) return;
    this.#begunAt = at;
    this.#past.push(now());
    if (this.#past.length > mostMoments) this.#past.shift();
    this.#future = [];
  }

  /** What is done next is a step of its own. */
  pause(): void {
    this.#doing = '';
  }

  /** The text as it was one step ago, if there is one. */
  undo(now: TextMoment): TextMoment | undefined {
    return this.#step(this.#past, this.#future, now);
  }

  /** The text as it was before the last undo, if there was one. */
  redo(now: TextMoment): TextMoment | undefined {
    return this.#step(this.#future, this.#past, now);
  }

  #step(from: TextMoment[], to: TextMoment[], now: TextMoment): TextMoment | undefined {
    this.pause();
    // Some keys have changed nothing.
    while (from.at(-1)?.html === now.html) from.pop();
    const moment = from.pop();
    if (moment) to.push(now);
    return moment;
  }
}

const mostKept = 8;

/** The ways back from the texts that were saved last, by the key of their editor, each with the text it leads from. */
const keptHistories = new Map<string, { html: string; history: TextHistory }>();

/** Keeps the way back from a text that was saved, for a person who comes back to it. */
export function keepHistory(key: string, html: string, history: TextHistory): void {
  keptHistories.delete(key);
  keptHistories.set(key, { html, history });
  const [oldest] = keptHistories.keys();
  if (keptHistories.size > mostKept && oldest !== undefined) keptHistories.delete(oldest);
}

/** The way back from a text; a new one when it was changed elsewhere since it was saved here. */
export function historyOf(key: string, html: string): TextHistory {
  const kept = keptHistories.get(key);
  return kept?.html === html ? kept.history : new TextHistory();
}
