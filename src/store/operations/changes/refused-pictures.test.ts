import { expect, test } from 'vitest';
import { makeGoal, makeNote, makeTask, makeVision } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

const file = (imageId: string) => ({
  id: `at-${imageId}`,
  imageId,
  name: 'a',
  type: '',
  size: 1,
  addedAt: '',
});
const block = (config: object) => ({ id: 'b', kind: 'image', config: { fit: 'cover', ...config } });
const page = (config: object) => ({
  id: 'view',
  name: 'View',
  order: 0,
  rows: [
    { id: 'r', height: 0, columns: [{ id: 'c', blocks: [block({ tabs: [{ block: block(config) }] })] }] },
  ],
});
const sketch = (...imageIds: string[]) => ({ id: 'sk', imgs: imageIds.map((imageId) => ({ imageId })) });

test.each([
  ['a file among others', { attachments: [file('old'), file('new')] }, { attachments: [file('old')] }],
  ['the only file', { attachments: [file('new')] }, {}],
])('%s is taken off a task', (_, fields, left) => {
  const store = makeStore({ tasks: [makeTask('Roof', fields)] });
  expect(store.takeOutPicture('new')).toBe(true);
  const { updatedAt: _stamp, fieldAt: _at, ...task } = store.data.tasks[0] ?? {};
  expect(task).toEqual(makeTask('Roof', left));
  expect([store.takeOutPicture('new'), store.canUndo]).toEqual([false, false]);
});

test('adding something that was refused can’t be undone any more, but what was done besides can', () => {
  const store = makeStore({ tasks: [makeTask('Roof')] });
  store.batch('Renamed', () => store.updateTask('t-roof', { title: 'Attic' }));
  store.batch('Attached', () => store.updateTask('t-roof', { attachments: [file('new')] }));
  store.batch('Added a picture', () => store.addNote({ title: 'Picture', imageId: 'new' }));
  expect(store.undoLabel).toBe('Added a picture');
  store.takeOutPicture('new');
  expect([store.undo(), store.data.tasks[0]?.title, store.canUndo]).toEqual(['Renamed', 'Roof', false]);
});

test('a refused picture is removed from everything that shows it, and the former one is put back', () => {
  const store = makeStore({
    settings: { avatarImageId: 'new' },
    notes: [
      makeNote('Roof', { imageId: 'new', sketches: [sketch('old', 'new')], updatedAt: '2024-01-01' }),
      makeNote('Picture', { imageId: 'new' }),
      makeNote('Wall', { imageId: 'old' }),
    ],
    goals: [makeGoal('Sail', { photo: { imageId: 'new' } })],
    pillarVisions: [makeVision('Table', { photo: { imageId: 'new' }, photos: [{ imageId: 'new' }] })],
    dashboards: [page({ imageId: 'new', url: null })],
  });
  const wall = store.data.notes[2];
  store.takeOutPicture('new', { imageId: 'old', url: undefined });
  const { notes, goals, pillarVisions, dashboards, settings } = store.data;
  expect(notes).toMatchObject([{ imageId: 'old', sketches: [sketch('old')] }, { imageId: 'old' }, {}]);
  expect(notes[0]?.updatedAt).not.toBe('2024-01-01');
  expect(notes[2]).toBe(wall);
  expect([goals[0]?.photo, pillarVisions[0]?.photo]).toEqual([{ imageId: 'old' }, { imageId: 'old' }]);
  expect(dashboards).toEqual([page({ imageId: 'old', url: null })]);
  expect(settings.avatarImageId).toBe('old');
});

test('a note that only held the picture is removed with it, and a note in the trash is restored without it', () => {
  const store = makeStore({
    notes: ['Picture', 'Roof', 'Wall'].map((title) => makeNote(title, { imageId: 'new' })),
    pillarVisions: [
      makeVision('Table', { photo: { imageId: 'new' }, photos: [{ imageId: 'new' }, { url: 'b' }] }),
    ],
  });
  store.deleteNote('n-wall');
  expect(store.canUndo).toBe(true);
  store.takeOutPicture('new');
  expect(store.data.notes.map(({ title, imageId }) => [title, imageId])).toEqual([['Roof', undefined]]);
  expect(store.data.pillarVisions[0]).toMatchObject({ photo: { url: 'b' }, photos: [{ url: 'b' }] });
  store.restoreFromTrash(store.trash[0]?.id ?? '');
  expect(store.data.notes.map(({ imageId }) => imageId)).toEqual([undefined, undefined]);
});
