import { expect, test } from 'vitest';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Note } from '#plan/document/note-types.ts';
import { noteTextKeeper } from './store-text.ts';

test('what another device has written on a note stays while the person goes on writing here', () => {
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

  // Each pause in the typing stores the line anew.
  store.updateNote(note.id, { html: '<p>Eggs</p><p>Milk</p><p>Tea</p>', body: 'Eggs\nMilk\nTea' });
  keep('<p>Milk and</p>', 'Milk and');
  keep('<p>Milk and rice</p>', 'Milk and rice');
  expect(note.body).toBe('Eggs\nMilk and rice\nTea');
});
