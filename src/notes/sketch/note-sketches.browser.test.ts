import { afterEach, expect, test, vi } from 'vitest';
import '#foundation/theme.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { makeNote } from '#kit/plans.ts';
import { drawLine } from '#kit/pointer.ts';
import { buttonsNamed, press, toastText } from '#kit/screen.ts';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import { makeStore } from '#kit/stores.ts';
import { newSketchNote, sketchBlocks, sketchCover } from './note-sketches.ts';

afterEach(() => document.body.replaceChildren());

test('a note shows its sketches with their text as name, and a removed sketch can be restored to its place', () => {
  const sketches = ['a', 'b', 'c'].map((id) => makeSketch({ id, strokes: [makeStroke([[1, 1]])] }));
  const write = (v: string, y: number) => ({ id: v, x: 0, y, size: 20, c: '#000000', v });
  sketches[2] = makeSketch({ id: 'c', texts: [write('the boat', 300), write('Paint', 20)] });
  const store = makeStore({
    notes: [makeNote('Trip', { sketches }), makeNote('Plain', { sketches: [{ id: 'x' }] })],
  });
  const ids = () => store.data.notes[0]?.sketches?.map(({ id }) => id);
  document.body.append(followedDiv('', () => [sketchBlocks(store, 'n-trip') ?? new Text()]));
  expect(buttonsNamed('Sketch 3 (Paint the boat): open to keep drawing')).toHaveLength(1);
  buttonsNamed('Remove this sketch')[0]?.click();
  expect([ids(), buttonsNamed('Remove this sketch').length]).toEqual([['b', 'c'], 2]);
  expect(toastText()).toBe('Removed the sketch');
  press('Undo');
  expect(ids()).toEqual(['a', 'b', 'c']);
  buttonsNamed('Remove this sketch')[1]?.click();
  expect([store.undo(), ids()]).toEqual(['Removed a sketch', ['a', 'b', 'c']]);
  const plain = store.data.notes[1];
  expect(plain && sketchCover(plain)).toBeNull();
});

test.each([undefined, 'right'] as const)(
  'a sketch of ten pages is readable in its note, where its pages scroll (%s)',
  (dir) => {
    const page = { pw: 1200, ph: 1600 };
    const size = dir ? { w: 12_000, h: 1600, dir } : { w: 1200, h: 16_000 };
    const store = makeStore({ notes: [makeNote('Trip', { sketches: [makeSketch({ ...page, ...size })] })] });
    const place = makeDiv('', sketchBlocks(store, 'n-trip'));
    place.style.width = '330px';
    document.body.append(place);
    // Each page is an image of its own, so that paper doesn't cut it.
    const pages = [...place.querySelectorAll('canvas')].map((canvas) => canvas.getBoundingClientRect());
    expect(pages).toHaveLength(10);
    expect(Math.min(...pages.map(({ width }) => width))).toBeGreaterThan(300);
    expect(Math.min(...pages.map(({ height }) => height))).toBeGreaterThan(400);
    expect(place.offsetHeight).toBeLessThan(440);
    expect(place.scrollWidth).toBe(330);
  },
);

test('wide pages side by side are shown whole, at any width of their note', () => {
  const size = { pw: 1600, ph: 1200, w: 3200, h: 1200, dir: 'right' } as const;
  const store = makeStore({ notes: [makeNote('Trip', { sketches: [makeSketch(size)] })] });
  const place = makeDiv('', sketchBlocks(store, 'n-trip'));
  document.body.append(place);
  for (const width of [330, 900]) {
    place.style.width = `${width}px`;
    const shown = place.querySelector('.sk-block-pic');
    expect(shown?.scrollWidth).toBe(shown?.clientWidth);
    expect(shown?.parentElement?.scrollHeight).toBe(shown?.parentElement?.clientHeight);
  }
});

test('a new sketch becomes a note in its notebook, or none if nothing is drawn', async () => {
  const pad = {
    id: 'np',
    name: 'Ideas',
    sections: [{ id: 'ns', name: 'One' }],
    order: 0,
    createdAt: '2024-01-01',
  };
  const store = makeStore({ notes: [], notepads: [pad] });
  const done = vi.fn();
  // The editor is loaded when it is first used.
  const opened = () => vi.waitUntil(() => document.querySelector('.sk-live'));
  newSketchNote(store, done, { notebookId: 'np' });
  await opened();
  press('Save');
  expect(done).toHaveBeenLastCalledWith(undefined);
  const onMade = vi.fn();
  newSketchNote(store, done, { notebookId: 'np', title: ' House ', body: 'With a door', onMade });
  const stage = await opened();
  expect(onMade).not.toHaveBeenCalled();
  drawLine(stage, 'pen', [
    [200, 200],
    [250, 220],
  ]);
  // The note exists as soon as the person pauses, and a single undo removes all of it.
  const house = { title: 'House', body: 'With a door', notebookId: 'np', sectionId: 'ns' };
  await vi.waitFor(() => expect(store.data.notes).toMatchObject([{ ...house, sketches: [{}] }]));
  expect(onMade).toHaveBeenCalledOnce();
  drawLine(stage, 'pen', [
    [200, 200],
    [250, 220],
  ]);
  press('Save');
  expect(store.data.notes).toMatchObject([{ ...house, sketches: [{ strokes: [{}, {}] }] }]);
  expect(done).toHaveBeenLastCalledWith(store.data.notes[0]?.id);
  store.undo();
  expect([store.data.notes, store.canUndo]).toEqual([[], false]);
});
