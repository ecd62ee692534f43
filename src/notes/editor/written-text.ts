import { currentDragItem } from '#foundation/ui/drag.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { leaveField } from '#foundation/ui/focus.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { followChanges } from '#foundation/ui/redraw.ts';
import {
  historyOf,
  keepHistory,
  kindOfInput,
  type TextHistory,
  type TextMoment,
} from '#foundation/ui/text-history.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { htmlToPlainText, noteHtml, sanitizeRichHtml } from '#plan/notes/markup.ts';
import { mergeMarkup, mergeWritten, movedPlaces } from '#plan/sync/merge-texts.ts';
import { richAutoformat } from './autoformat.ts';
import {
  countedText,
  keepSelection,
  offsetsOf,
  placesAt,
  type Selected,
  selectedPlaces,
  setSelectionOffsets,
} from './caret.ts';
import {
  cancelSave,
  type DraftText,
  flushRichSave,
  type RichDraft,
  richDrafts,
  saveSoon,
  takeOverSave,
} from './drafts.ts';
import type { RichEditorOptions, StoredText } from './editor-options.ts';
import {
  copyLines,
  copySelectedWords,
  deleteSelectedText,
  insertPlainText,
  insertWords,
  keepSpaceBeforeCaret,
  selectedWords,
  spareNextLine,
  takeLineEnd,
} from './insert-text.ts';
import type { LeftText } from './left-text.ts';
import { isBlank, lineAt, selectedLines, selectedRange } from './lines.ts';
import { currentItem, joinLists } from './lists.ts';
import { isSlowToFormat, shortenSelection } from './many-lines.ts';
import { coloursIn, noColour, tidyText, writtenColour } from './tidy.ts';
import { TypedMarkers } from './typed-markers.ts';
import { followText, noteWriting } from './undo-from-outside.ts';

const blankText = '<p><br></p>';

/** The markup to save. Empty if the text has no content. */
function cleanText(html: string): string {
  const clean = sanitizeRichHtml(html);
  return clean === blankText ? '' : clean;
}

/** The browser's formatting commands by the type of their input events. */
const formatCommands: Readonly<Record<string, string>> = {
  formatBold: 'bold',
  formatItalic: 'italic',
  formatUnderline: 'underline',
  formatStrikeThrough: 'strikeThrough',
};

const colourCommands: readonly string[] = ['foreColor', 'hiliteColor'];

// The class of an editor while the person chooses something elsewhere that will be inserted into the text.
const awayClass = 'is-away';

/** Whether the person has left an editor, and isn't choosing something to insert into it. */
function isEditorLeft(editor: HTMLElement): boolean {
  const isAway = editor.isConnected && editor.classList.contains(awayClass);
  return !isAway && !editor.contains(document.activeElement);
}

/**
 * Calls back as soon as the person has left an editor, before any redraw that was waiting for this. If a redraw removes
 * the editor, that doesn't count, because the person continues in the new one.
 */
export function onEditorLeft(editor: HTMLElement, action: () => void): void {
  editor.addEventListener('focusout', ({ relatedTarget }) => {
    const goesOn = relatedTarget instanceof Node && editor.contains(relatedTarget);
    // In a microtask, so that a redraw that caused this event has finished.
    queueMicrotask(() => {
      if (!goesOn && editor.isConnected && isEditorLeft(editor)) action();
    });
  });
}

const wordsIn = (text: StoredText | undefined): string | undefined => text && (text.html || text.body || '');

/**
 * Gives a text other elements. Those at both ends that are the same stay, and so does a selection in them. Returns
 * false if `spared` would have to be replaced, and then changes nothing.
 */
function replaceChanged(text: HTMLElement, next: HTMLElement, spared?: Node): boolean {
  const [old, fresh] = [[...text.childNodes], [...next.childNodes]];
  while (old[0] && fresh[0]?.isEqualNode(old[0])) {
    old.shift();
    fresh.shift();
  }
  let after: ChildNode | null = null;
  for (let last = old.at(-1); last && fresh.at(-1)?.isEqualNode(last); last = old.at(-1)) {
    after = last;
    old.pop();
    fresh.pop();
  }
  if (spared && old.some((node) => node.contains(spared))) return false;
  for (const node of old) node.remove();
  for (const node of fresh) text.insertBefore(node, after);
  return true;
}

/** The newest text for each key. */
const newest = new Map<string, WeakRef<WrittenText>>();

/** The text that is shown for a key. */
export const textInEditor = (key: string): WrittenText | undefined => newest.get(key)?.deref();

/** The text in an editor. Handles typing, pasting and formatting, undo, the draft, and saving. */
export class WrittenText implements DraftText, LeftText {
  readonly body: HTMLElement;
  readonly history: TextHistory;
  /** Called when the selection or the text has changed. */
  onSelect = (): void => {};
  readonly #outer: HTMLElement;
  readonly #options: RichEditorOptions;
  readonly #colours = new Set<string>();
  saved: string;
  /** The stored text from which this one has gone on. Undefined once that was deleted. */
  #known: string | undefined;
  #isComposing = false;
  #selected: Selected | undefined;
  #isChanging = false;
  /** Words that are being moved within this text, between their deletion and their insertion. */
  #dragged: Node | undefined;
  /** Whether a triple click has selected a line, and nothing was written since. Deleting its words leaves it empty. */
  #isLineClicked = false;
  readonly #markers = new TypedMarkers();

  constructor(outer: HTMLElement, options: RichEditorOptions) {
    const { key, html, placeholder = 'Write anything…' } = options;
    this.#outer = outer;
    this.#options = { ...options, save: storingShown(options.save) };
    this.body = buildElement('div', {
      class: 'rich-body',
      contentEditable: 'true',
      spellcheck: true,
      role: 'textbox',
      'aria-multiline': 'true',
      'aria-label': 'Text',
      dataset: { placeholder },
    });
    // Compared in the editor's own form, so that a text which nobody changes isn't saved.
    this.#show(html);
    this.saved = cleanText(this.body.innerHTML);
    this.#known = wordsIn(options.latest?.());
    const draft = richDrafts.get(key);
    const isShared = options.latest !== undefined;
    this.history =
      draft && (isShared || draft.text.saved === this.saved)
        ? draft.text.history
        : historyOf(key, this.saved, mergeMarkup, isShared);
    const before = textInEditor(key);
    // A redraw is about to replace it.
    const [start, end] = before?.body.isConnected ? before.selection() : [-1];
    if (draft) this.#takeOver(draft);
    if (start >= 0) this.#selected = placesAt(this.body, start, end);
    newest.set(key, new WeakRef(this));
    followText(key, this);
    this.#listen();
    if (options.latest) followChanges(this.body, () => this.#takeIn());
  }

  /**
   * Remembers the selection while the person chooses something elsewhere. The returned function restores it, and
   * returns the text into which to insert. This can be a new one after a redraw.
   */
  rememberPlace(): () => WrittenText {
    // If nothing is chosen, the focus returns to the element that has it now.
    this.restoreSelection();
    this.#outer.classList.add(awayClass);
    const [start, end] = this.selection();
    return () => {
      const text = this.#successor();
      text.body.focus({ preventScroll: true });
      setSelectionOffsets(text.body, start, end);
      return text;
    };
  }

  /** This text, or the one that has replaced it after a redraw. */
  #successor(): WrittenText {
    return this.body.isConnected ? this : (newest.get(this.#options.key)?.deref() ?? this);
  }

  restoreSelection(): void {
    const { body } = this;
    if (document.activeElement === body) return;
    const [start, end] = this.selection();
    body.focus({ preventScroll: true });
    if (start < 0) setSelectionOffsets(body, Number.POSITIVE_INFINITY);
    else setSelectionOffsets(body, start, end);
  }

  /** Whether the person has written here, or at least put the cursor somewhere. */
  get isBegun(): boolean {
    return this.selection()[0] >= 0;
  }

  markup(): string {
    return this.body.innerHTML;
  }

  selection(): [start: number, end: number] {
    const selected = selectedPlaces(this.body) ?? this.#selected;
    const isThere = selected?.every(([node]) => this.body.contains(node));
    return selected && isThere ? offsetsOf(this.body, selected) : [-1, -1];
  }

  /** Changes the text as a separate step to undo, or as part of the last one if that was of the same kind. */
  change(work: () => void, step = ''): void {
    this.restoreSelection();
    this.#alter(work, step);
  }

  /** Changes the elements of the text and keeps the selection. */
  reshape(work: (text: HTMLElement) => void): void {
    this.change(() => keepSelection(this.body, () => work(this.body)));
  }

  /** Changes the format of the selected text, or of what is typed next. */
  command(name: string, value?: string): void {
    this.restoreSelection();
    if (isSlowToFormat(this.body)) {
      showPlainToast('Select fewer lines.');
      return;
    }
    if (value && value !== noColour) this.#colours.add(writtenColour(value));
    this.change(() => {
      document.execCommand('styleWithCSS', false, String(colourCommands.includes(name)));
      document.execCommand(name, false, value);
      // Words that are typed in place of bold ones would otherwise get a style, which isn't kept.
      document.execCommand('styleWithCSS', false, 'false');
    });
  }

  undo(): boolean {
    this.#markers.noteUndo(this.markup());
    return this.#goTo(this.history.undo(this.#moment()));
  }

  redo(): void {
    this.#goTo(this.history.redo(this.#moment()));
  }

  get newestAt(): number | undefined {
    return this.history.newestAt(this.#moment());
  }

  get name(): string | undefined {
    return this.#options.nameNow?.();
  }

  undoUnseen(): boolean | undefined {
    this.#takeIn();
    if (!this.undo()) return undefined;
    const stored = () => wordsIn(this.#options.latest?.());
    const before = stored();
    flushRichSave(this.#options.key);
    return stored() !== before;
  }

  /** Ticks or unticks a checklist item. */
  toggleTick(item: HTMLElement): void {
    this.#alter(() => item.classList.toggle('done'));
  }

  /**
   * When code or the Tab key moves the focus here, browsers put the caret at the start. This moves it to where the
   * person was writing.
   */
  #returnCaret(): void {
    const end = this.#selected?.[1];
    if (end && this.body.contains(end[0]) && getSelection()?.isCollapsed) getSelection()?.collapse(...end);
  }

  /** If the caret is between lines, which can happen when code sets the focus, moves it into the nearest line. */
  #settleCaret(): void {
    const range = selectedRange(this.body);
    if (range?.collapsed && !lineAt(this.body, range.startContainer)) keepSelection(this.body, () => {});
  }

  #alter(work: () => void, step = ''): void {
    this.#settleCaret();
    this.history.before(step, () => this.#moment());
    this.#isChanging = true;
    try {
      work();
    } finally {
      this.#isChanging = false;
    }
    this.#changed();
  }

  /** The elements of a text as the editor has them. */
  #elementsOf(html: string): HTMLElement {
    const text = document.createElement('div');
    text.innerHTML = sanitizeRichHtml(html);
    for (const colour of coloursIn(text)) this.#colours.add(colour);
    tidyText(text, this.#colours);
    return text;
  }

  /** Shows another text. A caret or selection stays at its words. Returns false if `spared` is in the way. */
  #show(html: string, spared?: Node): boolean {
    const { body } = this;
    const selected = document.activeElement === body ? selectedPlaces(body) : undefined;
    const places = selected && offsetsOf(body, selected);
    const before = places ? countedText(body) : '';
    if (!replaceChanged(body, this.#elementsOf(html), spared)) return false;
    this.#markBlank();
    if (places && !selected?.every(([node]) => node !== body && body.contains(node))) {
      const [start = 0, end] = movedPlaces(before, countedText(body), places);
      setSelectionOffsets(body, start, end);
    }
    return true;
  }

  /** What others have written since this editor last had the stored text. */
  #news(): StoredText | undefined {
    const latest = this.#options.latest?.();
    if (!latest) this.#known = undefined;
    return latest && wordsIn(latest) !== this.#known ? latest : undefined;
  }

  /** Shows what others have written, unless the person is using the tools. A word in composition stays. */
  #takeIn(): void {
    const isInTools = document.activeElement !== this.body && !isEditorLeft(this.#outer);
    const news = isInTools ? undefined : this.#news();
    if (!news) return;
    const before = this.markup();
    const written = cleanText(before);
    const stored = cleanText(this.#elementsOf(noteHtml(news)).innerHTML);
    // A restored text may lack the last words that were saved here.
    const isRestored = this.#known === undefined;
    const merged = isRestored
      ? (mergeWritten('html', undefined, written, stored) ?? stored)
      : mergeMarkup(this.saved, written, stored);
    const composed = this.#isComposing ? selectedPlaces(this.body)?.[0][0] : undefined;
    if (!this.#show(merged, composed)) return;
    this.saved = stored;
    this.#known = wordsIn(news);
    this.history.noteOthers(before, this.markup());
    if (!isRestored) return;
    this.#record();
    saveSoon(this.#options.key, this.#save);
  }

  #markBlank(): void {
    const { body } = this;
    const line = body.firstElementChild;
    const isBlankText =
      body.childElementCount === 1 &&
      line instanceof HTMLParagraphElement &&
      isBlank(line) &&
      !line.style.length;
    body.classList.toggle('is-blank', isBlankText);
  }

  #moment(): TextMoment {
    const [start, end] = this.selection();
    return { html: this.markup(), start, end };
  }

  #goTo(moment: TextMoment | undefined): boolean {
    if (!moment) return false;
    this.#show(moment.html);
    if (moment.start >= 0 && this.body.isConnected) setSelectionOffsets(this.body, moment.start, moment.end);
    this.#changed();
    return true;
  }

  /** Continues with the draft of an earlier editor with the same key. */
  #takeOver(draft: RichDraft): void {
    const { key } = this.#options;
    const { text, focused } = draft;
    const [start, end] = text.selection();
    const written = cleanText(text.markup());
    // If the text was also changed elsewhere since, that change is already in this editor, and the unsaved text is
    // merged into it.
    if (text.saved === this.saved) this.#show(text.markup());
    else {
      if (written !== text.saved) this.#show(mergeMarkup(text.saved, written, this.saved));
      if (text.history === this.history) this.history.noteOthers(text.markup(), this.markup());
    }
    draft.text = this;
    takeOverSave(key, this.#save);
    if (!focused) return;
    queueMicrotask(() => {
      const { activeElement } = document;
      const isFree = activeElement === document.body || activeElement === this.body || !activeElement;
      if (!this.body.isConnected || !isFree) {
        flushRichSave(key);
        return;
      }
      this.body.focus({ preventScroll: true });
      if (start >= 0) setSelectionOffsets(this.body, start, end);
    });
  }

  /** Makes the text in this editor the draft of its key. */
  #record(): void {
    this.#selected = selectedPlaces(this.body) ?? this.#selected;
    richDrafts.set(this.#options.key, { text: this, focused: this.#outer.contains(document.activeElement) });
  }

  #changed(): void {
    tidyText(this.body, this.#colours);
    this.#markBlank();
    this.#record();
    saveSoon(this.#options.key, this.#save);
    noteWriting(this.#options.key, this);
    this.onSelect();
  }

  readonly #save = (): void => {
    const { key, save, latest } = this.#options;
    this.#takeIn();
    cancelSave(key);
    const draft = richDrafts.get(key);
    if (!draft) return;
    if (!draft.focused || !this.body.isConnected) richDrafts.delete(key);
    const html = cleanText(draft.text.markup());
    if (html === this.saved) return;
    const news = this.#news();
    const merged = news ? mergeMarkup(this.saved, html, noteHtml(news)) : html;
    this.saved = html;
    keepHistory(key, html, draft.text.history);
    save(merged, htmlToPlainText(merged));
    if (!news) this.#known = wordsIn(latest?.());
  };

  /** Saves when the person has left both the text and its toolbar, unless a new editor continues the draft. */
  #leave(): void {
    const { key } = this.#options;
    if (richDrafts.get(key)?.text !== this || !isEditorLeft(this.#outer)) return;
    flushRichSave(key);
  }

  #listen(): void {
    const { body } = this;
    body.addEventListener('focus', () => {
      this.#returnCaret();
      this.#outer.classList.remove(awayClass);
      document.execCommand('defaultParagraphSeparator', false, 'p');
      document.addEventListener('selectionchange', this.#onSelectionChange);
      window.addEventListener('mousedown', this.#onPress);
      this.#record();
    });
    onEditorLeft(this.#outer, () => {
      const draft = richDrafts.get(this.#options.key);
      if (draft?.text === this) draft.focused = false;
      // As long as the caret is in the text, Safari goes on typing there.
      if (selectedPlaces(body)) getSelection()?.removeAllRanges();
    });
    body.addEventListener('blur', () => {
      // The browser reports a new selection only later.
      this.#selected = selectedPlaces(body) ?? this.#selected;
    });
    this.#outer.addEventListener('focusout', () => {
      // The focus is still moving, perhaps by a press that hasn't ended.
      setTimeout(() => afterPointerUp(() => this.#leave()));
    });
    body.addEventListener('beforeinput', (event) => this.#beforeInput(event));
    body.addEventListener('input', (event) => this.#onInput(event as InputEvent));
    body.addEventListener('compositionstart', () => {
      this.#isComposing = true;
    });
    body.addEventListener('compositionend', () => {
      this.#isComposing = false;
      this.#changed();
    });
    body.addEventListener('pointerdown', () => this.history.pause());
    body.addEventListener('click', ({ detail }) => {
      this.#isLineClicked = detail >= 3;
      if (this.#isLineClicked) takeLineEnd(body);
    });
    body.addEventListener('copy', (event) => this.#copy(event));
    body.addEventListener('cut', (event) => this.#copy(event));
    body.addEventListener('dragstart', ({ dataTransfer }) => {
      if (dataTransfer && selectedLines(body).length > 1) copyLines(body, dataTransfer);
    });
    body.addEventListener('paste', (event) => {
      event.preventDefault();
      this.#insert(event.clipboardData);
    });
    body.addEventListener('drop', (event) => {
      // Dropping an item of the plan would insert its id.
      if (currentDragItem()) event.preventDefault();
    });
  }

  /** For a press beside the text, some browsers put the caret into its nearest line. The person wants to leave it. */
  readonly #onPress = (event: MouseEvent): void => {
    const { target, offsetX, offsetY, defaultPrevented } = event;
    if (!(target instanceof HTMLElement) || this.#outer.contains(target) || defaultPrevented) return;
    // Whoever scrolls by the bar goes on writing.
    if (offsetX > target.clientWidth || offsetY > target.clientHeight) return;
    window.removeEventListener('mousedown', this.#onPress);
    // The browser moves the focus after this event.
    setTimeout(() => {
      if (document.activeElement === this.body) leaveField();
    });
  };

  readonly #onSelectionChange = (): void => {
    const { body } = this;
    if (!body.isConnected) {
      document.removeEventListener('selectionchange', this.#onSelectionChange);
      // Not every browser fires `blur` on a focused element that is removed.
      this.#leave();
      return;
    }
    const selected = selectedPlaces(body);
    if (!selected) return;
    this.#selected = selected;
    this.onSelect();
  };

  /** Copies or cuts lines. Words within one line are left to the browser. */
  #copy(event: ClipboardEvent): void {
    const { clipboardData, type } = event;
    if (!clipboardData || !selectedWords(this.body).includes('\n')) return;
    event.preventDefault();
    copyLines(this.body, clipboardData);
    if (type === 'copy') return;
    this.change(() => {
      if (spareNextLine(this.body)) this.#deleteLines();
      else deleteSelectedText(this.body);
      joinLists(this.body);
    });
  }

  /** Deletes selected lines, or all but an empty one. What is below them stays as it is. */
  #deleteLines(leavesLine = false): void {
    deleteSelectedText(this.body);
    if (!leavesLine) richAutoformat(this.body, 'deleteContentForward')?.();
  }

  /** Inserts only the plain text of pasted or dropped content. */
  #insert(data: DataTransfer | null, step = ''): void {
    const words = data?.getData('text/plain');
    if (words) this.change(() => insertPlainText(this.body, words), step);
  }

  /** What to do instead of the browser's own reaction to an input, if anything. */
  #insteadOf(event: InputEvent): (() => void) | undefined {
    const { inputType, isComposing } = event;
    const isMarkerBack = this.#markers.isUndoneBy(inputType, () => this.#moment());
    const command = formatCommands[inputType];
    if (inputType === 'historyUndo') return () => this.undo();
    if (inputType === 'historyRedo') return () => this.redo();
    if (command) return () => this.command(command);
    if (inputType === 'insertFromDrop') return () => this.#drop(event);
    if (isComposing || inputType === 'insertText') return undefined;
    // On a phone, this is the only way to keep a marker as it was typed.
    if (isMarkerBack) return () => this.undo();
    if (inputType === 'insertParagraph' && this.#markers.endLine() && !currentItem(this.body))
      return undefined;
    const change = richAutoformat(this.body, inputType);
    return change && (() => this.#autoformat(change));
  }

  #autoformat(change: () => void, isFresh = false): void {
    this.change(change);
    this.#markers.noteFormat(this.#moment(), isFresh);
  }

  #drop(event: InputEvent): void {
    const [target] = event.getTargetRanges();
    if (target) getSelection()?.collapse(target.startContainer, target.startOffset);
    const step = kindOfInput(event.inputType);
    const words = this.#dragged;
    if (words) this.change(() => insertWords(this.body, words), step);
    else this.#insert(event.dataTransfer, step);
  }

  #beforeInput(event: InputEvent): void {
    // Some browsers also fire this event for what the editor itself does by a command.
    if (this.#isChanging) return;
    const isLineClicked = this.#isLineClicked;
    this.#isLineClicked = false;
    this.#settleCaret();
    if (event.inputType === 'deleteByDrag') {
      this.#dragged = copySelectedWords(this.body);
      // They may be dropped into another text.
      setTimeout(() => {
        this.#dragged = undefined;
      });
    }
    const work = this.#insteadOf(event);
    if (work) {
      event.preventDefault();
      work();
    } else {
      const kind = kindOfInput(event.inputType);
      this.history.before(kind, () => this.#moment());
      // A letter or a new line. The commands that do the same have the same names.
      const isTyped = /^insert(Text|Paragraph)$/.test(event.inputType);
      if ((isTyped || kind === 'deleting') && !event.isComposing && spareNextLine(this.body)) {
        // Some browsers have chosen before this event which words they replace.
        event.preventDefault();
        this.change(() => {
          shortenSelection(this.body);
          if (isTyped) document.execCommand(event.inputType, false, event.data ?? '');
          else this.#deleteLines(isLineClicked);
        }, kind);
        return;
      }
      // Other inputs can keep the selected words, for example those that change a format.
      const replaces = isTyped || kind === 'typing' || kind === 'deleting';
      if (replaces && !event.isComposing) shortenSelection(this.body);
    }
  }

  #onInput({ inputType, data, isComposing }: InputEvent): void {
    if (this.#isChanging) return;
    if (isComposing) {
      // The on-screen keyboard is still composing this text, so it is only saved, not changed.
      this.#markBlank();
      this.#record();
      saveSoon(this.#options.key, this.#save);
      return;
    }
    if (inputType === 'insertParagraph') this.#clearNewTicks();
    if (inputType.startsWith('delete')) {
      joinLists(this.body);
      keepSpaceBeforeCaret();
    }
    this.#changed();
    const change = data === ' ' ? richAutoformat(this.body, inputType) : undefined;
    if (change) this.#autoformat(change, true);
  }

  /** Browsers copy the state of a checklist item to the next one, so a new item has to be unticked. */
  #clearNewTicks(): void {
    for (const item of this.body.querySelectorAll<HTMLElement>('li.done')) {
      if (isBlank(item)) item.removeAttribute('class');
    }
  }
}
