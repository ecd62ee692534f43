import { expect, test } from 'vitest';
import { weekStart } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeList, makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';

test('a new first day of the week applies at once', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const store = makeStore({ settings: { timeZone: 'UTC' } });
  expect(weekStart()).toBe('2026-03-02');
  store.updateSettings({ weekStartsOn: 0 });
  expect(weekStart()).toBe('2026-03-01');
});

test('in another time zone, events of outside calendars take place at the same moment', () => {
  setClock('2026-03-04T10:00:00.000Z', 'Europe/Zurich');
  const at = (title: string, start: string | null, end: string | null, sourceId = 'work') =>
    makeEvent(title, '2026-03-05', { start, end, sourceId, allDay: !start });
  const store = makeStore({
    settings: { timeZone: 'Europe/Zurich' },
    events: [
      at('Call', '16:00', '17:00'),
      at('Early call', '05:30', '06:30'),
      at('Night flight', '22:00', '23:59'),
      at('Fair', null, null),
      at('Yoga', '07:00', '08:00', localCalendarId),
    ],
    tasks: [makeTask('Notes', { eventId: 'ev-call', scheduledFor: '2026-03-05', scheduledStart: '16:00' })],
  });
  store.updateSettings({ timeZone: 'America/New_York' });
  expect(store.data.events.map(({ title, date, start, end }) => [title, date, start, end].join(' '))).toEqual(
    [
      'Call 2026-03-05 10:00 11:00',
      'Early call 2026-03-04 23:30 23:59',
      'Night flight 2026-03-05 16:00 23:59',
      'Fair 2026-03-05  ',
      'Yoga 2026-03-05 07:00 08:00',
    ],
  );
  expect(store.data.tasks).toMatchObject([{ scheduledStart: '10:00' }]);
});

test('changing one part of a setting keeps its other parts', () => {
  const store = makeStore({ settings: { coach: { name: 'Ada', tone: 'direct' } } });
  store.updateCoach({ tone: undefined, length: 'short' });
  expect(store.data.settings.coach).toEqual({ name: 'Ada', length: 'short' });
  store.setReminders({ leadMinutes: 5 });
  store.setReminders({ recaps: false });
  expect(store.data.settings.reminders).toMatchObject({ leadMinutes: 5, recaps: false, tasks: true });
});

test('a notice that was shown is remembered without a redraw', () => {
  const store = makeStore();
  store.markNotified('task:1');
  const at = store.data.notified['task:1'];
  store.markNotified('task:1');
  expect(at).toBeDefined();
  expect([store.data.notified, store.revision]).toEqual([{ 'task:1': at }, 0]);
});

test('replacing the plan keeps the undo steps if they can still be undone in the new one', () => {
  const store = makeStore({ tasks: [makeTask('Read'), makeTask('Write')] });
  const { data } = store;
  store.updateTask('t-write', { note: 'Long' });
  store.deleteTask('t-read');
  const next = structuredClone(store.data);
  next.lists = [...next.lists, makeList('From afar')];

  store.replaceAll(next);
  expect(store.data).toBe(data);
  expect(store.undo()).toBe('Deleted the task');
  expect(store.data.tasks.map(({ id }) => id)).toEqual(['t-read', 't-write']);
  expect(store.data.lists).toHaveLength(2);

  store.deleteTask('t-read');
  store.replaceAll(makePlan({ tasks: [makeTask('Read')] }));
  expect(store.canUndo).toBe(false);
  store.replaceAll(store.data);
  expect(store.data.tasks.map(({ id }) => id)).toEqual(['t-read']);
  expect(store.data.tombs).toBeUndefined();
});
