import type { TextMoment } from '#foundation/ui/text-history.ts';

/**
 * Remembers the last format that a line got because of a typed marker, such as "-" for a list. When the person undoes
 * it, they want to keep the marker as it was typed.
 */
export class TypedMarkers {
  /** The text right after the format. */
  #after: TextMoment | undefined;
  /** Whether nothing was typed since. */
  #isFresh = false;
  #isKept = false;

  /** To be called after each such format. If it is `fresh`, Backspace undoes it. */
  noteFormat(after: TextMoment, fresh: boolean): void {
    this.#after = after;
    this.#isFresh = fresh;
  }

  /** To be called before each undo, with the current markup. */
  noteUndo(html: string): void {
    this.#isKept = html === this.#after?.html;
  }

  /** Whether an input undoes the format. To be called before each input. */
  isUndoneBy(inputType: string, now: () => TextMoment): boolean {
    const isFresh = this.#isFresh;
    this.#isFresh = false;
    if (!isFresh || inputType !== 'deleteContentBackward') return false;
    const { html, start } = now();
    return html === this.#after?.html && start === this.#after.start;
  }

  /** Whether the line that ends now keeps its marker. */
  endLine(): boolean {
    const isKept = this.#isKept;
    this.#isKept = false;
    return isKept;
  }
}
