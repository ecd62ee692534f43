/** A text at a certain moment, with its selection. */
export interface TextMoment {
  html: string;
  /** The ends of the selection, or −1 if they aren't known any more. */
  start: number;
  end: number;
}

/** Merges two versions of a text that have both gone on from `base`. */
type Merge = (base: string, one: string, other: string) => string;

/** A change by others, and the next one after it. */
interface OthersChange {
  from: string;
  to: string;
  next?: OthersChange;
}

/** The text before a step, and the last change by others that it contains. */
interface Kept {
  moment: TextMoment;
  after: OthersChange;
  /** When the step was made last, in milliseconds since the page was loaded. */
  at: number;
}

const mostMoments = 100;
const pauseMs = 1_000;
const longestStepMs = 5_000;

// Some browsers delete a composed word when it is finished, and insert it again.
const typing = ['insertText', 'insertCompositionText', 'deleteCompositionText', 'insertFromComposition'];

/** The kind of a change by its input event. Successive changes of the same kind are undone together. */
export function kindOfInput(inputType: string): string {
  // Words that are dragged to another place are first deleted, then inserted.
  if (inputType === 'deleteByDrag' || inputType === 'insertFromDrop') return 'moving';
  if (typing.includes(inputType)) return 'typing';
  return inputType.startsWith('delete') ? 'deleting' : '';
}

/**
 * The undo history of a text. The browser has its own, but loses it together with the element, and doesn't include
 * changes that are made by script. What others write in the same text stays when the person undoes their own steps.
 */
export class TextHistory {
  readonly #merge: Merge;
  #past: Kept[] = [];
  #future: Kept[] = [];
  #doing = '';
  #at = 0;
  #begunAt = 0;
  #others: OthersChange = { from: '', to: '' };
  /** Whether the person has changed nothing since the last change by others. */
  #isOthersTurn = false;

  constructor(merge: Merge) {
    this.#merge = merge;
  }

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
    this.#isOthersTurn = false;
    const last = this.#past.at(-1);
    if (goesOn && last) {
      last.at = at;
      return;
    }
    this.#begunAt = at;
    this.#past.push({ moment: now(), after: this.#others, at });
    if (this.#past.length > mostMoments) this.#past.shift();
    this.#future = [];
  }

  /** Makes the next change a step of its own. */
  pause(): void {
    this.#doing = '';
  }

  /** To be called when others have changed the text. */
  noteOthers(from: string, to: string): void {
    if (this.#isOthersTurn) {
      this.#others.to = to;
      return;
    }
    this.#others = this.#others.next = { from, to };
    this.#isOthersTurn = true;
  }

  /** When the last step was made that `undo` would take back. Undefined if there is none. */
  newestAt(now: TextMoment): number | undefined {
    for (let last = this.#past.at(-1); last; last = this.#past.at(-1)) {
      if (this.#withOthers(last).html !== now.html) return last.at;
      // It has changed nothing.
      this.#past.pop();
      this.pause();
    }
    return undefined;
  }

  /** Returns the text before the last step, if there is one. */
  undo(now: TextMoment): TextMoment | undefined {
    return this.#step(this.#past, this.#future, now);
  }

  /** Returns the text before the last undo, if there was one. */
  redo(now: TextMoment): TextMoment | undefined {
    return this.#step(this.#future, this.#past, now);
  }

  #step(from: Kept[], to: Kept[], now: TextMoment): TextMoment | undefined {
    this.pause();
    this.#isOthersTurn = false;
    for (let kept = from.pop(); kept; kept = from.pop()) {
      const moment = this.#withOthers(kept);
      // Skip steps that didn't change anything.
      if (moment.html === now.html) continue;
      to.push({ moment: now, after: this.#others, at: performance.now() });
      return moment;
    }
    return undefined;
  }

  /** A moment with everything that others have written since. */
  #withOthers({ moment, after }: Kept): TextMoment {
    let { html } = moment;
    for (let { next } = after; next; next = next.next) html = this.#merge(next.from, html, next.to);
    return after.next ? { html, start: -1, end: -1 } : moment;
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

/**
 * The history of a text. If the text was changed elsewhere since it was saved here, the history goes on from there if
 * others can change it, and is otherwise a new one.
 */
export function historyOf(key: string, html: string, merge: Merge, isShared: boolean): TextHistory {
  const kept = keptHistories.get(key);
  if (!kept || (kept.html !== html && !isShared)) return new TextHistory(merge);
  if (kept.html !== html) kept.history.noteOthers(kept.html, html);
  kept.html = html;
  return kept.history;
}
