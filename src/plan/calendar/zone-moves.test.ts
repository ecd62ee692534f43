import { expect, test } from 'vitest';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { makeStore } from '#kit/stores.ts';
import { movedZoneTime } from './zone-moves.ts';
import { zonesForDay } from './zones.ts';

const [monday, tuesday, nextMonday, nextTuesday] = ['2026-03-02', '2026-03-03', '2026-03-09', '2026-03-10'];

function openZone(start: ClockTime, end: ClockTime) {
  const store = makeStore();
  const windows = [{ id: 'w', day: 1, start, end }];
  const zone = store.addTimeBlock({ name: 'Work', date: monday, start, end, windows });
  const on = (day: DayKey) => {
    const [occurrence] = zonesForDay(store.data, day);
    if (!occurrence) throw new Error(`No zone takes place on ${day}.`);
    return occurrence;
  };
  return {
    drag(day: DayKey, minutes: number, scope: 'one' | 'all' = 'all') {
      const occurrence = on(day);
      store.moveTimeBlock(
        zone.id,
        occurrence.from,
        movedZoneTime(occurrence, minutes),
        scope,
        occurrence.win,
      );
    },
    skip: (day: DayKey) => store.deleteTimeBlock(zone.id, on(day).from, on(day).win),
    hours: (...days: DayKey[]) =>
      days.flatMap((day) => zonesForDay(store.data, day).map(({ start, end }) => `${start}–${end}`)),
  };
}

test.each([
  ['09:00', '11:00', 90, '10:30–12:30'],
  ['22:00', '23:30', 60, '23:00–23:45'],
  ['23:00', '23:30', 60, '23:30–23:45'],
  ['00:30', '01:00', -120, '00:00–00:15'],
])(
  'a zone from %s to %s that is dragged by %i minutes stays inside its day',
  (start, end, minutes, hours) => {
    const zone = openZone(start, end);
    zone.drag(monday, minutes);
    expect(zone.hours(monday, tuesday)).toEqual([hours]);
  },
);

test('a night moves as a whole, whichever half of it is dragged', () => {
  const night = openZone('22:00', '06:00');
  night.drag(monday, -60);
  expect(night.hours(monday, tuesday)).toEqual(['21:00–24:00', '00:00–05:00']);
  night.drag(tuesday, 30);
  expect(night.hours(monday, tuesday)).toEqual(['21:30–24:00', '00:00–05:30']);
  night.drag(tuesday, 60, 'one');
  expect(night.hours(monday, tuesday)).toEqual(['22:30–24:00', '00:00–06:30']);
  expect(night.hours(nextMonday, nextTuesday)).toEqual(['21:30–24:00', '00:00–05:30']);
  // A night that was moved individually moves with the others again.
  night.drag(tuesday, -30);
  expect(night.hours(monday, tuesday)).toEqual(night.hours(nextMonday, nextTuesday));
  night.drag(tuesday, 180);
  expect(night.hours(monday, tuesday)).toEqual(['01:00–09:00']);
});

test('a night that was moved or left out once stays an exception when the weekly nights move to another day', () => {
  const night = openZone('22:00', '06:00');
  night.drag(nextMonday, 60, 'one');
  night.skip('2026-03-16');
  night.drag(monday, 180);
  expect(night.hours(monday, tuesday)).toEqual(['01:00–09:00']);
  expect(night.hours(nextMonday, nextTuesday)).toEqual(['23:00–24:00', '00:00–07:00']);
  expect(night.hours('2026-03-16', '2026-03-17', '2026-03-18')).toEqual([]);
  expect(night.hours('2026-03-24')).toEqual(['01:00–09:00']);
});
