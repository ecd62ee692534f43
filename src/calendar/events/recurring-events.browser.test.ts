import { beforeEach, describe, expect, test } from 'vitest';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { makeLocalCalendarSource } from '#cloud/google/own-calendar.ts';
import { addDays } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { press, pressKey, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { seriesCopyId } from '#plan/document/ids.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { moveCalendarItemToDay } from './move-to-day.ts';
import {
  askRecurringScope,
  deleteFollowing,
  moveRecurringEvent,
  saveFollowing,
  saveWholeSeries,
} from './recurring-events.ts';

const own = localCalendarId;
const thirdMonday = '2026-01-19';

/** Creates a choir rehearsal at seven on four Mondays in January, with a task for the third one. */
function choir(recurrence = 'RRULE:FREQ=WEEKLY;BYDAY=MO;COUNT=4'): { store: PlanStore; third: string } {
  const store = makeStore({ tasks: [makeTask('Learn the words')] });
  googleClient().useLocal(makeLocalCalendarSource(store));
  const date = '2026-01-05';
  const { id } = store.addLocalSeries({
    title: 'Choir',
    date,
    start: '19:00',
    end: '20:00',
    recurrence: [recurrence],
  });
  const third = seriesCopyId(id, thirdMonday);
  store.linkTaskToEvent('t-learn-the-words', third);
  return { store, third };
}

const times = ({ data: { events } }: PlanStore) =>
  events.map(({ date, start }) => `${date.slice(5)} ${start}`).sort((a, b) => (a < b ? -1 : 1));

const eventOf = ({ data: { events } }: PlanStore, id: string) =>
  recordById(events, id) ?? expect.unreachable(id);

const taskEvent = (store: PlanStore) =>
  store.data.events.find(({ id }) => id === store.data.tasks[0]?.eventId);

beforeEach(() => {
  setClock('2026-01-05T08:00:00Z');
  document.body.replaceChildren();
});

describe('moving an event of a series to Wednesday at eight', () => {
  const wednesday = { date: '2026-01-21', start: '20:00', end: '21:00' };

  test.each([
    ['this', ['01-05 19:00', '01-12 19:00', '01-21 20:00', '01-26 19:00']],
    ['all', ['01-07 20:00', '01-14 20:00', '01-21 20:00', '01-28 20:00']],
  ] as const)('moves the right events for the scope "%s"', async (scope, expected) => {
    const { store, third } = choir();
    const moved = await moveRecurringEvent(eventOf(store, third), scope, wednesday);
    if (moved) store.succeedSeries(moved);
    expect(times(store)).toEqual(expected);
    expect(taskEvent(store)?.date).toBe('2026-01-21');
    expect(store.data.tasks).toMatchObject([{ scheduledFor: '2026-01-21', scheduledStart: '20:00' }]);
  });

  test('moves the following events along, and they end when the series was to end', async () => {
    const { store, third } = choir();
    const moved = await moveRecurringEvent(eventOf(store, third), 'following', wednesday);
    if (moved) store.succeedSeries(moved);
    expect(times(store)).toEqual(['01-05 19:00', '01-12 19:00', '01-21 20:00', '01-28 20:00']);
    expect(store.data.localSeries.map(({ recurrence }) => recurrence)).toEqual([
      ['RRULE:FREQ=WEEKLY;BYDAY=MO;UNTIL=20260118T235959Z'],
      ['RRULE:FREQ=WEEKLY;BYDAY=WE;UNTIL=20260128T235959Z'],
    ]);
    expect(taskEvent(store)?.date).toBe('2026-01-21');
    expect(store.data.tasks).toMatchObject([{ scheduledFor: '2026-01-21', scheduledStart: '20:00' }]);
  });
});

test.each([
  ['01-15', '01-16', 'all', ['01-05', '01-09', '01-12', '01-16', '01-19', '01-23']],
  ['01-15', '01-16', 'following', ['01-05', '01-08', '01-12', '01-16', '01-19', '01-23']],
  // Moved beyond the Thursday of its week.
  ['01-12', '01-17', 'following', ['01-05', '01-08', '01-15', '01-17', '01-22', '01-24']],
] as const)(
  'in a series on two weekdays, the event of %s moves to %s with the scope "%s"',
  async (from, to, scope, days) => {
    const { store, third } = choir('RRULE:FREQ=WEEKLY;BYDAY=MO,TH;COUNT=6');
    const copy = (day: string) => third.replace('0119', day.replace('-', ''));
    // The event a week later has a task, which must move along.
    const tied = addDays(`2026-${from}`, 7);
    store.linkTaskToEvent('t-learn-the-words', copy(tied.slice(5)));
    const time = { date: `2026-${to}`, start: '19:00', end: '20:00' };
    const moved = await moveRecurringEvent(eventOf(store, copy(from)), scope, time);
    if (moved) store.succeedSeries(moved);
    expect(times(store).slice(0, 6)).toEqual(days.map((day) => `${day} 19:00`));
    expect(taskEvent(store)?.date).toBe(addDays(time.date, 7));
  },
);

test.each(['all', 'following'] as const)(
  'an event isn’t moved with %s to a day on which its series already takes place, and the person is told',
  async (scope) => {
    const { store, third } = choir('RRULE:FREQ=WEEKLY;BYDAY=MO,TH;COUNT=6');
    const before = times(store);
    const series = structuredClone(store.data.localSeries);
    const move = moveCalendarItemToDay(store, { kind: 'event', id: third }, '2026-01-22');
    document.querySelectorAll('input')[scope === 'all' ? 2 : 1]?.click();
    press('OK');
    await move;
    expect(toastText()).toBe('The series is on Thursdays already, so it stays on its days.');
    expect(times(store)).toEqual(before);
    expect(store.data.localSeries).toMatchObject(series.map(({ updatedAt: _, ...each }) => each));
    expect(store.data.activity ?? []).toEqual([]);
  },
);

test('when a series is reduced to one event, the tasks of the other events stay on their days', async () => {
  const { store, third } = choir();
  const second = await googleClient().getEvent(own, third.replace('0119', '0112'));
  store.succeedSeries(await saveFollowing(own, second, {}, { rule: [] }));
  expect(times(store)).toEqual(['01-05 19:00', '01-12 19:00']);
  store.followLinkedEvents();
  expect(store.data.tasks).toMatchObject([{ scheduledFor: thirdMonday, scheduledStart: '19:00' }]);
});

test.each([
  // The rule counts every second week from the selected event, also backwards.
  ['FREQ=WEEKLY;INTERVAL=2;BYDAY=MO', ['01-05', '01-19', '02-02', '02-16']],
  ['FREQ=YEARLY', ['01-19']],
  ['', ['01-19']],
])('a new rule starts from the event for which it was chosen: %s', async (rule, days) => {
  const { store, third } = choir('RRULE:FREQ=WEEKLY;BYDAY=MO');
  store.updateLocalCopy(third, { title: 'Concert' });
  const lines = rule ? [`RRULE:${rule}`] : [];
  const moved = await saveWholeSeries(own, await googleClient().getEvent(own, third), {}, { rule: lines });
  store.succeedSeries(moved);
  expect(times(store).slice(0, 4)).toEqual(days.map((day) => `${day} 19:00`));
  expect([taskEvent(store)?.date, taskEvent(store)?.title]).toEqual([thirdMonday, 'Concert']);
});

test('changing the first event and all following ones changes the whole series', async () => {
  const { store, third } = choir();
  const first = await googleClient().getEvent(own, third.replace('0119', '0105'));
  await saveFollowing(own, first, { summary: 'Band' }, {});
  expect(store.data.localSeries).toMatchObject([{ title: 'Band' }]);
  await deleteFollowing(own, first, false);
  expect([store.data.localSeries, store.data.events]).toEqual([[], []]);
});

test('a cancelled day stays cancelled when the events after it become a series of their own', async () => {
  const { store, third } = choir('RRULE:FREQ=WEEKLY;BYDAY=MO;UNTIL=20260210');
  store.skipLocalCopy(third.replace('0119', '0126'));
  const occurrence = await googleClient().getEvent(own, third);
  store.succeedSeries(await saveFollowing(own, occurrence, { summary: 'Band' }, {}));
  expect(times(store)).toEqual(['01-05', '01-12', '01-19', '02-02', '02-09'].map((day) => `${day} 19:00`));
});

test('a cancelled day stays cancelled when the whole series moves to another weekday', async () => {
  const { store, third } = choir();
  store.skipLocalCopy(third.replace('0119', '0126'));
  const moved = await moveRecurringEvent(eventOf(store, third), 'all', {
    date: '2026-01-20',
    start: '19:00',
    end: '20:00',
  });
  if (moved) store.succeedSeries(moved);
  expect(times(store)).toEqual(['01-06 19:00', '01-13 19:00', '01-20 19:00']);
});

test('in the question about which events to change, Enter chooses the first option and Escape cancels', async () => {
  const answered = askRecurringScope('edit');
  pressKey('Enter');
  expect(await answered).toBe('this');
  const withoutThis = askRecurringScope('edit', false);
  document.querySelectorAll('input')[1]?.click();
  press('OK');
  expect(await withoutThis).toBe('all');
  const dismissed = askRecurringScope('delete');
  pressKey('Escape');
  expect(await dismissed).toBeNull();
});
