import { expect, test } from 'vitest';
import { makeStore } from '#kit/stores.ts';
import { zonesForDay } from '#plan/calendar/zones.ts';
import type { PlanStore } from '#store/plan-store.ts';

const hours = { start: '09:00', end: '11:00' };
const [monday, wednesday, thursday] = ['2026-03-02', '2026-03-04', '2026-03-05'];
const week = ['2026-03-02', '2026-03-03', '2026-03-04', '2026-03-05', '2026-03-06', '2026-03-07'];

/** On which days of the first week of March zones are held, and at what time. */
const heldIn = (store: PlanStore) =>
  week.flatMap((day) =>
    zonesForDay(store.data, day, { dns: true }).map(({ start }) => `${day.slice(-1)} ${start}`),
  );

test('a repeating zone is moved or left out once, or always', () => {
  const store = makeStore();
  const zone = store.addTimeBlock({
    name: 'Deep work',
    date: monday,
    until: '2026-12-31',
    repeat: [1, 3, 5],
    ...hours,
  });
  const later = { date: thursday, start: '13:00', end: '14:00' };
  store.moveTimeBlock(zone.id, wednesday, later, 'one');
  expect(heldIn(store)).toEqual(['2 09:00', '5 13:00', '6 09:00']);
  store.deleteTimeBlock(zone.id, wednesday);
  expect(heldIn(store)).toEqual(['2 09:00', '6 09:00']);
  store.moveTimeBlock(zone.id, wednesday, later, 'all');
  expect(store.data.timeBlocks?.[0]?.repeat).toEqual([2, 4, 6]);
  store.deleteTimeBlock(zone.id);
  expect(store.data.timeBlocks).toEqual([]);
  expect(store.undo()).toBe('Deleted a dedicated zone');
  expect(store.data.timeBlocks).toHaveLength(1);
});

test('one window of a zone is moved or left out without the others', () => {
  const store = makeStore();
  const windows = [
    { id: 'a', day: 1, ...hours },
    { id: 'b', day: 3, ...hours },
  ];
  const zone = store.addTimeBlock({ name: 'Deep work', date: monday, windows, ...hours });
  const later = { date: thursday, start: '13:00', end: '14:00' };
  store.moveTimeBlock(zone.id, monday, later, 'one', 'a');
  expect(heldIn(store)).toEqual(['4 09:00', '5 13:00']);
  store.moveTimeBlock(zone.id, wednesday, { ...later, date: '2026-03-06' }, 'all', 'b');
  expect(heldIn(store)).toEqual(['5 13:00', '6 13:00']);
  store.deleteTimeBlock(zone.id, monday, 'a');
  expect(heldIn(store)).toEqual(['6 13:00']);
});

test('the built-in zone is left out on a day, but never deleted', () => {
  const store = makeStore();
  const windows = [{ id: 'n1', day: 1, ...hours }];
  store.data.timeBlocks = [
    { id: 'zone-dns', name: 'Nights', hue: 0, dns: true, date: monday, windows, ...hours },
  ];
  store.deleteTimeBlock('zone-dns');
  expect(store.canUndo).toBe(false);
  store.deleteTimeBlock('zone-dns', monday);
  expect(heldIn(store)).toEqual([]);
  expect(store.data.timeBlocks).toMatchObject([{ skip: [monday] }]);
});
