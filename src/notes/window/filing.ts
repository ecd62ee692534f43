import { buildElement } from '#foundation/ui/element.ts';
import type { Note, Notebook } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The notebooks in the person's order. */
export const sortedNotebooks = ({ data: { notepads } }: Pick<PlanStore, 'data'>): Notebook[] =>
  notepads.toSorted((a, b) => a.order - b.order);

/**
 * Files a note as the last page of a section, or of the notebook's first section if none is given. Without a notebook,
 * the note becomes a loose one.
 */
export function fileNoteIn(
  store: PlanStore,
  note: Pick<Note, 'id'>,
  notebookId: string | null,
  sectionId?: string,
): void {
  const name = store.notepad(notebookId)?.name;
  store.batch(name ? `Filed in ${name}` : 'Took the note out of its notebook', () =>
    store.fileNote(note.id, notebookId, sectionId),
  );
}

/** A menu for choosing the notebook of a note, and the section if there are several. */
export function fileNotePicker(store: PlanStore, note: Note): HTMLSelectElement {
  const isHere = (pad: Notebook, sectionId: string) =>
    pad.id === note.notebookId && (pad.sections.length < 2 || sectionId === note.sectionId);
  const places = sortedNotebooks(store).flatMap((pad) =>
    pad.sections.map(({ id, name }) => ({
      pad,
      sectionId: id,
      label: pad.sections.length > 1 ? `${pad.name} › ${name}` : pad.name,
    })),
  );
  const select = buildElement(
    'select',
    { class: 'cmp-input', title: 'Notebook', 'aria-label': 'Notebook' },
    buildElement('option', { value: '' }, 'No notebook'),
    places.map(({ label }, index) => buildElement('option', { value: String(index) }, label)),
  );
  const now = places.findIndex(({ pad, sectionId }) => isHere(pad, sectionId));
  select.value = now < 0 ? '' : String(now);
  select.addEventListener('change', () => {
    const place = select.value ? places[Number(select.value)] : undefined;
    fileNoteIn(store, note, place?.pad.id ?? null, place?.sectionId);
  });
  return select;
}
