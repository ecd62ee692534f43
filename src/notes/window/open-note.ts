import './note-window.css';
import { recordById } from '#foundation/records.ts';
import { bindAttachmentDrop } from '#notes/attachments/item-attachments.ts';
import { flushAllRichSaves, flushRichSave } from '#notes/editor/drafts.ts';
import { noteDisplayTitle } from '#plan/notes/note-title.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { flushName, type ItemWindow, openItemWindow } from '#tasks/window/item-window.ts';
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
  const closing = opened;
  opened = undefined;
  if (!closing) return;
  flushRichSave(noteEditorKey(closing.noteId));
  closing.close();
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

  let window: ItemWindow | undefined;
  const mine: OpenNote = { noteId, large, close: () => window?.close() };
  opened = mine;
  const close = () => {
    if (opened === mine) closeNote();
  };
  const resize = () => {
    close();
    openNote(store, noteId, undefined, { large: !large });
  };
  window = openItemWindow({
    className: large ? 'is-note is-sheet' : 'is-note',
    label: () => noteDisplayTitle(current() ?? { title: '', body: '' }),
    draw: () => {
      const note = current();
      return note && (large ? noteSheetBody : noteWindowBody)({ store, note, close, resize });
    },
    // Only the title is saved here, because the editor saves the text itself.
    flush: () => {
      if (window) flushName(window.element, (typed, before) => renameNote(store, noteId, typed, before));
    },
    cancel: close,
    onGone: close,
    home: `[data-record="${CSS.escape(`note:${noteId}`)}"] button`,
  });
  bindAttachmentDrop([window.element], store, { kind: 'note', id: noteId });
}

onLeavePage(closeNote);
