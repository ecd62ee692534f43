import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { sortedNotebooks } from '#notes/window/filing.ts';
import type { Note } from '#plan/document/note-types.ts';
import { noteDisplayTitle, pageDisplayTitle } from '#plan/notes/note-title.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The value of the option for creating something new, in both menus. */
const newValue = '+';

const option = (value: string, label: string) => buildElement('option', { value }, label);

const group = (label: string, options: HTMLOptionElement[]) =>
  options.length > 0 && buildElement('optgroup', { label }, options);

/** A menu of notes: loose ones, pages of notebooks, or a new one. `onPick` gets the id of the chosen note. */
export function makeNotePicker(
  store: PlanStore,
  selectedId: string | undefined,
  onPick?: (noteId: string) => void,
): HTMLSelectElement {
  const loose = store.data.notes.filter(({ notebookId }) => !store.notepad(notebookId));
  const lastWritten = ({ updatedAt, createdAt }: Note) => updatedAt ?? createdAt;
  const notes = sortedBy(loose, lastWritten, (a, b) => compareKeys(b, a));
  const select = buildElement(
    'select',
    { class: 'cmp-input np-pick', 'aria-label': 'Note' },
    option('', 'Pick a note'),
    option(newValue, 'A new note'),
    group(
      'Notes',
      notes.map((note) => option(note.id, noteDisplayTitle(note))),
    ),
    sortedNotebooks(store).map(({ name, sections }) =>
      group(
        name,
        sections.flatMap((section) =>
          store.sectionPages(section.id).map((page) => {
            const title = pageDisplayTitle(page);
            return option(page.id, sections.length > 1 ? `${section.name} › ${title}` : title);
          }),
        ),
      ),
    ),
  );
  select.value = selectedId ?? '';
  if (select.selectedIndex < 0) select.value = '';
  if (onPick) {
    select.addEventListener('change', () => {
      const id = pickedNote(store, select);
      if (id) onPick(id);
    });
  }
  return select;
}

/** The id of the chosen note. If this is a new one, it is created now. */
export function pickedNote(store: PlanStore, { value }: HTMLSelectElement): string | undefined {
  if (value !== newValue) return value || undefined;
  return store.batch('Added a note', () => store.addNote()).id;
}

/**
 * A menu of notebooks, or a new one. Without a selection, the first one is selected, or none if `onPick` is called as
 * soon as one is chosen.
 */
export function buildNotebookSelect(
  store: PlanStore,
  selectedId: string | undefined,
  onPick?: (notebookId: string) => void,
): HTMLSelectElement {
  const notebooks = sortedNotebooks(store);
  const selected = store.notepad(selectedId)?.id;
  const select = buildElement(
    'select',
    { class: 'cmp-input np-pick', 'aria-label': 'Notebook' },
    onPick && !selected && option('', 'Pick a notebook'),
    option(newValue, 'A new notebook'),
    notebooks.map(({ id, name }) => option(id, name)),
  );
  select.value = selected ?? (onPick ? '' : (notebooks[0]?.id ?? newValue));
  if (onPick) {
    select.addEventListener('change', () => {
      const id = pickedNotebook(store, select);
      if (id) onPick(id);
    });
  }
  return select;
}

/** The id of the chosen notebook. If this is a new one, it is created now. */
export function pickedNotebook(store: PlanStore, { value }: HTMLSelectElement): string {
  if (value !== newValue) return value;
  return store.batch('Added a notebook', () => store.addNotepad('Notebook')).id;
}
