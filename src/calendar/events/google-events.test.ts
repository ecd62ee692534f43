import { beforeEach, describe, expect, test } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { setClock, setDeviceZone } from '#kit/clock.ts';
import { ann } from '#kit/google-account.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { changesOfDraft, draftOfEvent } from '#plan/calendar/event-draft.ts';
import { type GoogleEvent, newGoogleEventId } from '#plan/calendar/google-event.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Fault } from '../../../backend/local/faults.ts';
import { deleteFollowing, moveRecurringEvent, saveFollowing, saveWholeSeries } from './recurring-events.ts';

beforeEach(() => {
  setClock('2026-03-02T08:00:00Z');
});

const calendarId = 'primary';
const client = googleClient();

const day = (date: DayKey) => ({ date });
const at = (dateTime: string, timeZone = 'Europe/Zurich') => ({ dateTime: `${dateTime}:00`, timeZone });

/** The events that the plan shows between two days. */
async function shown(from = '2026-02-20', to = '2026-05-10'): Promise<CalendarEvent[]> {
  const events = await client.listEvents(calendarId, from, to);
  return events.flatMap((event) => importGoogleEvent(event, calendarId, ''));
}

const brief = (events: readonly CalendarEvent[]) =>
  events.map(({ date, start, end }) => [date.slice(5), start, end].filter(Boolean).join(' '));

/** Everything that is stored at Google, without fields that change with every update. */
async function kept(): Promise<object[]> {
  const events = (await ann.events()).map(({ updated: _, sequence: __, ...event }) => event);
  return events.sort((a, b) => (a.id < b.id ? -1 : 1));
}

const kinds: [string, GoogleEvent][] = [
  ['of several days', { start: day('2026-03-09'), end: day('2026-03-14') }],
  ['past midnight', { start: at('2026-03-09T22:00'), end: at('2026-03-10T01:00') }],
  ['over the change of the clocks', { start: at('2026-03-28T20:00'), end: at('2026-03-29T09:00') }],
  [
    'in another zone',
    { start: at('2026-03-09T08:00', 'Asia/Tokyo'), end: at('2026-03-09T09:00', 'Asia/Tokyo') },
  ],
  [
    'that repeats in another zone',
    {
      start: at('2026-03-09T08:00', 'Asia/Tokyo'),
      end: at('2026-03-09T09:00', 'Asia/Tokyo'),
      recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO,TH;UNTIL=20260425T145959Z'],
    },
  ],
  [
    'of two days that repeats',
    { start: day('2026-03-09'), end: day('2026-03-11'), recurrence: ['RRULE:FREQ=WEEKLY;UNTIL=20260424'] },
  ],
];

describe.each(['Europe/Zurich', 'America/New_York', 'Asia/Tokyo'])('on a device in %s', (zone) => {
  beforeEach(() => setDeviceZone(zone));

  test.each(kinds)('an event %s is unchanged after it was moved away and back', async (_, event) => {
    await ann.addEvent({ summary: 'Trip', ...event });
    const [before, shownBefore] = [await kept(), await shown()];
    // The last part of an event of several days, because moving any part must move the whole event.
    const part = shownBefore.findLast(({ id }) => id.split('::')[0] === shownBefore[0]?.id.split('::')[0]);
    if (!part) throw new Error('Nothing is shown.');
    const scope = event.recurrence ? 'all' : 'this';
    const { date, start, end } = part;
    await moveRecurringEvent(part, scope, { date: addDays(date, 2), start, end });
    const away = await shown();
    expect(away).toHaveLength(shownBefore.length);
    expect(brief(away)).not.toEqual(brief(shownBefore));
    const there = away.find((each) => each.date === addDays(date, 2));
    if (!there) throw new Error('It is not where it was carried to.');
    await moveRecurringEvent(there, scope, { date, start, end });
    expect(brief(await shown())).toEqual(brief(shownBefore));
    if (!event.start?.timeZone || event.recurrence) expect(await kept()).toEqual(before);
  });

  test.each(kinds)('opening the editor of an event %s changes nothing', async (_, event) => {
    const { id } = await ann.addEvent({ summary: 'Trip', description: '<b>Pack</b>', ...event });
    const draft = draftOfEvent(await client.getEvent(calendarId, id), calendarId, undefined);
    expect(changesOfDraft(draft, structuredClone(draft))).toEqual({});
  });
});

test('an event that is dragged into the hour that the clocks skip keeps its length', async () => {
  setDeviceZone('Europe/Zurich');
  await ann.addEvent({ summary: 'Feeding', start: at('2026-03-28T04:00'), end: at('2026-03-28T04:30') });
  for (const [start, end, now] of [
    ['02:00', '03:00', '03-29 03:00 04:00'],
    ['02:30', '03:00', '03-29 03:30 04:00'],
  ] as const) {
    const [feeding] = await shown();
    if (!feeding) throw new Error('Nothing is shown.');
    await moveRecurringEvent(feeding, 'this', { date: '2026-03-29', start, end });
    expect(brief(await shown())).toEqual([now]);
  }
});

/**
 * Creates a weekly choir rehearsal on Thursday evenings. One was moved to a Friday as a concert, and one was cancelled.
 */
async function choir(rule = 'RRULE:FREQ=WEEKLY;COUNT=6'): Promise<CalendarEvent[]> {
  await ann.addEvent({
    summary: 'Choir',
    start: at('2026-03-05T19:00'),
    end: at('2026-03-05T20:30'),
    recurrence: [rule],
  });
  const [, second, third] = await shown();
  await ann.changeEvent(second?.id ?? '', {
    summary: 'Concert',
    start: at('2026-03-13T20:00'),
    end: at('2026-03-13T22:00'),
  });
  await ann.deleteEvent(third?.id ?? '');
  return shown();
}

const choirDays = ['03-05 19:00 20:30', '03-13 20:00 22:00', '03-26 19:00 20:30'];

test('changed and cancelled occurrences stay as they are when the whole series is renamed', async () => {
  setDeviceZone('Europe/Zurich');
  const [first, ...others] = await choir();
  expect(brief([first, ...others].flatMap((event) => event ?? [])).slice(0, 3)).toEqual(choirDays);
  const before = await kept();
  const rename = async (summary: string) =>
    saveWholeSeries(calendarId, await client.getEvent(calendarId, first?.id ?? ''), { summary }, {});
  await rename('Band');
  const band = await shown();
  expect(band.map(({ title }) => title)).toEqual(['Band', 'Concert', 'Band', 'Band', 'Band']);
  expect(brief(band).slice(0, 3)).toEqual(choirDays);
  await rename('Choir');
  expect(await kept()).toEqual(before);
});

test('changed and cancelled occurrences survive moving the series to the plan’s own calendar and back', async () => {
  setDeviceZone('Europe/Zurich');
  const [first] = await choir();
  const store = makeStore();
  client.useLocal(makeLocalCalendarSource(store));
  const own = await client.moveEvent(calendarId, first?.seriesId ?? '', localCalendarId);
  expect(await shown()).toEqual([]);
  const copies = store.data.events.toSorted((a, b) => (a.date < b.date ? -1 : 1));
  expect(brief(copies).slice(0, 3)).toEqual(choirDays);
  expect(copies.map(({ title }) => title).slice(0, 3)).toEqual(['Choir', 'Concert', 'Choir']);

  await client.updateEvent(localCalendarId, copies[2]?.id ?? '', { start: '18:00', end: '19:30' });
  await client.moveEvent(localCalendarId, own.id, calendarId);
  expect(store.data.events).toEqual([]);
  const back = await shown();
  expect(brief(back).slice(0, 3)).toEqual([...choirDays.slice(0, 2), '03-26 18:00 19:30']);
  expect(back.map(({ title }) => title)).toEqual(['Choir', 'Concert', 'Choir', 'Choir', 'Choir']);
});

test.each<[string, Fault, boolean]>([
  ['Google refuses to delete it', { fault: 500, times: 1 }, true],
  ['the answer about its deletion is lost', { fault: 'lost-answer', times: 1 }, false],
  ['Google can’t be reached for its deletion', { fault: 'no-answer', times: 1 }, false],
])('an event that moves to the plan’s own calendar is there once when %s', async (_, fault, isRefused) => {
  setDeviceZone('Europe/Zurich');
  const [first] = await choir();
  const call = await ann.addEvent({ summary: 'Call', start: day('2026-03-10'), end: day('2026-03-11') });
  const before = brief(await shown());
  const store = makeStore();
  client.useLocal(makeLocalCalendarSource(store));
  const inPlan = () => store.data.events.map(({ title }) => title);
  const ids = [call.id, first?.seriesId ?? ''];
  const move = async () => {
    const moves = await Promise.allSettled(
      ids.map((id) => client.moveEvent(calendarId, id, localCalendarId)),
    );
    return moves.map(({ status }) => status);
  };
  for (const id of ids) standIn.faults.add({ ...fault, at: `events/${id}`, method: 'DELETE' });
  if (isRefused) {
    expect(await move()).toEqual(['rejected', 'rejected']);
    expect(inPlan()).toEqual([]);
    expect(brief(await shown())).toEqual(before);
  }
  expect(await move()).toEqual(['fulfilled', 'fulfilled']);
  expect(await shown()).toEqual([]);
  expect(inPlan().sort()).toEqual(['Call', 'Choir', 'Choir', 'Choir', 'Choir', 'Concert']);
});

test('the rest of a monthly series keeps all its events when it moves to another weekday', async () => {
  // The second Tuesday of a month can be before its second Monday.
  const recurrence = ['RRULE:FREQ=MONTHLY;BYDAY=2MO'];
  await ann.addEvent({ start: day('2026-01-12'), end: day('2026-01-13'), recurrence });
  const [, february] = await shown('2026-01-01', '2026-09-01');
  const second = await client.getEvent(calendarId, february?.id.split('::')[0] ?? '');
  await saveFollowing(calendarId, second, { start: day('2026-02-10'), end: day('2026-02-11') }, {});
  const days = (await shown('2026-01-01', '2026-09-01')).map(({ date }) => date.slice(5));
  expect(days).toEqual(['01-12', '02-10', '03-10', '04-14', '05-12', '06-09', '07-14', '08-11']);
});

test('the rest of a series ends with the same event even if its days differ from those of the device’s zone', async () => {
  setDeviceZone('America/Los_Angeles');
  const times = { start: at('2026-03-05T08:00'), end: at('2026-03-05T09:00') };
  await ann.addEvent({ ...times, recurrence: ['RRULE:FREQ=DAILY;COUNT=3'] });
  const [, second] = await client.listEvents(calendarId, '2026-03-01', '2026-03-31');
  if (!second) throw new Error('There is no series.');
  await saveFollowing(calendarId, second, { summary: 'Talk' }, {});
  expect(brief(await shown())).toEqual(['03-04 23:00 23:59', '03-05 23:00 23:59', '03-06 23:00 23:59']);
});

test('the rest of a series keeps its video meeting, and saving without changes sends nothing to the calendar', async () => {
  const conferenceSolutionKey = { type: 'hangoutsMeet' };
  const createRequest = { requestId: 'r', conferenceSolutionKey };
  const body = {
    summary: 'Call',
    start: at('2026-03-05T08:00'),
    end: at('2026-03-05T09:00'),
    recurrence: ['RRULE:FREQ=DAILY;COUNT=3'],
    conferenceData: { createRequest },
  };
  const { hangoutLink, id } = await client.saveRaw(calendarId, null, body, { withMeet: true });
  const [, second] = await client.listEvents(calendarId, '2026-03-01', '2026-03-31');
  if (!hangoutLink || !second) throw new Error('There is no series with a meeting.');
  const before = await ann.event(id);
  await saveWholeSeries(calendarId, second, {}, { notify: true });
  expect(await ann.event(id)).toEqual(before);

  await saveFollowing(calendarId, second, { summary: 'Talk' }, {});
  const events = await client.listEvents(calendarId, '2026-03-01', '2026-03-31');
  expect(events.map((event) => [event.summary, event.hangoutLink])).toEqual([
    ['Call', hangoutLink],
    ['Talk', hangoutLink],
    ['Talk', hangoutLink],
  ]);
});

describe.each(['Asia/Tokyo', 'America/New_York'])('splitting a series on a device in %s', (zone) => {
  beforeEach(() => setDeviceZone(zone));

  const daily = async (recurrence: string) => {
    await ann.addEvent({
      summary: 'Walk',
      start: at('2026-03-05T08:00', zone),
      end: at('2026-03-05T08:30', zone),
      recurrence: [recurrence],
    });
    const [, , third] = await shown();
    return client.getEvent(calendarId, third?.id ?? '');
  };
  const days = async () => (await shown()).map(({ date, start }) => `${date.slice(8)} ${start}`);

  test('deletes the chosen event and the following ones, and no others', async () => {
    await deleteFollowing(calendarId, await daily('RRULE:FREQ=DAILY'), false);
    expect(await days()).toEqual(['05 08:00', '06 08:00']);
  });

  test('continues at another time for the remaining number of times', async () => {
    const third = await daily('RRULE:FREQ=DAILY;COUNT=5');
    const times = { start: at('2026-03-07T20:00', zone), end: at('2026-03-07T20:30', zone) };
    await saveFollowing(calendarId, third, times, {});
    expect(await days()).toEqual(['05 08:00', '06 08:00', '07 20:00', '08 20:00', '09 20:00']);
  });

  test('keeps changes and cancellations of later occurrences', async () => {
    const third = await daily('RRULE:FREQ=DAILY;COUNT=6');
    const [, , , fourth, fifth] = await shown();
    await ann.deleteEvent(fourth?.id ?? '');
    await ann.changeEvent(fifth?.id ?? '', {
      start: at('2026-03-09T11:00', zone),
      end: at('2026-03-09T11:30', zone),
    });
    const times = { start: at('2026-03-07T20:00', zone), end: at('2026-03-07T20:30', zone) };
    await saveFollowing(calendarId, third, times, {});
    expect(await days()).toEqual(['05 08:00', '06 08:00', '07 20:00', '09 11:00', '10 20:00']);
  });

  test.each<[string, Fault]>([
    ['the new series can’t be created', { fault: 500, method: 'POST' }],
    ['the answer about the new series is lost', { fault: 'lost-answer', method: 'POST', times: 1 }],
    ['the old series can’t be shortened', { fault: 'no-answer', method: 'PATCH', times: 1 }],
    ['the answer about the old series is lost', { fault: 'lost-answer', method: 'PATCH', times: 1 }],
  ])('leaves a complete series when %s', async (_, fault) => {
    const third = await daily('RRULE:FREQ=DAILY;COUNT=5');
    const before = await days();
    standIn.faults.add({ ...fault, at: 'googleCalendar' });
    await expect(saveFollowing(calendarId, third, { summary: 'Run' }, {})).rejects.toThrow();
    standIn.faults.clear();
    expect(await days()).toEqual(before);
  });
});

test('saving again after the response was lost creates the event only once', async () => {
  const id = newGoogleEventId();
  const event = { id, summary: 'Lunch', start: at('2026-03-05T12:00'), end: at('2026-03-05T13:00') };
  standIn.faults.add({ fault: 'lost-answer', at: 'googleCalendar', method: 'POST', times: 1 });
  await expect(client.saveRaw(calendarId, null, event)).rejects.toThrow();
  await client.saveRaw(calendarId, null, { ...event, summary: 'Late lunch' });
  expect((await shown()).map(({ title }) => title)).toEqual(['Late lunch']);

  standIn.faults.add({ fault: 'lost-answer', at: 'googleCalendar', method: 'POST', times: 1 });
  await client.createEvent(calendarId, { title: 'Tea', date: '2026-03-07' });
  expect((await shown()).map(({ title }) => title)).toEqual(['Late lunch', 'Tea']);
});
