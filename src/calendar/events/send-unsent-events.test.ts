import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { setGoogleSyncLoading } from '#cloud/google/engine-loading.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { answeredCalendars, newSeriesId } from '#cloud/google/resumable-changes.ts';
import { type EventChanges, noteUnsentEvent, type UnsentEvent } from '#cloud/google/unsent-events.ts';
import { setClock, setDeviceZone } from '#kit/clock.ts';
import { emptyDeviceStorage } from '#kit/device-storage.ts';
import { ann } from '#kit/google-account.ts';
import { workCalendar } from '#kit/google-calendar.ts';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { draftOfEvent } from '#plan/calendar/event-draft.ts';
import { eventOfTask } from '#plan/calendar/event-tasks.ts';
import { type GoogleEvent, newGoogleEventId } from '#plan/calendar/google-event.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { moveRecurringEvent, saveFollowing } from './recurring-events.ts';
import { saveToSeries } from './save-draft.ts';
import { sendLeftEvent } from './send-unsent-events.ts';

// These tests close a page while it sends a change to Google, and check that the next page completes the change.

const said = vi.hoisted(() => vi.fn());
vi.mock('#calendar/calendar-problem.ts', () => ({ showCalendarProblem: said }));
const returned = vi.fn();
vi.mock('./event-editor.ts', () => ({ returnUnsavedEvent: returned }));

const client = googleClient();
const calendarId = 'primary';
/** Decides what happens to a request. */
let onRequest: (send: () => Promise<Response>) => Promise<Response>;

beforeAll(() => {
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (address: string | URL, init?: RequestInit) => {
    const send = () => fetch(address, init);
    return String(address).includes('/googleCalendar/') ? onRequest(send) : send();
  });
});
beforeEach(() => {
  onRequest = (send) => send();
  said.mockClear();
  setClock('2026-03-02T08:00:00Z');
  setDeviceZone('Europe/Zurich');
});

const at = (dateTime: string) => ({ dateTime: `${dateTime}:00`, timeZone: 'Europe/Zurich' });

const times = (hour: number) => ({
  start: at(`2026-03-10T${hour}:00`),
  end: at(`2026-03-10T${hour + 1}:00`),
});

async function shown(): Promise<CalendarEvent[]> {
  const events = await client.listEvents(calendarId, '2026-03-01', '2026-04-30');
  return events.flatMap((event) => importGoogleEvent(event, calendarId, ''));
}

const brief = (events: readonly CalendarEvent[]) =>
  events.map(({ date, start, end }) => `${date.slice(5)} ${start}–${end}`);

/** A move or deletion that Google hasn't received yet. */
const left = (event: CalendarEvent, scope: SeriesScope, time?: UnsentEvent['time']): UnsentEvent =>
  noteUnsentEvent({ event, firstDay: event.date, scope, ...(time && { time }) });

const noon = { date: '2026-03-13', start: '12:00', end: '13:00' };

test.each<[string, (id: string) => Promise<unknown>, UnsentEvent['time'], string[], string?]>([
  ['still there is moved', async () => {}, noon, ['03-13 12:00–13:00']],
  [
    'renamed in the meantime is still moved',
    (id) => ann.changeEvent(id, { summary: 'Talk' }),
    noon,
    ['03-13 12:00–13:00'],
  ],
  [
    'moved by somebody else keeps their time',
    (id) => ann.changeEvent(id, { start: at('2026-03-11T08:00'), end: at('2026-03-11T09:00') }),
    noon,
    ['03-11 08:00–09:00'],
    'It was changed in Google Calendar meanwhile, and stays so.',
  ],
  [
    'deleted in the meantime stays deleted',
    (id) => ann.deleteEvent(id),
    noon,
    [],
    'It was deleted in Google Calendar meanwhile, and stays so.',
  ],
  ['still there is deleted', async () => {}, undefined, []],
  ['already deleted causes no error', (id) => ann.deleteEvent(id), undefined, []],
  [
    'moved by somebody else isn’t deleted',
    (id) => ann.changeEvent(id, { start: at('2026-03-11T08:00'), end: at('2026-03-11T09:00') }),
    undefined,
    ['03-11 08:00–09:00'],
    'It was changed in Google Calendar meanwhile, and stays so.',
  ],
])('an event that is %s', async (_, meanwhile, time, expected, problem) => {
  const { id } = await ann.addEvent({
    summary: 'Call',
    start: at('2026-03-10T10:00'),
    end: at('2026-03-10T11:00'),
  });
  const [event] = await shown();
  if (!event) throw new Error('Nothing is shown.');
  const unsent = left(event, 'this', time);
  await meanwhile(id);
  await sendLeftEvent(makeStore({ events: [event] }), unsent);
  expect(brief(await shown())).toEqual(expected);
  expect(said.mock.calls).toEqual(problem ? [[`“Call”: ${problem}`]] : []);
});

test('a new event is created only once, and not if it was changed or deleted in the meantime', async () => {
  const fields = {
    title: 'Lunch',
    date: '2026-03-10',
    start: '12:00',
    end: '13:00',
    newId: newGoogleEventId(),
  };
  const store = makeStore();
  const goOn = () => {
    const event = { id: fields.newId, sourceId: calendarId, title: 'Lunch', date: fields.date };
    return sendLeftEvent(store, noteUnsentEvent({ event, firstDay: fields.date, scope: 'this', fields }));
  };
  await goOn();
  await goOn();
  expect(brief(await shown())).toEqual(['03-10 12:00–13:00']);
  expect(brief(store.data.events)).toEqual(['03-10 12:00–13:00']);
  await ann.changeEvent(fields.newId, { start: at('2026-03-11T08:00'), end: at('2026-03-11T09:00') });
  await goOn();
  expect(brief(await shown())).toEqual(['03-11 08:00–09:00']);
  await ann.deleteEvent(fields.newId);
  await goOn();
  expect(await shown()).toEqual([]);
  expect(said).not.toHaveBeenCalled();
});

test('a new event that a closed page has left is created even if the line breaks again while it is sent', async () => {
  const noon = { date: '2026-03-10', start: '12:00', end: '13:00' };
  const fields = { title: 'Lunch', ...noon, newId: newGoogleEventId() };
  const event = { id: fields.newId, sourceId: calendarId, title: 'Lunch', date: noon.date };
  let asked = 0;
  onRequest = async (send) => {
    if ([2, 3].includes(++asked)) throw new TypeError('Failed to fetch');
    return send();
  };
  const left: UnsentEvent = { id: 'left', event, firstDay: noon.date, scope: 'this', fields, answers: [] };
  await sendLeftEvent(makeStore(), left);
  expect(brief(await shown())).toEqual(['03-10 12:00–13:00']);
  expect(said).not.toHaveBeenCalled();
});

const guests = (responseStatus: string) => [
  { email: 'bob@example.com', organizer: true, responseStatus: 'accepted' },
  { email: ann.address, self: true, responseStatus },
];

const answered = { myResponse: 'accepted' };

test.each<[string, EventChanges, GoogleEvent, Partial<CalendarEvent>, string?]>([
  [
    'a new title and time',
    { title: 'Talk', start: '12:00', end: '13:00' },
    {},
    { title: 'Talk', start: '12:00' },
  ],
  ['an answer to an invitation', answered, {}, answered],
  ['a new title of a moved event', { title: 'Talk' }, times(15), { title: 'Talk', start: '15:00' }],
  ['only the newer title', { title: 'Talk' }, { summary: 'Chat' }, { title: 'Chat' }, 'changed'],
])('%s reaches Google after the page was closed', async (_, changes, meanwhile, expected, standing) => {
  const { id } = await ann.addEvent({ summary: 'Call', ...times(10), attendees: guests('needsAction') });
  const [event] = await shown();
  if (!event) throw new Error('Nothing is shown.');
  const unsent = noteUnsentEvent({ event, firstDay: event.date, scope: 'this', changes });
  await ann.changeEvent(id, meanwhile);
  await sendLeftEvent(makeStore({ events: [event] }), unsent);
  expect(await shown()).toMatchObject([expected]);
  const problem = `“Call”: It was ${standing} in Google Calendar meanwhile, and stays so.`;
  expect(said.mock.calls).toEqual(standing ? [[problem]] : []);
});

/** Creates a weekly choir rehearsal on Thursday evenings. One was moved to a Friday, and one was cancelled. */
async function choir(): Promise<CalendarEvent[]> {
  const times: GoogleEvent = { start: at('2026-03-05T19:00'), end: at('2026-03-05T20:30') };
  await ann.addEvent({ summary: 'Choir', ...times, recurrence: ['RRULE:FREQ=WEEKLY;COUNT=6'] });
  const [, , third, fourth] = await shown();
  await ann.changeEvent(third?.id ?? '', { start: at('2026-03-20T20:00'), end: at('2026-03-20T22:00') });
  await ann.deleteEvent(fourth?.id ?? '');
  return shown();
}

/** Closes the page at its request with a number, before or after it has arrived. Returns when that happens. */
function closeAt(cut: number, hasArrived: boolean): Promise<void> {
  let sent = 0;
  return new Promise<void>((close) => {
    onRequest = async (send) => {
      if (sent++ < cut) return send();
      if (hasArrived) await send();
      close();
      return new Promise(() => {});
    };
  });
}

test.each<[SeriesScope, string[]]>([
  [
    'all',
    ['03-04 18:00–19:30', '03-11 18:00–19:30', '03-20 20:00–22:00', '04-01 18:00–19:30', '04-08 18:00–19:30'],
  ],
  [
    'following',
    ['03-05 19:00–20:30', '03-11 18:00–19:30', '03-20 20:00–22:00', '04-01 18:00–19:30', '04-08 18:00–19:30'],
  ],
])(
  'a series whose move (%s) was interrupted at any point is moved completely, and only once',
  async (scope, expected) => {
    for (let cut = 0, isThrough = false; !isThrough; cut++) {
      for (const hasArrived of [false, true]) {
        await ann.clear();
        const [, second] = await choir();
        if (!second) throw new Error('There is no series.');
        const time = { date: '2026-03-11', start: '18:00', end: '19:30' };
        const unsent = left(second, scope, time);
        const closed = closeAt(cut, hasArrived);
        const way = { client: answeredCalendars(client, unsent), newId: newSeriesId(unsent) };
        const moving = moveRecurringEvent(second, scope, time, way);
        isThrough = await Promise.race([moving.then(() => true), closed.then(() => false)]);
        onRequest = (send) => send();
        await sendLeftEvent(makeStore({ events: [second] }), JSON.parse(JSON.stringify(unsent)));
        expect(brief(await shown()), `cut at ${cut}, ${hasArrived ? 'after' : 'before'} it arrived`).toEqual(
          expected,
        );
        expect(said).not.toHaveBeenCalled();
      }
    }
  },
);

test.each<[string, () => Response]>([
  [
    'the connection breaks',
    () => {
      throw new TypeError('Failed to fetch');
    },
  ],
  ['Google takes no more requests for a while', () => new Response('{}', { status: 429 })],
])('a series is moved completely, and only once, if in the middle %s', async (_, answer) => {
  const [, second] = await choir();
  if (!second) throw new Error('There is no series.');
  const unsent = left(second, 'following', { date: '2026-03-11', start: '18:00', end: '19:30' });
  let isBroken = false;
  onRequest = async (send) => {
    if (isBroken || !unsent.isBegun) return send();
    isBroken = true;
    await send();
    return answer();
  };
  const way = { client: answeredCalendars(client, unsent), newId: newSeriesId(unsent) };
  await moveRecurringEvent(second, 'following', unsent.time ?? second, way);
  expect(isBroken).toBe(true);
  expect(brief(await shown())).toEqual([
    '03-05 19:00–20:30',
    '03-11 18:00–19:30',
    '03-20 20:00–22:00',
    '04-01 18:00–19:30',
    '04-08 18:00–19:30',
  ]);
});

test.each<[SeriesScope, string[]]>([
  ['all', ['Band 03-05 18:00–19:30', 'Band 03-12 18:00–19:30', 'Band 03-19 18:00–19:30']],
  ['following', ['Choir 03-05 19:00–20:30', 'Band 03-12 18:00–19:30', 'Band 03-19 18:00–19:30']],
])(
  'a draft that was being saved to a series (%s) is saved completely, and only once',
  async (scope, expected) => {
    for (let cut = 0, isThrough = false; !isThrough; cut++) {
      for (const hasArrived of [false, true]) {
        await ann.clear();
        const times = { start: at('2026-03-05T19:00'), end: at('2026-03-05T20:30') };
        await ann.addEvent({ summary: 'Choir', ...times, recurrence: ['RRULE:FREQ=WEEKLY;COUNT=3'] });
        const [, event] = await shown();
        const stored = await client.getEvent(calendarId, event?.id ?? '');
        if (!event) throw new Error('There is no series.');
        const series = await client.getEvent(calendarId, event.seriesId ?? '');
        const opened = draftOfEvent(stored, calendarId, series);
        const form = { ...opened.form, title: 'Band', startTime: '18:00', endTime: '19:30' };
        const drafts = { draft: { ...opened, form }, opened };
        const unsent = noteUnsentEvent({ event, firstDay: event.date, scope, drafts });
        const closed = closeAt(cut, hasArrived);
        const saving = saveToSeries(makeStore(), unsent, drafts);
        isThrough = await Promise.race([saving.then(() => true), closed.then(() => false)]);
        onRequest = (send) => send();
        if (!isThrough) await sendLeftEvent(makeStore(), JSON.parse(JSON.stringify(unsent)));
        const events = (await shown()).map((each) => `${each.title} ${brief([each]).join()}`);
        expect(events, `cut at ${cut}, ${hasArrived ? 'after' : 'before'} it arrived`).toEqual(expected);
        expect(said).not.toHaveBeenCalled();
      }
    }
  },
);

test('a draft that Google refuses after its page was closed is given back', async () => {
  const [event] = await choir();
  if (!event) throw new Error('There is no series.');
  const opened = draftOfEvent(await client.getEvent(calendarId, event.id), calendarId, undefined);
  const drafts = { draft: { ...opened, form: { ...opened.form, description: 'Bring the scores.' } }, opened };
  const unsent = noteUnsentEvent({ event, firstDay: event.date, scope: 'all', drafts });
  let asked = 0;
  onRequest = async (send) => (asked++ ? new Response('{}', { status: 403 }) : send());
  await sendLeftEvent(makeStore(), unsent);
  expect(said).toHaveBeenCalledOnce();
  expect(returned).toHaveBeenCalledExactlyOnceWith(expect.anything(), { event, ...drafts });
});

/** A plan with some events of the calendar, and a task for each of them. */
const storeWithTasks = (events: readonly CalendarEvent[]) =>
  makeStore({
    calendar: {
      connectedAs: ann.address,
      sources: [{ ...workCalendar, id: calendarId }],
      lastSyncedAt: null,
      lastError: null,
    },
    events: [...events],
    tasks: events.map(({ id, date }) => makeTask(date, { eventId: id })),
  });

test('an event whose move to the plan’s own calendar was interrupted is there once, with what belongs to it', async () => {
  const stored = emptyDeviceStorage();
  await ann.addEvent({ summary: 'Fair', start: { date: '2026-03-10' }, end: { date: '2026-03-11' } });
  await ann.addEvent({ summary: 'Trip', start: { date: '2026-03-11' }, end: { date: '2026-03-12' } });
  const events = await shown();
  const store = storeWithTasks(events);
  client.useLocal(makeLocalCalendarSource(store));
  setGoogleSyncLoading(async () =>
    store.replaceEventWindow('2026-03-01', '2026-04-30', await shown(), [calendarId]),
  );
  for (const [at, event] of events.entries()) {
    const closed = closeAt(1, at === 1);
    void client.moveEvent(calendarId, calendarEventId(event), localCalendarId);
    await closed;
    onRequest = (send) => send();
    const [unsent = ''] = [...stored.values()].filter((text) => text.includes(event.id));
    await sendLeftEvent(store, JSON.parse(unsent));
  }
  expect(await shown()).toEqual([]);
  expect(store.data.events.map(({ title, sourceId }) => [title, sourceId])).toEqual([
    ['Fair', localCalendarId],
    ['Trip', localCalendarId],
  ]);
  expect(store.data.tasks.map((task) => eventOfTask(store.data, task)?.title)).toEqual(['Fair', 'Trip']);
});

test.each([false, true])(
  'following events whose move to the plan’s own calendar was interrupted are there once (arrived: %s)',
  async (hasArrived) => {
    const stored = emptyDeviceStorage();
    await ann.addEvent({ summary: 'Choir', ...times(19), recurrence: ['RRULE:FREQ=WEEKLY;COUNT=4'] });
    const events = await shown();
    const store = storeWithTasks(events);
    client.useLocal(makeLocalCalendarSource(store));
    setGoogleSyncLoading(async () =>
      store.replaceEventWindow('2026-03-01', '2026-04-30', await shown(), [calendarId]),
    );
    const third = await client.getEvent(calendarId, events[2]?.id ?? '');
    // The series, its changed events and the third event are read before the series ends.
    const closed = closeAt(3, hasArrived);
    void saveFollowing(calendarId, third, {}, { toCalendar: localCalendarId });
    await closed;
    onRequest = (send) => send();
    const [unsent = ''] = [...stored.values()].filter((text) => text.includes('movedTo'));
    await sendLeftEvent(store, JSON.parse(unsent));
    expect(store.data.events.map(({ date, sourceId }) => [date, sourceId]).sort()).toEqual([
      ['2026-03-10', calendarId],
      ['2026-03-17', calendarId],
      ['2026-03-24', localCalendarId],
      ['2026-03-31', localCalendarId],
    ]);
    for (const task of store.data.tasks) expect(eventOfTask(store.data, task)?.date).toBe(task.title);
  },
);
