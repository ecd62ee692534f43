import { beforeEach, expect, test } from 'vitest';
import { addDays } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { eventsOnDate } from '#plan/calendar/calendar-events.ts';
import { isRest } from '#plan/calendar/event-hours.ts';
import { movedEvent } from '#plan/calendar/moved-series.ts';
import { seriesCopyId } from '#plan/document/ids.ts';
import type { PlanStore } from '#store/plan-store.ts';

// A Monday.
beforeEach(() => setClock('2026-03-02T10:00:00.000Z'));

const weekly = ['RRULE:FREQ=WEEKLY'];
const datesOf = (store: PlanStore) => store.data.events.map(({ date }) => date).sort();
const copyOn = (store: PlanStore, date: string) => store.data.events.find((event) => event.date === date);

/** A store with a swim every Monday, made two months ago. */
function storeWithSwims() {
  const store = makeStore();
  const series = store.addLocalSeries({
    title: 'Swim',
    date: '2026-01-05',
    start: '08:00',
    recurrence: weekly,
  });
  return { store, series };
}

test('a repeating event has copies from 30 days back to 180 days ahead, and a new day adds the next ones', () => {
  const { store, series } = storeWithSwims();
  // The first event of a series is kept, however long ago it was.
  expect(datesOf(store)).toHaveLength(31);
  expect(datesOf(store).slice(0, 2)).toEqual(['2026-01-05', '2026-02-02']);
  expect(datesOf(store).at(-1)).toBe('2026-08-24');
  expect(copyOn(store, '2026-03-02')).toMatchObject({
    id: `${series.id}_20260302`,
    title: 'Swim',
    allDay: false,
  });

  const { revision } = store;
  store.fillLocalSeries();
  expect(store.revision).toBe(revision);
  store.fillLocalSeries('2026-03-09');
  // The older copies stay.
  expect([datesOf(store)[1], datesOf(store).at(-1)]).toEqual(['2026-02-02', '2026-08-31']);
  // A device whose clock is behind does not remove copies that were filled ahead, either: the person may have written
  // into them.
  store.fillLocalSeries('2025-03-09');
  expect(datesOf(store)).toHaveLength(32);
  expect(store.data.tombs ?? {}).toEqual({});
});

test('events of a series are shown beyond its stored copies, and such an event is stored once it is changed', () => {
  const store = makeStore({ tasks: [makeTask('Pack')] });
  const { id } = store.addLocalSeries({
    title: 'Swim',
    date: '2026-01-05',
    start: '08:00',
    recurrence: weekly,
  });
  const stored = store.data.events.length;
  const seenOn = (day: string) => eventsOnDate(store.data, day).map(({ title }) => title);
  const far = (day: string) => seriesCopyId(id, day);
  expect(['2027-07-05', '2027-07-06', '2027-07-12'].map(seenOn)).toEqual([['Swim'], [], ['Swim']]);
  store.linkTaskToEvent('t-pack', far('2027-07-05'));
  expect(store.data.tasks[0]).toMatchObject({ scheduledFor: '2027-07-05', scheduledStart: '08:00' });
  store.skipLocalCopy(far('2027-07-12'));
  expect(store.data.events).toHaveLength(stored);

  store.updateLocalCopy(far('2027-07-19'), { title: 'Race', date: '2027-07-20' });
  expect(store.data.events).toHaveLength(stored + 1);
  expect(['2027-07-12', '2027-07-19', '2027-07-20'].map(seenOn)).toEqual([[], [], ['Race']]);
  store.keepLocalCopy(far('2027-07-26'));
  store.batch('Moved the event', () => store.updateLocalCopy(far('2027-07-26'), { date: '2027-07-27' }));
  store.undo();
  expect(['2027-07-26', '2027-07-27'].map(seenOn)).toEqual([['Swim'], []]);
  // What is tied to such an event moves along with its series.
  store.updateLocalSeries(id, { date: '2026-01-06' });
  store.succeedSeries(movedEvent(id, id, ['2026-01-05', '2026-01-06']));
  expect(store.data.tasks[0]).toMatchObject({ eventId: far('2027-07-06'), scheduledFor: '2027-07-06' });
});

test('an event that repeats rarely always shows its next day, and stays on the day on which it was made', () => {
  const yearly = ['RRULE:FREQ=YEARLY'];
  const store = makeStore({ tasks: [makeTask('Gift')] });
  store.addLocalSeries({ title: 'Fair', date: '2026-11-20', recurrence: yearly });
  const party = store.addLocalEvent({ title: 'Party', date: '2026-01-10' });
  store.linkTaskToEvent('t-gift', party.id);
  store.makeLocalSeries(party.id, yearly);
  expect(datesOf(store)).toEqual(['2026-01-10', '2026-11-20', '2027-01-10']);
  expect(store.tasksOfEvent(copyOn(store, '2026-01-10')?.id ?? '')).toHaveLength(1);

  store.fillLocalSeries('2026-11-21');
  expect(datesOf(store)).toEqual(['2026-01-10', '2026-11-20', '2027-01-10', '2027-11-20']);
});

test('a series that moves to another weekday takes its past events along', () => {
  const { store, series } = storeWithSwims();
  store.fillLocalSeries('2026-08-24');
  setClock('2026-08-24T10:00:00.000Z');
  const before = datesOf(store);
  store.updateLocalSeries(series.id, { date: '2026-01-04' });
  expect(datesOf(store)).toEqual(before.map((day) => addDays(day, -1)));
});

test('a copy that was deleted stays away, however it was deleted', () => {
  const { store, series } = storeWithSwims();
  store.skipLocalCopy(`${series.id}_20260309`);
  setClock('2026-03-02T10:01:00.000Z');
  store.deleteLocalEvent(`${series.id}_20260316`);
  store.fillLocalSeries();
  expect(copyOn(store, '2026-03-09')).toBeUndefined();
  expect(copyOn(store, '2026-03-16')).toBeUndefined();

  setClock('2026-03-02T10:02:00.000Z');
  store.updateLocalSeries(series.id, { title: 'Dive' });
  expect(copyOn(store, '2026-03-09')).toBeUndefined();
  expect(copyOn(store, '2026-03-16')?.title).toBe('Dive');
  expect(store.data.tombs).not.toHaveProperty(`${series.id}_20260316`);
});

test('a copy changed by itself keeps its fields when the series changes', () => {
  const { store, series } = storeWithSwims();
  store.updateLocalCopy(`${series.id}_20260309`, { title: 'Race', date: '2026-03-10' });
  store.updateLocalSeries(series.id, { title: 'Dive', start: null });
  expect(copyOn(store, '2026-03-10')).toMatchObject({ title: 'Race', start: '08:00' });
  expect(copyOn(store, '2026-03-16')).toMatchObject({ title: 'Dive', allDay: true });
  store.deleteLocalSeries(series.id);
  expect(store.data.events).toEqual([]);
  expect(store.data.tombs).toHaveProperty(series.id);
  expect(store.data.tombs).toHaveProperty(`${series.id}_20260309`);
});

test('a series that stops repeating becomes a single event, with what was changed at the same time', () => {
  const store = makeStore();
  const swim = { title: 'Swim', date: '2026-03-02', start: '08:00', recurrence: weekly };
  const series = store.addLocalSeries(swim);
  const left = store.updateLocalSeries(series.id, { title: 'Dive', recurrence: [] });
  expect(store.data.events).toEqual([left]);
  expect(left).toMatchObject({ id: `${series.id}_20260302`, title: 'Dive', seriesId: null });
  expect(store.data.localSeries).toEqual([]);

  // Its first day has no copy any more.
  const old = store.addLocalSeries({ ...swim, date: '2025-03-03' });
  store.deleteLocalEvent(`${old.id}_20250303`);
  expect(store.updateLocalSeries(old.id, { recurrence: [] })).toMatchObject({
    date: '2025-03-03',
    start: '08:00',
  });
  expect(store.data.events).toHaveLength(2);
});

test('an event that begins to repeat hands its tasks and comments to its first copy', () => {
  const store = makeStore({ tasks: [makeTask('Pack')] });
  const event = store.addLocalEvent({ title: 'Swim', date: '2026-03-02', pillarId: null, reminders: [5] });
  store.linkTaskToEvent('t-pack', event.id);
  store.addComment('event', event.id, 'Bring a towel');
  const series = store.makeLocalSeries(event.id, ['RRULE:FREQ=WEEKLY;BYDAY=TU'], { title: 'Dive' });
  const first = copyOn(store, '2026-03-03');
  expect(series).toMatchObject({ id: event.id, title: 'Dive' });
  expect(first).toMatchObject({ title: 'Dive', pillarId: null, reminders: [5] });
  expect(store.data.tasks[0]).toMatchObject({ eventId: first?.id, scheduledFor: '2026-03-03' });
  expect(store.threadOf('event', first?.id ?? '')?.comments).toMatchObject([{ text: 'Bring a towel' }]);
  expect(copyOn(store, '2026-03-02')).toBeUndefined();
  // The series reuses the id of the removed event, so it must be newer than that event's tomb.
  expect((store.data.tombs?.[event.id] ?? '') < (series?.updatedAt ?? '')).toBe(true);
});

test('every night of a series has its morning, also far ahead and after a change of one or all of them', () => {
  const store = makeStore();
  const series = store.addLocalSeries({
    title: 'Night shift',
    date: '2026-03-02',
    start: '21:15',
    end: '06:45',
    recurrence: ['RRULE:FREQ=DAILY'],
  });
  const morningsOn = (...days: string[]) =>
    days.map((day) => eventsOnDate(store.data, day).flatMap((event) => (isRest(event) ? event.end : [])));
  // Copies are stored until the end of August. The first morning of a month belongs to the month before.
  expect(morningsOn('2026-03-02', '2026-03-03', '2026-08-30', '2027-01-01')).toEqual([
    [],
    ['06:45'],
    ['06:45'],
    ['06:45'],
  ]);
  store.batch('Changed one', () =>
    store.updateLocalCopy(seriesCopyId(series.id, '2026-03-03'), { start: '20:00', end: '23:00' }),
  );
  store.updateLocalSeries(series.id, { end: '07:30' });
  expect(morningsOn('2026-03-03', '2026-03-04', '2026-03-05')).toEqual([['07:30'], [], ['07:30']]);
  // An older build has filled this one in.
  delete store.edit('events', seriesCopyId(series.id, '2026-03-05'))?.lateEnd;
  store.commit();
  expect(morningsOn('2026-03-06')).toEqual([[]]);
  store.fillLocalSeries();
  expect(morningsOn('2026-03-06')).toEqual([['07:30']]);
  expect(store.threadOf('event', seriesCopyId(series.id, '2026-03-03'))?.history).toMatchObject([
    { what: 'Start' },
    { what: 'End', from: '6:45 AM', to: '11 PM' },
  ]);
});
