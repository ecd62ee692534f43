/** The paper that a text is written on. Missing or unknown values get their default. */
export interface PaperLook {
  paper?: string | undefined;
  size?: string | undefined;
  font?: string | undefined;
  /** The id of a text height, which sets the height of the paper. */
  lines?: string | number | undefined;
  /** Whether the paper fills the height of its container. */
  fill?: boolean | undefined;
}

/** A stored text, with or without formats. */
export interface StoredText {
  html?: string;
  body?: string;
}

export interface RichEditorOptions {
  /** Identifies the text. If a redraw creates a new editor with the same key, it continues where the old one was. */
  key: string;
  /** The initial text as markup. */
  html: string;
  /**
   * The stored text, which others can change while the person writes: what they write is then shown in the editor, and
   * is in the next text that it saves. Undefined if the text was deleted.
   */
  latest?: (() => StoredText | undefined) | undefined;
  /** Stores the text, as clean markup and as plain text. */
  save: (html: string, text: string) => void;
  /**
   * What the text is called. With a name, Ctrl+Z also undoes its last change when the editor is closed. Undefined if
   * the text was deleted.
   */
  nameNow?: (() => string | undefined) | undefined;
  placeholder?: string;
  /** Without it, the text is in a plain box. */
  look?: PaperLook | undefined;
  /** Shows the toolbar even while nobody is writing. */
  alwaysTools?: boolean;
  /** Shows small tools in a single row that scrolls, for phones. */
  compactTools?: boolean;
  /** Shows a single row of tools, and puts those that don't fit behind a button. */
  oneLine?: boolean;
  /** Shows the toolbar only if there is enough room for it. */
  toolsWhenLarge?: boolean;
  /** What the Escape key does in the text, instead of leaving it. */
  onEscape?: (() => void) | undefined;
}
