import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeHabit, makeNote, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { LocalSeries } from '#plan/document/calendar-types.ts';

const now = '2026-03-04T10:00:00.000Z';

function storeWithTags() {
  setClock(now);
  return makeStore({
    tasks: [makeTask('Mow', { tags: ['home', 'home/garden', 'yard'] }), makeTask('Read')],
    notes: [makeNote('Seeds', { tags: ['home/garden'] }), makeNote('Books', { tags: ['homework'] })],
    pillars: [makePillar('Home', { tags: ['home'] })],
    events: [
      makeEvent('Market', '2026-03-07', { sourceId: 'orvane-local', tags: ['home/garden'] }),
      makeEvent('Fair', '2026-03-07', { tags: ['home/garden'] }),
    ],
    localSeries: [{ id: 'lser-1', tags: ['home/garden'] } as LocalSeries],
    settings: { declaredTags: ['home/attic', 'zoo'] },
  });
}

test('renaming a tag renames the tags under it everywhere, and stamps the records that commits do not stamp', () => {
  const store = storeWithTags();
  expect(store.tags).toEqual(['home', 'home/attic', 'home/garden', 'homework', 'yard', 'zoo']);
  expect(store.tagCount('home')).toBe(4);
  store.renameTag('home', ' Yard ');
  const { tasks, notes, events, localSeries, settings } = store.data;
  expect(tasks[0]?.tags).toEqual(['yard', 'yard/garden']);
  expect(notes.map(({ tags, updatedAt }) => [tags, updatedAt])).toEqual([
    [['yard/garden'], now],
    [['homework'], undefined],
  ]);
  expect(events.map(({ tags, syncedAt }) => [tags, syncedAt])).toEqual([
    [['yard/garden'], now],
    [['home/garden'], undefined],
  ]);
  expect([localSeries[0]?.tags, settings.declaredTags]).toEqual([['yard/garden'], ['yard/attic', 'zoo']]);

  store.deleteTag('yard');
  expect(store.tags).toEqual(['homework', 'zoo']);
  store.undo();
  expect(store.undo()).toBe('Renamed the tag');
  expect(store.tagCount('home')).toBe(4);
});

test('a typed tag is normalized, or refused', () => {
  const store = makeStore({ notes: [makeNote('Seeds')], habits: [makeHabit('Water')] });
  store.addTagTo('note', 'n-seeds', '#Spring Garden');
  store.addTagTo('note', 'n-seeds', 'a//b/');
  store.addTagTo('note', 'n-seeds', 'spring-garden');
  store.addTagTo('note', 'n-seeds', 'no!');
  const note = () => store.data.notes[0];
  expect(note()?.tags).toEqual(['a/b', 'spring-garden']);
  expect(note()?.updatedAt).toBeDefined();
  store.removeTagFrom('note', 'n-seeds', 'a');
  store.removeTagFrom('note', 'n-seeds', 'a/b');
  expect(note()?.tags).toEqual(['spring-garden']);
  expect([store.declareTag('Zoo'), store.declareTag('Zoo'), store.declareTag('?')]).toEqual([
    'zoo',
    'zoo',
    null,
  ]);
  expect(store.data.settings.declaredTags).toEqual(['zoo']);
});
