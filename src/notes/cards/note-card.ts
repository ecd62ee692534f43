import '#notes/note-colours.css';
import './note-card.css';
import './note-looks.css';
import { recordById } from '#foundation/records.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeButton, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { memo } from '#foundation/ui/parts.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import { notePictureView } from '#notes/pictures/note-picture.ts';
import { sketchCover } from '#notes/sketch/note-sketches.ts';
import type { Note } from '#plan/document/note-types.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { priorityPinButton } from '#tasks/row/priority-pin.ts';
import { checklistPreview } from './text-preview.ts';

function drawNoteCard(store: PlanStore, note: Note, hidesNotebook = false): HTMLElement {
  const { id, title, body, colour, pinned, starred, notebookId, attachments = [] } = note;
  const cover = notePictureView(note) ?? sketchCover(note);
  const isPinned = Boolean(pinned || starred);
  const notebook = hidesNotebook ? undefined : recordById(store.data.notepads, notebookId);
  const text = body.trim();
  const marks = ['note-card', 'is-ref', isPinned && 'pinned', colour && `nc-${colour}`, cover && 'has-image'];
  const open = () => void openScreen('openNote', store, id, card);
  const card = buildElement(
    'div',
    {
      class: marks.filter(Boolean).join(' '),
      role: 'group',
      'aria-label': title || 'Untitled',
    },
    cover,
    makeDiv(
      'note-ref-head',
      makeSign('note-ref-grip', '⠿'),
      makeButton(title ? 'note-ref-title' : 'note-ref-title is-blank', open, title || 'Untitled'),
      priorityPinButton(store, 'note', id, isPinned),
    ),
    text && checklistPreview(text),
    attachments.length > 0 &&
      makeDiv('note-card-files', '📎', makeSpan('one-line', attachments.map(({ name }) => name).join(', '))),
    notebook && makeDiv('note-ref-meta', `in ${notebook.name}`),
  );
  card.title = 'Open this note';
  wholeCardOpener(card, open);
  return makeDraggable(card, id, 'note');
}

/** A note as a card that opens it and can be dragged. */
export const renderNoteCard = memo((_store, note) => note.id, drawNoteCard);
