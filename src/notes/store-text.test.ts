import { expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Note } from '#plan/document/note-types.ts';
import { noteText } from './store-text.ts';

test('somebody who continues writing in a note that was deleted elsewhere gets a single new note in the same place', () => {
  const store = makeStore({ notes: [makeNote('Plan')] });
  const pad = store.addNotepad('Trips');
  store.fileNote('n-plan', pad.id);
  const note = recordById(store.data.notes, 'n-plan') as Note;
  const { save } = noteText(store, note);
  store.updateNote(note.id, { title: 'Plans' });
  save('<p>One</p>', 'One');
  store.deleteNote(note.id);
  for (const words of ['One two', 'One two three', '']) save(`<p>${words}</p>`, words);
  save('<p>Four</p>', 'Four');
  const written = store.data.notes.filter(({ title }) => title);
  expect(written).toMatchObject([{ title: 'Plans', body: 'Four', notebookId: pad.id }]);
});
