import { beforeEach, expect, test } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { noteUnsentEvent, type UnsentEvent } from '#cloud/google/unsent-events.ts';
import { setClock, setDeviceZone } from '#kit/clock.ts';
import { ann } from '#kit/google-account.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { draftOfEvent, onDay } from '#plan/calendar/event-draft.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import { buildRepeatLines } from '#plan/calendar/repeat-lines.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { sendMove } from './move-event.ts';
import { moveRecurringEvent, saveFollowing, saveWholeSeries } from './recurring-events.ts';
import { saveToSeries } from './save-draft.ts';

// What was changed or cancelled in single events of a series at Google stays so when the series changes.

const calendarId = 'primary';
const client = googleClient();
const berlin = 'Europe/Berlin';

beforeEach(() => {
  setClock('2026-03-02T08:00:00Z');
  setDeviceZone(berlin);
});

const at = (dateTime: string) => ({ dateTime: `${dateTime}:00`, timeZone: berlin });
const hours = (day: string, from: string, to: string): GoogleEvent => ({
  start: at(`${day}T${from}`),
  end: at(`${day}T${to}`),
});

/** The events at Google by the days and times at which they begin in Berlin. */
async function shown(): Promise<Map<string, SavedEvent>> {
  const events = await client.listEvents(calendarId, '2025-11-01', '2027-03-01');
  const timeOf = ({ start }: GoogleEvent) => {
    const { date, clock } = localDateTimeOf(start?.dateTime ?? '', berlin);
    return `${date} ${clock}`;
  };
  return new Map(events.map((event) => [timeOf(event), event]));
}

async function eventAt(time: string): Promise<SavedEvent> {
  const { id } = (await shown()).get(time) ?? expect.unreachable(time);
  return client.getEvent(calendarId, id);
}

const guest = (name: string, responseStatus = 'needsAction') => ({
  email: `${name}@example.com`,
  responseStatus,
});

const ownFields: GoogleEvent = {
  attendees: [guest('bea'), guest('carl', 'accepted')],
  reminders: { useDefault: false, overrides: [{ method: 'popup', minutes: 45 }] },
  colorId: '5',
  extendedProperties: { private: { orvanePillar: 'health' } },
};

/** A lesson every Thursday at five, with changes from some months ago to some months ahead. */
async function lessons(): Promise<void> {
  await ann.addEvent({
    summary: 'Piano',
    description: 'Bring the book',
    attendees: [guest('bea')],
    ...hours('2025-11-06', '17:00', '18:00'),
    recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=TH'],
  });
  const events = await shown();
  const change = (day: string, changes: GoogleEvent) =>
    ann.changeEvent(events.get(`${day} 17:00`)?.id ?? '', changes);
  await change('2025-11-20', { description: 'Scales' });
  await change('2026-03-05', { description: 'Duet' });
  await change('2026-03-12', ownFields);
  await change('2026-03-19', { description: '' });
  await change('2026-03-26', { ...hours('2026-03-27', '09:00', '10:00'), description: 'Waltz' });
  await ann.deleteEvent(events.get('2026-12-24 17:00')?.id ?? '');
}

const untilDecember = { rule: ['RRULE:FREQ=WEEKLY;BYDAY=TH;UNTIL=20261231'] };

test.each<[string, typeof saveFollowing, GoogleEvent, { rule?: string[] }, number, string]>([
  ['all move to Friday', saveWholeSeries, hours('2026-03-06', '18:00', '19:00'), {}, 1, '18:00'],
  [
    'all get an end and another time',
    saveWholeSeries,
    hours('2026-03-05', '18:00', '19:00'),
    untilDecember,
    0,
    '18:00',
  ],
  ['all get an end', saveWholeSeries, {}, untilDecember, 0, '17:00'],
  ['the following ones get a new title', saveFollowing, { summary: 'Cello' }, {}, 0, '17:00'],
  ['the following ones get an end', saveFollowing, {}, untilDecember, 0, '17:00'],
])('single lessons keep what is their own when %s', async (_, save, changes, rule, days, clock) => {
  await lessons();
  await save(calendarId, await eventAt('2026-03-05 17:00'), changes, rule);
  const events = await shown();
  const on = (thursday: string) => {
    const day = String(Number(thursday.slice(8)) + days).padStart(2, '0');
    return events.get(`${thursday.slice(0, 8)}${day} ${clock}`);
  };
  expect(on('2025-11-20')?.description).toBe('Scales');
  expect(on('2026-03-05')?.description).toBe('Duet');
  expect(on('2026-03-12')).toMatchObject(ownFields);
  expect(on('2026-03-19')?.description ?? '').toBe('');
  expect(events.get('2026-03-27 09:00')?.description).toBe('Waltz');
  expect([on('2026-03-26'), on('2026-12-24')]).toEqual([undefined, undefined]);
  expect(on('2026-12-17')?.description).toBe('Bring the book');
});

test.each([
  ['2026-03-27', '09:00', 'all', saveWholeSeries],
  ['2026-03-27', '09:00', 'the following ones', saveFollowing],
  ['2026-03-26', '19:00', 'all', saveWholeSeries],
  ['2026-03-26', '19:00', 'the following ones', saveFollowing],
])(
  'a lesson that was moved to %s at %s stays there when %s get an end in its window',
  async (day, clock, _, save) => {
    await lessons();
    await ann.changeEvent(
      (await eventAt('2026-03-27 09:00')).id,
      hours(day, clock, clock.replace(':00', ':45')),
    );
    await save(calendarId, await eventAt(`${day} ${clock}`), {}, untilDecember);
    const events = await shown();
    const march = [...events.keys()].filter((time) => time.startsWith('2026-03') || time < '2025-11-10');
    const usual = ['2025-11-06', '2026-03-05', '2026-03-12', '2026-03-19'].map((day) => `${day} 17:00`);
    expect(march).toEqual([...usual, `${day} ${clock}`]);
    expect(events.get(`${day} ${clock}`)?.description).toBe('Waltz');
    expect([events.has('2026-04-02 17:00'), events.has('2027-01-07 17:00')]).toEqual([true, false]);
  },
);

test.each([berlin, 'America/New_York', 'Asia/Singapore'])(
  'a new title for a lesson that was moved by itself leaves the following ones at their time, in a plan in %s',
  async (zone) => {
    await lessons();
    const times = [...(await shown()).keys()];
    const moved = await eventAt('2026-03-27 09:00');
    setDeviceZone(zone);
    await saveFollowing(calendarId, moved, { summary: 'Cello' }, {});
    const events = await shown();
    expect([...events.keys()]).toEqual(times);
    const titles = ['2026-03-19 17:00', '2026-03-27 09:00', '2026-04-02 17:00'].map(
      (time) => events.get(time)?.summary,
    );
    expect(titles).toEqual(['Piano', 'Cello', 'Cello']);
    expect(events.get('2026-03-27 09:00')?.description).toBe('Waltz');
  },
);

test.each([
  ['all', saveWholeSeries],
  ['the following ones', saveFollowing],
])('lessons keep their hours in Berlin when %s get an end in a plan in New York', async (_, save) => {
  await lessons();
  const times = [...(await shown()).keys()];
  setDeviceZone('America/New_York');
  await save(calendarId, await eventAt('2026-03-05 17:00'), {}, untilDecember);
  expect([...(await shown()).keys()]).toEqual(times.filter((time) => time < '2027'));
});

test('lessons that get an end and go to the plan’s own calendar are at its hours there', async () => {
  await lessons();
  setDeviceZone('America/New_York');
  const store = makeStore();
  client.useLocal(makeLocalCalendarSource(store));
  const way = { ...untilDecember, toCalendar: localCalendarId };
  await saveFollowing(calendarId, await eventAt('2026-03-05 17:00'), {}, way);
  expect(store.data.localSeries).toMatchObject([{ date: '2026-03-05', start: '11:00', end: '12:00' }]);
});

const singapore = 'Asia/Singapore';

/** A call every Thursday in Singapore, which is on Wednesday in New York, with two that have a text of their own. */
async function callsInSingapore(clock: string, recurrence = ['RRULE:FREQ=WEEKLY;BYDAY=TH']): Promise<void> {
  const onClock = (hour: string) => ({ dateTime: `2026-01-08T${hour}:00`, timeZone: singapore });
  const end = clock.replace(':00', ':30');
  await ann.addEvent({ summary: 'Call', start: onClock(clock), end: onClock(end), recurrence });
  const events = [...(await shown()).values()];
  for (const index of [8, 12])
    await ann.changeEvent(events[index]?.id ?? '', { description: `Text ${index}` });
}

test.each([
  ['all', saveWholeSeries, { endsKind: 'after', count: 3 }],
  ['the following ones', saveFollowing, { endsKind: 'after', count: 3 }],
  ['all', saveWholeSeries, { endsKind: 'on', until: '2026-03-18' }],
  ['the following ones', saveFollowing, { endsKind: 'on', until: '2026-03-18' }],
] as const)(
  'calls that are on the day before in the plan keep their hours when %s get an end',
  async (_, save, ends) => {
    await callsInSingapore('09:00');
    const times = [...(await shown()).keys()];
    // In New York, the clocks change after the first of them.
    setDeviceZone('America/New_York');
    const event = await eventAt('2026-03-05 02:00');
    const series = await client.getEvent(calendarId, event.recurringEventId ?? '');
    const { form } = draftOfEvent(event, calendarId, series);
    expect(form).toMatchObject({ freq: 'WEEKLY', byDay: ['WE'] });
    await save(calendarId, event, {}, { rule: buildRepeatLines({ ...form, ...ends }) ?? [] });
    const events = await shown();
    const isCounted = save === saveWholeSeries && ends.endsKind === 'after';
    expect([...events.keys()]).toEqual(times.slice(0, isCounted ? 3 : 11));
    expect(events.get('2026-03-05 02:00')?.description).toBe(isCounted ? undefined : 'Text 8');
  },
);

test.each([
  // In summer, the second one is at midnight in New York, so on Thursday.
  ['09:00', '20:00'],
  ['12:00', '23:00'],
])(
  'calls at %s in Singapore are in the plan’s own calendar where a plan in New York showed them',
  async (from, to) => {
    for (const scope of ['all', 'following'] as const) {
      await callsInSingapore(from);
      setDeviceZone('America/New_York');
      const store = makeStore();
      client.useLocal(makeLocalCalendarSource(store));
      const event = [...(await shown()).values()][7] ?? expect.unreachable();
      const series = await client.getEvent(calendarId, event.recurringEventId ?? '');
      const opened = draftOfEvent(event, calendarId, series);
      const drafts = { draft: { ...opened, calendarId: localCalendarId }, opened };
      const [shownEvent = expect.unreachable()] = importGoogleEvent(event, calendarId, '');
      const unsent = noteUnsentEvent({ event: shownEvent, firstDay: shownEvent.date, scope, drafts });
      await saveToSeries(store, unsent, drafts);
      const date = scope === 'all' ? '2026-01-07' : '2026-02-25';
      expect(store.data.localSeries).toMatchObject([
        { date, start: to, recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=WE'] },
      ]);
      const texts = store.data.events.filter(({ description }) => description);
      expect(texts.map((each) => [each.date, each.start, each.description])).toEqual([
        ['2026-03-04', to, 'Text 8'],
        ['2026-04-01', to, 'Text 12'],
      ]);
      expect((await shown()).size).toBe(scope === 'all' ? 0 : 7);
    }
  },
);

test.each<[string, GoogleEvent, string]>([
  ['a text', {}, '17:00'],
  ['a text and a later end', hours('2026-03-05', '17:00', '19:00'), '17:00'],
  ['a text and another time', hours('2026-03-05', '18:00', '19:00'), '18:00'],
])('what all lessons get replaces what the opened one had of its own: %s', async (_, times, clock) => {
  await lessons();
  const changes = { description: 'Bring a pen', ...times };
  await saveWholeSeries(calendarId, await eventAt('2026-03-05 17:00'), changes, {});
  const events = await shown();
  const texts = ['2026-02-26', '2026-03-05', '2025-11-20'].map(
    (day) => events.get(`${day} ${clock}`)?.description,
  );
  expect(texts).toEqual(['Bring a pen', 'Bring a pen', 'Scales']);
});

test.each([
  ['can’t be carried over to one of its events', '2026-03-05 17:00', '_20260319T'],
  ['is refused', '2026-03-27 09:00', '?'],
])('a series stays as it was when a change %s', async (_, time, at) => {
  await lessons();
  const brief = async () =>
    [...(await shown())].map(([time, { summary, description, colorId }]) => [
      time,
      summary,
      description,
      colorId,
    ]);
  const [before, event] = [await brief(), await eventAt(time)];
  standIn.faults.add({ fault: 500, at: event.recurringEventId + at, method: 'PATCH', times: 1 });
  const changes = { summary: 'Cello', ...hours(time.slice(0, 10), '18:00', '19:00') };
  await expect(saveWholeSeries(calendarId, event, changes, {})).rejects.toThrow();
  standIn.faults.clear();
  expect(await brief()).toEqual(before);
});

test.each(['all', 'following'] as const)(
  'in the plan’s own calendar, lessons keep their own texts when %s get new times',
  async (scope) => {
    const store = makeStore();
    client.useLocal(makeLocalCalendarSource(store));
    const times = { start: '17:00', end: '18:00' };
    const recurrence = ['RRULE:FREQ=WEEKLY;BYDAY=TH'];
    const { id } = store.addLocalSeries({ title: 'Piano', date: '2026-03-05', ...times, recurrence });
    store.updateLocalCopy(`${id}_20260312`, { description: 'Duet' });
    store.updateLocalCopy(`${id}_20260319`, { description: 'Waltz' });
    const texts = () =>
      store.data.events.flatMap(({ date, start, description }) =>
        description ? `${date} ${start} ${description}` : [],
      );
    const note = (event: CalendarEvent | undefined, rest: Partial<UnsentEvent>) => {
      if (!event) return expect.unreachable();
      return noteUnsentEvent({ event: { ...event }, firstDay: event.date, scope, ...rest });
    };
    const duet = () => store.data.events.find(({ description }) => description === 'Duet');

    // The event is dragged to another time.
    const time = { date: '2026-03-12', start: '18:00', end: '19:00' };
    await sendMove(store, note(duet(), { time }), time);
    expect(texts()).toEqual(['2026-03-12 18:00 Duet', '2026-03-19 17:00 Waltz']);

    // In its window, it gets another day, and the series an end.
    const event = await client.getEvent(localCalendarId, duet()?.id ?? '');
    const series = await client.getEvent(localCalendarId, event.recurringEventId ?? '');
    const opened = draftOfEvent(event, localCalendarId, series);
    const form = { ...onDay(opened.form, '2026-03-13'), endsKind: 'on', until: '2026-06-30' } as const;
    const drafts = { draft: { ...opened, form, hasNewRepeat: true }, opened };
    await saveToSeries(store, note(duet(), { drafts }), drafts);
    expect(texts().sort()).toEqual(['2026-03-13 18:00 Duet', '2026-03-19 17:00 Waltz']);
  },
);

test.each([
  // In the zone of the plan, these events are on the day before or after.
  ['America/Los_Angeles', '07:00', { date: '2026-03-03', start: '23:00', end: '23:30' }, '08:00'],
  ['America/Los_Angeles', '09:00', { date: '2026-03-03', start: '23:00', end: '23:30' }, '08:00'],
  ['Asia/Tokyo', '22:00', { date: '2026-03-04', start: '23:00', end: '23:30' }, '15:00'],
])('in a plan in %s, a cancelled call of %s in Berlin stays cancelled', async (zone, from, time, to) => {
  const end = (clock: string) => clock.replace(':00', ':30');
  const recurrence = ['RRULE:FREQ=DAILY;COUNT=12'];
  await ann.addEvent({ summary: 'Call', ...hours('2026-03-02', from, end(from)), recurrence });
  await ann.deleteEvent((await eventAt(`2026-03-06 ${from}`)).id);
  await ann.changeEvent((await eventAt(`2026-03-09 ${from}`)).id, hours('2026-03-09', '13:00', '13:30'));
  setDeviceZone(zone);
  const daysAt = (clock: string, days: string[]) => days.map((day) => `2026-03-${day} ${clock}`);
  const [past, next] = [
    ['02', '03'],
    ['04', '05', '07', '08', '10', '11', '12', '13'],
  ];
  await saveFollowing(calendarId, await eventAt(`2026-03-04 ${from}`), { summary: 'Talk' }, {});
  const moved = '2026-03-09 13:00';
  expect([...(await shown()).keys()].sort()).toEqual(
    daysAt(from, [...past, ...next])
      .concat(moved)
      .sort(),
  );

  const [event] = importGoogleEvent(await eventAt(`2026-03-04 ${from}`), calendarId, '');
  await moveRecurringEvent(event ?? expect.unreachable(), 'all', time);
  const expected = [...daysAt(from, past), ...daysAt(to, next), moved];
  expect([...(await shown()).keys()].sort()).toEqual(expected.sort());
});

test('single lessons keep what is their own in the plan’s own calendar, and back at Google', async () => {
  await lessons();
  const store = makeStore();
  client.useLocal(makeLocalCalendarSource(store));
  const { recurringEventId = '' } = await eventAt('2026-03-05 17:00');
  const { id } = await client.moveEvent(calendarId, recurringEventId, localCalendarId);
  expect(await shown()).toEqual(new Map());
  await client.moveEvent(localCalendarId, id, calendarId);
  const events = await shown();
  expect(events.get('2025-11-20 17:00')?.description).toBe('Scales');
  expect(events.get('2026-03-12 17:00')?.reminders).toEqual(ownFields.reminders);
  expect(events.get('2026-03-27 09:00')?.description).toBe('Waltz');
  expect(events.get('2026-12-17 17:00')?.description).toBe('Bring the book');
  expect(events.get('2026-12-24 17:00')).toBeUndefined();
});

test('in the plan’s own calendar, an event that was moved individually stays there when its series moves', async () => {
  const store = makeStore();
  client.useLocal(makeLocalCalendarSource(store));
  const daily = { title: 'Walk', start: '08:00', end: '09:00', recurrence: ['RRULE:FREQ=DAILY;COUNT=5'] };
  const { id } = store.addLocalSeries({ ...daily, date: '2026-03-03' });
  store.updateLocalCopy(`${id}_20260305`, { start: '17:00', end: '18:00' });
  const [first = expect.unreachable()] = store.data.events;
  await moveRecurringEvent(first, 'all', { date: '2026-03-04', start: '08:00', end: '09:00' });
  // The event that was planned for March 5 is now the one of March 6.
  expect(store.data.events.map(({ date, start }) => `${date} ${start}`).sort()).toEqual([
    '2026-03-04 08:00',
    '2026-03-05 08:00',
    '2026-03-05 17:00',
    '2026-03-07 08:00',
    '2026-03-08 08:00',
  ]);
});
