/** A text at a certain moment, with its selection. */
export interface TextMoment {
  html: string;
  start: number;
  end: number;
}

const mostMoments = 100;
const pauseMs = 1_000;
const longestStepMs = 5_000;

/**
 * The undo history of a text. The browser has its own, but loses it together with the element, and doesn't include
 * changes that the editor makes by script.
 */
export class TextHistory {
  #past: TextMoment[] = [];
  #future: TextMoment[] = [];
  #doing = '';
  #at = 0;
  #begunAt = 0;

  /**
   * To be called before each change. Changes of the same kind without a pause in between become one step, up to about
   * the length of a sentence. A change without a kind is always a step of its own.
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

  /** Makes the next change a step of its own. */
  pause(): void {
    this.#doing = '';
  }

  /** Returns the text before the last step, if there is one. */
  undo(now: TextMoment): TextMoment | undefined {
    return this.#step(this.#past, this.#future, now);
  }

  /** Returns the text before the last undo, if there was one. */
  redo(now: TextMoment): TextMoment | undefined {
    return this.#step(this.#future, this.#past, now);
  }

  #step(from: TextMoment[], to: TextMoment[], now: TextMoment): TextMoment | undefined {
    this.pause();
    // Skip steps that didn't change anything.
    while (from.at(-1)?.html === now.html) from.pop();
    const moment = from.pop();
    if (moment) to.push(now);
    return moment;
  }
}

const mostKept = 8;

/** The histories of texts that were saved last, by the keys of their editors. Each has the text that it belongs to. */
const keptHistories = new Map<string, { html: string; history: TextHistory }>();

/** Keeps the history of a saved text, for when the person opens it again. */
export function keepHistory(key: string, html: string, history: TextHistory): void {
  keptHistories.delete(key);
  keptHistories.set(key, { html, history });
  const [oldest] = keptHistories.keys();
  if (keptHistories.size > mostKept && oldest !== undefined) keptHistories.delete(oldest);
}

/** The history of a text. If the text was changed elsewhere since it was saved here, it is a new one. */
export function historyOf(key: string, html: string): TextHistory {
  const kept = keptHistories.get(key);
  return kept?.html === html ? kept.history : new TextHistory();
}
