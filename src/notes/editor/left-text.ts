import type { TextHistory } from '#foundation/ui/text-history.ts';

/** A text whose changes can be undone after the person has left it, or has closed it. */
export interface LeftText {
  readonly body: HTMLElement;
  readonly history: TextHistory;
  /** What the text is called outside its editor. Undefined if it can't be changed any more once that is closed. */
  readonly name: string | undefined;
  /** When the last change was made that `undo` would take back. Undefined if there is none. */
  readonly newestAt: number | undefined;
  /** Undoes the last change. Returns whether there was one. */
  undo(): boolean;
  /**
   * Undoes the last change of a text that the person doesn't see, and saves it. Returns whether it is undone, or
   * undefined if there was none.
   */
  undoUnseen(): boolean | undefined;
  /** Restores the focus and the selection in the text. */
  restoreSelection(): void;
}
