import { expect, test } from 'vitest';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { mergeNoteEdits, type NoteEdit } from './note-edits.ts';

/** The text of a note after "Milk" was edited on a widget. */
function merged(now: string, edited: string, { html, ...edit }: Partial<NoteEdit & { html: string }> = {}) {
  const store = makeStore({ notes: [makeNote('Shop', { body: now, ...(html && { html }) })] });
  const given = { id: 'n-shop', title: 'Shop', body: edited, base: 'Milk', at: 5, ...edit };
  expect(mergeNoteEdits(store, [given])).toEqual([{ id: 'n-shop', at: 5 }]);
  const [note] = store.data.notes;
  return { title: note?.title, body: note?.body, html: note?.html };
}

const long = `Milk${'x'.repeat(6_000)}`;

test.each([
  ['a line is added', 'Milk', 'Milk\nEggs', 'Milk\nEggs'],
  ['a line is added after the application has added one', 'Milk\nBread', 'Milk\nEggs', 'Milk\nBread\nEggs'],
  ['text is added after a line that was deleted', 'Bread', 'Milk and honey', 'Bread\n and honey'],
  ['the added text is already there', 'Milk\nBread\nEggs', 'Milk\nEggs', 'Milk\nBread\nEggs'],
  ['the last line only ends with the added text', 'Milk\nOat milk', 'Milk\nmilk', 'Milk\nOat milk\nmilk'],
  ['a line is added to a note that the application has cleared', '', 'Milk\nEggs', 'Eggs'],
  ['the text was rewritten', 'Milk', 'Eggs', 'Eggs'],
  ['the start of a long text was rewritten', long, 'Eggs', long.replace('Milk', 'Eggs')],
  ['the start of a long text was rewritten on both sides', `Rye${long}`, 'Eggs', `Rye${long}`],
  ['text is added to a long one', long, 'Milk\nEggs', `${long}\nEggs`],
])('%s', (_, now, edited, body) => {
  expect(merged(now, edited).body).toBe(body);
});

test('an edit changes the title, and keeps the formatting of the text', () => {
  const html = '<p><b>Milk</b></p>';
  expect(merged('Milk\nBread', 'Milk', { title: 'Food', html })).toEqual({
    title: 'Food',
    body: 'Milk\nBread',
    html,
  });
  expect(merged('Milk', 'Milk\nEggs', { html }).html).toBe(`${html}<p>Eggs</p>`);
  expect(merged('Milk', 'Milk\n<Eggs>', { html: '<p>Milk</p>' }).html).toBe('<p>Milk</p><p>&lt;Eggs&gt;</p>');
});

test('text added to an empty note starts on its first line, and deleted text doesn’t come back', () => {
  expect(merged('', 'Eggs', { base: '' })).toMatchObject({ body: 'Eggs', html: '<p>Eggs</p>' });
  expect(merged('Milk', 'Milk\nEggs\nBread', { base: 'Milk\nEggs' }).body).toBe('Milk\nBread');
});

test('a note that was renamed elsewhere keeps its new title when a widget with the old one is edited', () => {
  const store = makeStore({ notes: [makeNote('Shop', { body: 'Milk' }), makeNote('', { body: 'Milk' })] });
  const before = structuredClone(store.data.notes);
  for (const { id } of before) store.updateNote(id, { title: 'Food' });
  mergeNoteEdits(
    store,
    before.map(({ id, title }) => ({ id, title, body: 'Milk\nEggs', base: 'Milk', at: 5 })),
  );
  expect(store.data.notes.map(({ title, body }) => [title, body])).toEqual([
    ['Food', 'Milk\nEggs'],
    ['Food', 'Milk\nEggs'],
  ]);
});

test('an edit of a deleted note is discarded, and one without a note is skipped', () => {
  const store = makeStore({});
  const edits = [{ id: 'n-gone', body: 'Eggs', at: 3 }, { body: 'Eggs', at: 4 } as NoteEdit];
  expect(mergeNoteEdits(store, edits)).toEqual([{ id: 'n-gone', at: 3 }]);
});
