import { expect, test } from 'vitest';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Note } from '#plan/document/note-types.ts';
import { noteTextKeeper } from './store-text.ts';

test('text that another device writes on a note is kept while the person continues writing here', () => {
  const store = makeStore({ notes: [makeNote('Plan', { body: 'Milk' })] });
  const note = store.data.notes[0] as Note;
  const keep = noteTextKeeper(store, note);
  keep('<p>Milk</p><p>Bread</p>', 'Milk\nBread');
  expect(note.body).toBe('Milk\nBread');

  store.updateNote(note.id, { html: '<p>Eggs</p><p>Milk</p><p>Bread</p>', body: 'Eggs\nMilk\nBread' });
  keep('<p>Milk</p><p>Rye bread</p>', 'Milk\nRye bread');
  expect(note).toMatchObject({
    html: '<p>Eggs</p><p>Milk</p><p>Rye bread</p>',
    body: 'Eggs\nMilk\nRye bread',
  });
  keep('<p>Milk</p>', 'Milk');
  expect(note.body).toBe('Eggs\nMilk');

  // Each pause in typing saves the line again.
  store.updateNote(note.id, { html: '<p>Eggs</p><p>Milk</p><p>Tea</p>', body: 'Eggs\nMilk\nTea' });
  keep('<p>Milk and</p>', 'Milk and');
  keep('<p>Milk and rice</p>', 'Milk and rice');
  expect(note.body).toBe('Eggs\nMilk and rice\nTea');
});

test('somebody who continues writing in a note that was deleted elsewhere gets a single new note in the same place', () => {
  const store = makeStore({ notes: [makeNote('Plan')] });
  const note = store.data.notes[0] as Note;
  const pad = store.addNotepad('Trips');
  store.fileNote(note.id, pad.id);
  const keep = noteTextKeeper(store, note);
  keep('<p>One</p>', 'One');
  store.deleteNote(note.id);
  for (const words of ['One two', 'One two three', '']) keep(`<p>${words}</p>`, words);
  keep('<p>Four</p>', 'Four');
  const written = store.data.notes.filter(({ title }) => title);
  expect(written).toMatchObject([{ title: 'Plan', body: 'Four', notebookId: pad.id }]);
});
