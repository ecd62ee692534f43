/*
 * Checks the own calendar by sending requests through a `GoogleCalendarClient` and comparing both
 * the Google-style answers and the records in `store.data`. `open` gives a test its own store and
 * a client that uses it, while the first test goes through `googleClient()` and
 * `keepOwnCalendarIn` instead. The clock is set before each test, because copies of a series are
 * only stored for days near today. The expected times use the zone of the device, so the results
 * don't depend on where the tests run.
 */
import { beforeEach, expect, test } from 'vitest';
import { deviceTimeZone } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { GoogleCalendarClient, googleClient } from './calendar-client.ts';
import { makeLocalCalendarSource } from './own-calendar.ts';
import { keepOwnCalendarIn } from './own-calendar-store.ts';

const own = 'orvane-local';
const weekly = ['RRULE:FREQ=WEEKLY'];
const timeZone = deviceTimeZone();

// This is a Monday. The weekly series below starts on Wednesday 4 March, so its first copies are
// close enough to today to be stored.
beforeEach(() => setClock('2026-03-02T10:00:00.000Z'));

function open(records: Parameters<typeof makeStore>[0] = {}) {
  const store = makeStore(records);
  const client = new GoogleCalendarClient();
  client.useLocal(makeLocalCalendarSource(store));
  return { store, client };
}

const at = (dateTime: string) => ({ dateTime, timeZone });

test('a screen that asks for the calendars before the plan is open leaves the own calendar usable', async () => {
  expect(googleClient().isConfigured()).toBe(false);
  const store = makeStore();
  keepOwnCalendarIn(store);
  const event = {
    title: 'Chess',
    date: '2026-03-04',
    start: '19:00',
    end: '20:00',
    pillarId: null,
    reminders: [],
  };
  // The client was already asked for once without a store. The event must still reach the store
  // that was registered afterwards.
  await googleClient().createEvent(own, event);
  expect(store.data.events).toHaveLength(1);
});

test('an event in the own calendar is returned as it was saved', async () => {
  const { store, client } = open();
  const { id } = await client.createEvent(own, {
    title: 'Dentist',
    date: '2026-03-05',
    start: '09:00',
    end: '09:45',
    pillarId: null,
    tags: ['teeth', 'town'],
    boardId: 'goal:g1',
    reminders: [30],
  });
  const event = await client.getEvent(own, id);
  // A missing pillar is written as the text `none`, the tags are joined with a comma, and the
  // reminder becomes a pop-up override.
  expect(event).toMatchObject({
    summary: 'Dentist',
    start: at('2026-03-05T09:00:00'),
    end: at('2026-03-05T09:45:00'),
    extendedProperties: {
      private: { orvanePillar: 'none', orvaneTags: 'teeth,town', orvaneBoard: 'goal:g1' },
    },
    reminders: { useDefault: false, overrides: [{ method: 'popup', minutes: 30 }] },
  });
  expect(event).not.toHaveProperty('recurringEventId');

  // Cloned, because the comparison would prove nothing if saving changed these same objects in
  // place. Saving an event exactly as it was read must leave the records as they are.
  const before = structuredClone(store.data.events);
  await client.saveRaw(own, id, event);
  expect(store.data.events).toEqual(before);

  // Removing both times makes the event last all day. The end date in Google's form is exclusive,
  // so an event on 5 March ends on 6 March.
  await client.updateEvent(own, id, { start: null, end: null, description: 'Ask &lt;Ann> about R&amp;D' });
  expect(await client.getEvent(own, id)).toMatchObject({
    start: { date: '2026-03-05' },
    end: { date: '2026-03-06' },
  });
  // The search ignores case and sees `&lt;` and `&amp;` as the characters they stand for.
  const found = await Promise.all(['DENT', '<ann> about r&d'].map((text) => client.searchEvents(own, text)));
  expect(found.map(({ length }) => length)).toEqual([1, 1]);
  await client.deleteEvent(own, id);
  await expect(client.getEvent(own, id)).rejects.toThrow('no longer in Orvane');
  // Saving under the id of a deleted event is refused; it doesn't create the event again.
  await expect(client.saveRaw(own, id, event)).rejects.toThrow('no longer in Orvane');
  await expect(client.saveRaw(own, null, { summary: 'When?' })).rejects.toThrow('needs a day');
});

// Each row has the end of the test's name, the body that is saved, and the fields that the stored
// record must contain.
test.each<[string, GoogleEvent, object]>([
  [
    'a time without an offset as local time',
    { start: at('2026-03-05T09:00:00'), end: at('2026-03-05T10:30:00') },
    { date: '2026-03-05', start: '09:00', end: '10:30' },
  ],
  [
    'an end after midnight as the end of the day',
    { start: at('2026-03-05T22:00:00'), end: at('2026-03-06T01:00:00') },
    { date: '2026-03-05', start: '22:00', end: '23:59' },
  ],
  [
    'the default reminder as ten minutes',
    { start: { date: '2026-03-05' }, end: { date: '2026-03-06' }, reminders: { useDefault: true } },
    { date: '2026-03-05', start: null, end: null, allDay: true, reminders: [10] },
  ],
  [
    'links under their older names, and empty texts as no link',
    {
      start: { date: '2026-03-05' },
      extendedProperties: { private: { vindlePillar: 'p1', orvanePillars: ' , ', orvaneBoard: '' } },
    },
    { pillarId: 'p1', pillarIds: [] },
  ],
])('it accepts %s', async (_, body, stored) => {
  const { store, client } = open();
  await client.saveRaw(own, null, { summary: 'Taken over', ...body });
  // One record even for the event from 22:00 to 01:00: it is cut at 23:59 and not continued on the
  // next day.
  expect(store.data.events).toHaveLength(1);
  expect(store.data.events[0]).toMatchObject(stored);
});

test('the start or end of an event can be changed on its own', async () => {
  const { store, client } = open();
  const { id } = await client.createEvent(own, { date: '2026-03-05', start: '20:00', end: '21:00' });
  await client.saveRaw(own, id, { end: at('2026-03-05T22:30:00') });
  // The end stays at 22:30. Moving only the start changes the length and doesn't shift the event.
  await client.saveRaw(own, id, { start: at('2026-03-05T19:00:00') });
  expect(store.data.events).toMatchObject([{ date: '2026-03-05', start: '19:00', end: '22:30' }]);
});

test('a time with an offset is converted to this device’s time zone', async () => {
  const { store, client } = open();
  // Made from local parts, so it is 09:00 in whatever zone the test runs. The month counts from
  // zero: 2 is March.
  const moment = new Date(2026, 2, 5, 9, 0);
  const end = new Date(2026, 2, 5, 10, 0).toISOString();
  // The same moment as Tokyo would write it: the clock is moved on by nine hours, then the mark
  // for UTC is replaced with the matching offset.
  const tokyo = new Date(moment.getTime() + 9 * 3_600_000).toISOString().replace('.000Z', '+09:00');
  await client.saveRaw(own, null, { start: { dateTime: tokyo }, end: { dateTime: end } });
  expect(store.data.events[0]).toMatchObject({ date: '2026-03-05', start: '09:00', end: '10:00' });
});

/**
 * `last` is the exclusive end, so 6 to 9 March covers the 6th, 7th and 8th.
 */
const days = (first: string, last: string) => ({ start: { date: first }, end: { date: last } });

test('a trip is on each of its days, but is changed, moved, shortened and deleted as one event', async () => {
  const { store, client } = open();
  const shown = () => store.data.events.map(({ title, date }) => `${title} ${date.slice(8)}`);
  const { id } = await client.saveRaw(own, null, {
    summary: 'Trip',
    ...days('2026-03-06', '2026-03-09'),
    reminders: { useDefault: true },
  });
  expect(shown()).toEqual(['Trip 06', 'Trip 07', 'Trip 08']);
  // Only the first day has the reminder, otherwise the trip would be announced again on each day.
  expect(store.data.events.map(({ reminders }) => reminders)).toEqual([[10], undefined, undefined]);
  expect(await client.getEvent(own, id)).toMatchObject({ id, ...days('2026-03-06', '2026-03-09') });
  const first = store.data.events[0]?.id ?? '';
  // A task refers to the record of the first day. The checks below make sure that this link
  // survives when the trip moves or shrinks.
  store.data.tasks.push(makeTask('Pack', { eventId: first, scheduledFor: '2026-03-06' }));

  await client.saveRaw(own, id, { summary: 'Ski trip' });
  // Only a new first day is given, so the trip keeps its three days and ends on the 9th.
  await client.updateEvent(own, id, { date: '2026-03-07' });
  expect(shown()).toEqual(['Ski trip 07', 'Ski trip 08', 'Ski trip 09']);
  expect(store.data.tasks[0]?.eventId).toBe(store.data.events[0]?.id);
  await client.saveRaw(own, id, { end: { date: '2026-03-09' } });
  expect(shown()).toEqual(['Ski trip 07', 'Ski trip 08']);
  await client.saveRaw(own, id, { end: { date: '2026-03-08' } });
  // With one day left, the record has the id of the whole event again, and the task's link has to
  // follow.
  expect(store.data.events).toMatchObject([{ id, date: '2026-03-07' }]);
  expect(store.data.tasks[0]?.eventId).toBe(id);
  await client.saveRaw(own, id, days('2026-03-30', '2026-04-02'));
  expect(shown()).toEqual(['Ski trip 30', 'Ski trip 31', 'Ski trip 01']);
  await client.deleteEvent(own, id);
  expect(store.data.events).toEqual([]);
});

test('a repeating event of several days and an event longer than a year are refused before anything is saved', async () => {
  const { store, client } = open();
  await expect(client.saveRaw(own, null, days('2026-03-02', '2062-03-05'))).rejects.toThrow('a year');
  const trip = days('2026-03-02', '2026-03-05');
  await expect(client.saveRaw(own, null, { ...trip, recurrence: weekly })).rejects.toThrow('one day');
  // An exclusive end on the next day means a single day, so this event may repeat.
  const { id } = await client.saveRaw(own, null, { ...days('2026-03-02', '2026-03-03'), recurrence: weekly });
  const before = structuredClone(store.data.events);
  await expect(client.saveRaw(own, id, trip)).rejects.toThrow('one day');
  // The id of one copy is refused in the same way as the id of the series.
  await expect(client.saveRaw(own, `${id}_20260302`, trip)).rejects.toThrow('one day');
  expect(store.data.events).toEqual(before);
});

test('an event can become a series, have single changes and cancellations, and become a single event again', async () => {
  const { store, client } = open();
  const { id } = await client.createEvent(own, { title: 'Choir', date: '2026-03-04', start: '19:00' });
  store.data.tasks.push(makeTask('Bring notes', { eventId: id }));
  const series = await client.saveRaw(own, id, {
    ...(await client.getEvent(own, id)),
    recurrence: weekly,
  });
  expect(series).toMatchObject({ id, recurrence: weekly });
  // The series takes over the id of the event, so the task now has to refer to the copy on the
  // first day.
  expect(store.data.tasks[0]?.eventId).toBe(`${id}_20260304`);

  // The id of a copy contains the day given by the rule. It stays the same when the copy moves to
  // the 12th, and `originalStartTime` still names the 11th.
  const second = `${id}_20260311`;
  await client.updateEvent(own, second, { date: '2026-03-12', title: 'Choir trip' });
  expect(await client.getEvent(own, second)).toMatchObject({
    summary: 'Choir trip',
    recurringEventId: id,
    start: at('2026-03-12T19:00:00'),
    originalStartTime: at('2026-03-11T19:00:00'),
  });
  await client.deleteEvent(own, `${id}_20260318`);
  // Filling the series again must bring back neither the cancelled 18th nor a second copy on the
  // 11th, whose event is now on the 12th.
  store.fillLocalSeries();
  const days = store.data.events.map((event) => event.date).sort();
  expect(days.slice(0, 3)).toEqual(['2026-03-04', '2026-03-12', '2026-03-25']);

  // This Wednesday is 104 weeks after the first, too far away for a stored copy, so the answer is
  // derived from the series.
  const farOff = await client.getEvent(own, `${id}_20280301`);
  expect(farOff).toMatchObject({ recurringEventId: id, start: at('2028-03-01T19:00:00') });
  expect(farOff).not.toHaveProperty('recurrence');

  // An empty list ends the repetition. Only the first day remains, and the changed copy on the
  // 12th goes as well.
  const single = await client.saveRaw(own, id, { recurrence: [] });
  expect(single).not.toHaveProperty('recurrence');
  expect(store.data.events.map((event) => event.date)).toEqual(['2026-03-04']);
  expect(store.data.localSeries).toEqual([]);
});
