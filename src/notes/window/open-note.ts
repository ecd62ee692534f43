import './note-window.css';
import { recordById } from '#foundation/records.ts';
import { isTouchScreen } from '#foundation/ui/screen-mode.ts';
import { bindAttachmentDrop } from '#notes/attachments/item-attachments.ts';
import { flushAllRichSaves, flushRichSave } from '#notes/editor/drafts.ts';
import { textInEditor } from '#notes/editor/written-text.ts';
import { noteDisplayTitle } from '#plan/notes/note-title.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { flushName, openItemWindow } from '#tasks/window/item-window.ts';
import { noteEditorKey, renameNote } from './note-parts.ts';
import { noteSheetBody } from './note-sheet-body.ts';
import { noteWindowBody } from './note-window-body.ts';

interface OpenNote {
  noteId: string;
  large: boolean;
  close: () => void;
}

let opened: OpenNote | undefined;

/** Closes the open note. Its text is saved. */
export function closeNote(): void {
  opened?.close();
}

/** Opens a note in a window: with all its fields, or large for writing. Opening it again in the same way closes it. */
export function openNote(
  store: PlanStore,
  noteId: string,
  _anchor?: HTMLElement,
  { large = false }: { large?: boolean } = {},
): void {
  const isOpenSo = opened?.noteId === noteId && opened.large === large;
  closeNote();
  // The same note may also be open in an editor on the page, so its text is saved first.
  flushAllRichSaves();
  const current = () => recordById(store.data.notes, noteId);
  if (isOpenSo || !current()) return;

  const text = () => textInEditor(noteEditorKey(noteId));
  const resize = () => {
    const goOn = text()?.isBegun && !isTouchScreen() ? text()?.rememberPlace() : undefined;
    close();
    openNote(store, noteId, undefined, { large: !large });
    goOn?.();
  };
  const { element, close } = openItemWindow({
    className: large ? 'is-note is-sheet' : 'is-note',
    label: () => noteDisplayTitle(current() ?? { title: '', body: '' }),
    draw: () => {
      const note = current();
      return note && (large ? noteSheetBody : noteWindowBody)({ store, note, close: closeNote, resize });
    },
    // Only the title is saved here, because the editor saves the text itself.
    flush: (window) => flushName(window, (typed) => renameNote(store, noteId, typed)),
    cancel: closeNote,
    onClose: () => {
      opened = undefined;
      flushRichSave(noteEditorKey(noteId));
    },
    home: `[data-record="${CSS.escape(`note:${noteId}`)}"] button`,
  });
  opened = { noteId, large, close };
  if (large && !isTouchScreen()) text()?.restoreSelection();
  bindAttachmentDrop([element], store, { kind: 'note', id: noteId });
}
