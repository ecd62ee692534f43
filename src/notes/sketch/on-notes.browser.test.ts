import { afterEach, expect, test, vi } from 'vitest';
import { followedDiv } from '#foundation/ui/parts.ts';
import { makeNote } from '#kit/plans.ts';
import { drawLine } from '#kit/pointer.ts';
import { buttonsNamed, press, toastText } from '#kit/screen.ts';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import { makeStore } from '#kit/stores.ts';
import { newSketchNote, sketchBlocks, sketchCover } from './on-notes.ts';

afterEach(() => document.body.replaceChildren());

test('A note shows its sketches; one that is removed comes back to its place', () => {
  const sketches = ['a', 'b', 'c'].map((id) => makeSketch({ id, strokes: [makeStroke([[1, 1]])] }));
  const store = makeStore({
    notes: [makeNote('Trip', { sketches }), makeNote('Plain', { sketches: [{ id: 'x' }] })],
  });
  const ids = () => store.data.notes[0]?.sketches?.map(({ id }) => id);
  document.body.append(followedDiv('', () => [sketchBlocks(store, 'n-trip') ?? new Text()]));
  expect(buttonsNamed('Sketch 3: open to keep drawing')).toHaveLength(1);
  buttonsNamed('Remove this sketch')[0]?.click();
  expect([ids(), buttonsNamed('Remove this sketch').length]).toEqual([['b', 'c'], 2]);
  expect(toastText()).toBe('Removed the sketch');
  press('Undo');
  expect(ids()).toEqual(['a', 'b', 'c']);
  const plain = store.data.notes[1];
  expect(plain && sketchCover(plain)).toBeNull();
});

test('A sketch by itself becomes a note in its notebook, and none when nothing is drawn', async () => {
  const pad = {
    id: 'np',
    name: 'Ideas',
    sections: [{ id: 'ns', name: 'One' }],
    order: 0,
    createdAt: '2024-01-01',
  };
  const store = makeStore({ notes: [], notepads: [pad] });
  const done = vi.fn();
  // The editor comes with its first use.
  const opened = () => vi.waitUntil(() => document.querySelector('.sk-live'));
  newSketchNote(store, done, { notebookId: 'np' });
  await opened();
  press('Save');
  expect(done).toHaveBeenLastCalledWith(undefined);
  newSketchNote(store, done, { notebookId: 'np', title: ' House ' });
  drawLine(await opened(), 'pen', [
    [200, 100],
    [250, 120],
  ]);
  press('Save');
  expect(store.data.notes).toMatchObject([
    { title: 'House', notebookId: 'np', sectionId: 'ns', sketches: [{}] },
  ]);
  expect(done).toHaveBeenLastCalledWith(store.data.notes[0]?.id);
});
