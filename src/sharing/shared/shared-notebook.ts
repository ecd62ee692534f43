/*
 * Draws a shared notebook as sections of page cards, with a field in each section for adding a
 * page if the person may do so. Notes are read from the engine's records and sorted into sections
 * again at each refill, and edits and new pages go back through the engine. Cards are kept by
 * record id while their notes come and go, so an open editor isn't replaced under the person's
 * hands. Titles that were begun but not added live in a map outside the page, so they outlast a
 * redraw.
 */
import './shared-notebook.css';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { recordById } from '#foundation/records.ts';
import { appendChildren, buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import { renameableLabel, textInput } from '#foundation/ui/fields.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { followChanges } from '#foundation/ui/redraw.ts';
import { configNote } from '#foundation/ui/setting-rows.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import { renderRichView } from '#notes/rich-view.ts';
import { noteHtml } from '#plan/notes/markup.ts';
import { noteDisplayTitle } from '#plan/notes/note-title.ts';
import { inSharedOrder } from '#plan/sharing/board-task.ts';
import type { LaneSummary, Share, SharedNote } from '#plan/sharing/share-state.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { deletionLine } from './deletion-line.ts';
import type { SharedPageHooks } from './page-hooks.ts';
import { sharedHeaderPieces } from './share-settings.ts';

/**
 * The records of a share can be of several kinds, so the notes have to be picked out.
 */
const sharedNotes = (engine: ShareEngine, shareId: string): SharedNote[] =>
  engine.recordsOf(shareId).filter((record): record is SharedNote => record.kind === 'note');

/** One page of a shared notebook. */
function noteCard(engine: ShareEngine, note: SharedNote, canEdit: boolean): HTMLElement {
  // `data` is the note as it was when the card was built. Whatever needs the present state has to
  // go through `find` or `latest`.
  const { share_id, record_id: id, data } = note;
  const find = () => sharedNotes(engine, share_id).find((each) => each.record_id === id)?.data;
  // What was written here and then refused stays until the person has left the page.
  let hasWritten = false;
  // Gives the editor the stored note, but with the refused text in place of the stored one if the
  // person wrote on this card. Undefined means that the page is gone.
  const latest = () => {
    const stored = find();
    // If the page is restored, the editor itself puts these words back.
    hasWritten &&= stored !== undefined;
    // Refused text is asked for only after writing on this card, so a newly built card starts from
    // the stored words.
    const refused = hasWritten ? engine.refusedText(share_id, id, 'html') : undefined;
    return stored && refused !== undefined ? { ...stored, html: refused } : stored;
  };
  const markup = noteHtml(data);
  const card = buildElement('article', {
    class: 'shared-page-card',
    dataset: { record: `shared-note:${id}` },
    'aria-label': data.title || 'Untitled',
  });
  if (!canEdit) {
    appendChildren(card, [
      data.title && makeDiv('shared-page-title', data.title),
      markup && renderRichView(markup),
    ]);
    return card;
  }
  appendChildren(card, [
    deletionLine(engine, share_id, id),
    renameableLabel(
      data.title,
      'shared-page-title',
      (typed) => {
        const title = typed.trim();
        if (title !== data.title) void engine.editNote(share_id, id, { title });
      },
      'Untitled',
    ),
    createRichEditor({
      key: `shared:${share_id}:${id}`,
      html: markup,
      placeholder: 'Write…',
      toolsWhenLarge: true,
      latest,
      nameNow() {
        // The name is taken from the same words that the editor gets, so a title that depends on
        // the text also follows a refused text.
        const stored = latest();
        return stored && noteDisplayTitle(stored);
      },
      save(html, body) {
        // The flag is set before the edit is sent, so a refusal finds it in place. For a page that
        // is gone it becomes false, as in `latest`.
        hasWritten = find() !== undefined;
        void engine.editNote(share_id, id, { html, body });
      },
    }),
  ]);
  return card;
}

/**
 * The pages that `notesNow` returns. While the person is writing on one of them, the others come and go nevertheless,
 * and theirs stays.
 */
function pageCards(engine: ShareEngine, canEdit: boolean, notesNow: () => SharedNote[]): HTMLElement {
  const place = makeDiv('shared-pages');
  const cards = new Map<string, HTMLElement>();
  const fill = () => {
    // If the cards are a and b and the notes are now b and c, a is removed, b is left alone and c
    // is added. Rebuilding b would lose its focus and caret.
    const notes = new Map(notesNow().map((note) => [note.record_id, note]));
    for (const [id, card] of cards) {
      // A card with the focus stays even if its note has gone. It remains in the map too, so a
      // later fill can remove it once the focus is elsewhere.
      if (notes.has(id) || card.contains(document.activeElement)) continue;
      card.remove();
      cards.delete(id);
    }
    for (const [id, note] of notes) {
      if (cards.has(id)) continue;
      const card = noteCard(engine, note, canEdit);
      cards.set(id, card);
      place.append(card);
    }
  };
  fill();
  followChanges(place, fill);
  return place;
}

/** The names of pages that were typed but not added yet, by share and section. */
const begunPages = new Map<string, string>();

/**
 * Without sections the key ends in 'null', such as 's1 null' for the share 's1'. Reading and
 * writing both go through here, so they agree on that.
 */
const placeOf = (shareId: string, sectionId: string | null): string => `${shareId} ${sectionId}`;

/** The field that adds a page to a section. Without the right to do that, what was begun there can still be copied. */
function addField(engine: ShareEngine, shareId: string, sectionId: string | null): HTMLElement {
  const place = placeOf(shareId, sectionId);
  const field = textInput('+ Add a note', begunPages.get(place));
  field.ariaLabel = 'Add a note';
  field.classList.add('shared-note-add');
  field.readOnly = !engine.can(shareId, 'create');
  field.addEventListener('input', () => begunPages.set(place, field.value));
  field.addEventListener('keydown', (event) => {
    const title = field.value.trim();
    // An Enter that only confirms a composed character, as in Japanese input, must not add the
    // page. A title of nothing but spaces isn't added either.
    if (event.key !== 'Enter' || event.isComposing || !title) return;
    event.preventDefault();
    field.value = '';
    // Setting the value in code fires no input event, so the kept title has to be removed
    // separately. Otherwise it would be back in the field after the next redraw.
    begunPages.delete(place);
    void engine.addNote(shareId, title, sectionId);
  });
  return field;
}

/** The page of a shared notebook. */
export function renderSharedNotebook(
  engine: ShareEngine,
  { id: shareId, name, meta }: Share,
  go: ShellHooks['go'],
  hooks: SharedPageHooks,
): HTMLElement {
  const canAdd = engine.can(shareId, 'create');
  const canEdit = engine.can(shareId, 'edit');
  const notesNow = () => inSharedOrder(sharedNotes(engine, shareId));
  // `toSorted` makes a copy, so the lanes in the share's meta keep their order.
  const sections = (meta?.lanes ?? []).toSorted((a, b) => a.order - b.order);
  // A note whose section is unknown goes to the first one, so it doesn't vanish from the page.
  // Without any sections the result is undefined, which matches the single undefined section drawn
  // below.
  const sectionOf = ({ data }: SharedNote) => (recordById(sections, data.laneId) ?? sections[0])?.id;
  const drawSection = (section: LaneSummary | undefined): Child => {
    // A lone section has no visible heading, but its name still serves as the label for screen
    // readers.
    return buildElement(
      'section',
      { 'aria-label': section?.name },
      sections.length > 1 && buildElement('h2', { class: 'shared-part' }, section?.name),
      pageCards(engine, canEdit, () => notesNow().filter((note) => sectionOf(note) === section?.id)),
      (canAdd || begunPages.get(placeOf(shareId, section?.id ?? null))) &&
        addField(engine, shareId, section?.id ?? null),
    );
  };
  return makeDiv(
    'view shared-page is-wide',
    makeDiv(
      'shared-bar wrap-row',
      renderGlyph(meta?.glyph || '📓', null, 20),
      buildElement('h1', { class: 'page-title' }, name || 'Notebook'),
      sharedHeaderPieces(engine, shareId, { noun: 'notebook', places: hooks, left: () => go('notes') }),
    ),
    notesNow().length === 0 && !canAdd
      ? emptyText('None')
      : (sections.length > 0 ? sections : [undefined]).map(drawSection),
    !canAdd && !canEdit && configNote('You can view this notebook. The owner can change that.'),
  );
}
