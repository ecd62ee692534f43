import { expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Note } from '#plan/document/note-types.ts';
import { tasksOfNote } from '#plan/notes/note-tasks.ts';
import { noteText } from './store-text.ts';

test('somebody who continues writing in a note that was deleted elsewhere has it back, with all that belongs to it', async () => {
  const attachments = [
    { id: 'at-map', name: 'Map.pdf', mime: 'application/pdf', imageId: 'im-map', addedAt: '' },
  ];
  const store = makeStore({
    notes: [makeNote('Plan', { attachments: attachments as never })],
    tasks: [makeTask('Pack', { noteId: 'n-plan' })],
  });
  const pad = store.addNotepad('Trips');
  store.fileNote('n-plan', pad.id);
  const { save } = noteText(store, recordById(store.data.notes, 'n-plan') as Note);
  store.deleteNote('n-plan');
  await Promise.resolve();
  for (const words of ['', 'One', 'One two']) save(`<p>${words}</p>`, words);
  const back = { id: 'n-plan', body: 'One two', notebookId: pad.id, attachments: [{ imageId: 'im-map' }] };
  expect(store.data.notes.filter(({ title }) => title)).toMatchObject([back]);
  expect(tasksOfNote(store.data, 'n-plan')).toHaveLength(1);
  expect(store.trash).toEqual([]);
  // Neither Ctrl+Z nor “Undo” after the deletion takes the new words away.
  store.undo();
  expect(store.data.notes.filter(({ title }) => title)).toMatchObject([back]);

  store.deleteNotepad(pad.id);
  await Promise.resolve();
  save('<p>Three</p>', 'Three');
  expect(store.data.notes.filter(({ title }) => title)).toMatchObject([{ id: 'n-plan', body: 'Three' }]);
  expect(store.data.notepads).toEqual([]);
});

test('if the trash no longer has the note, the text gets a single new note in the same place', async () => {
  const store = makeStore({ notes: [makeNote('Plan')] });
  const pad = store.addNotepad('Trips');
  store.fileNote('n-plan', pad.id);
  const note = recordById(store.data.notes, 'n-plan') as Note;
  const { save } = noteText(store, note);
  store.updateNote(note.id, { title: 'Plans' });
  save('<p>One</p>', 'One');
  store.deleteNote(note.id);
  await Promise.resolve();
  store.emptyTrash();
  for (const words of ['One two', 'One two three', '']) save(`<p>${words}</p>`, words);
  save('<p>Four</p>', 'Four');
  const written = store.data.notes.filter(({ title }) => title);
  expect(written).toMatchObject([{ title: 'Plans', body: 'Four', notebookId: pad.id }]);
});
