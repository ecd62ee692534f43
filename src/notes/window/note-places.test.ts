import { expect, test } from 'vitest';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { placesOfNote } from './note-places.ts';

test('a note says on which pages it is shown: on its own, with its notebook, and in Feed Boxes', () => {
  const store = makeStore({ notes: [makeNote('Plan'), makeNote('Other')] });
  const pad = store.addNotepad('Trips');
  const view = (name: string, block: Partial<Block>, hidden = false) => {
    const layout = store.edit(store.addDashboard(name));
    layout.rows = [{ id: name, height: 0, hidden, columns: [{ id: `${name}-c`, blocks: [block as Block] }] }];
    store.commit();
  };
  const all = { kinds: ['note'], all: true };
  view('Itself', { id: 'b1', kind: 'notepad', config: { noteId: 'n-plan' } });
  view('Hidden', { id: 'b2', kind: 'notepad', config: { noteId: 'n-plan' } }, true);
  view('Its notebook', { id: 'b3', kind: 'notepad', config: { source: 'notebook', notepadId: pad.id } });
  view('In a tab', {
    id: 'b4',
    kind: 'tabs',
    config: { tabs: [{ id: 't', name: '', block: { id: 'b5', kind: 'feed', config: { feed: all } } }] },
  });
  const labels = () => placesOfNote(store, 'n-plan').map(({ label }) => label);
  expect(labels()).toEqual(['Itself', 'In a tab']);
  store.fileNote('n-plan', pad.id);
  expect(labels()).toEqual(['Itself', 'Its notebook', 'In a tab']);
});
