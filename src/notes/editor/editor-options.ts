/** The paper that a text is written on; what is absent or unknown has its default. */
export interface PaperLook {
  paper?: string | undefined;
  size?: string | undefined;
  font?: string | undefined;
  /** The height of the paper, by the id of a text height. */
  lines?: string | number | undefined;
  /** The paper is as high as what it lies in. */
  fill?: boolean | undefined;
}

/** What the editor of rich text is made with. */
export interface RichEditorOptions {
  /** Names what is written: a redraw that makes a new editor for the same key goes on where the old one was. */
  key: string;
  /** The text to begin with, as markup. */
  html: string;
  /** Stores the text: its clean markup, and the same words as plain text. */
  save: (html: string, text: string) => void;
  placeholder?: string;
  /** Without it the text stands in a plain box. */
  look?: PaperLook | undefined;
  /** The tools are there even when nobody writes. */
  alwaysTools?: boolean;
  /** Small tools in one row that scrolls, for phones. */
  compactTools?: boolean;
  /** The tools that don't fit into one row stand behind a button. */
  oneLine?: boolean;
  /** Tools only where there is room for them. */
  toolsWhenLarge?: boolean;
  /** What the Escape key does in the text, in place of leaving it. */
  onEscape?: (() => void) | undefined;
}
