import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeStore } from '#kit/stores.ts';

test('a planning check-in that was held is not offered again for the same day', () => {
  setClock('2026-03-04T20:00:00.000Z');
  const store = makeStore();
  const daily = store.addHuddleSchedule({ cadence: 'daily', at: '00:00' });
  const off = store.addHuddleSchedule({ cadence: 'daily', at: '00:00', enabled: false });
  expect(store.huddlesOnOffer().map((offer) => offer.schedule.id)).toEqual([daily.id]);
  store.noteHuddle('today');
  expect(store.huddlesOnOffer()).toEqual([]);
  store.updateHuddleSchedule(off.id, { enabled: true });
  expect(store.huddlesOnOffer()).toHaveLength(1);
  store.removeHuddleSchedule(off.id);
  expect(store.huddleSchedules).toHaveLength(1);
  expect(store.data.settings.huddle).toMatchObject({ horizon: 'today', lastAt: new Date().toISOString() });
});
