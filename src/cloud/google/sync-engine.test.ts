import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { addDays, currentTimeZone } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { GoogleList } from '#kit/google-tasks.ts';
import { makeEvent, makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { GoogleTasksError, NeedsConsentError } from '#plan/calendar/google-access.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { SavedEvent } from './event-calendar.ts';
import { lookAtDays } from './looked-at-days.ts';
import { GoogleSyncEngine } from './sync-engine.ts';

const yesterday = '2026-03-03T10:00:00.000Z';
const now = '2026-03-04T10:00:00.000Z';
beforeEach(() => setClock(now));

const day = { start: { date: '2026-03-05' }, end: { date: '2026-03-06' } };

/** A simulated Google account with two calendars. `computed` can replace the answer to a request. */
function connected(store: PlanStore, answer: (request: string) => unknown = () => undefined) {
  const ask = async <Answer>(request: string, given: Answer) => {
    await answer(request);
    return given;
  };
  const access = {
    isConfigured: () => true,
    isConnected: () => true,
    hasEverConnected: () => true,
    renewQuietly: async () => true,
    connect: () => ask('connect', undefined),
    disconnect: vi.fn(),
    listCalendars: () =>
      ask('calendars', [
        { id: 'ann@example.org', summary: 'Ann', accessRole: 'owner', primary: true },
        { id: 'club', summary: 'Club', accessRole: 'reader' },
      ]),
    listEvents: (id: string, _from: string, _to: string) =>
      ask<SavedEvent[]>(id, [{ id: `new-${id}`, summary: 'New', ...day }]),
  };
  const google = new GoogleList();
  const engine = new GoogleSyncEngine(store, access, google);
  const told: string[] = [];
  engine.onConsentNeeded = (message) => told.push(message);
  return { engine, google, told, access };
}

const ann = { id: 'ann@example.org', name: 'Ann', hue: 200, enabled: true, consumesCapacity: true };
const syncedBefore = (lastError: string | null = null) =>
  makeStore({
    calendar: { connectedAs: ann.id, sources: [ann], lastSyncedAt: yesterday, lastError },
    events: [makeEvent('Old', '2026-03-05', { sourceId: ann.id })],
  });
const titles = (store: PlanStore) => store.data.events.map((event) => event.title);

test('the first sync loads the calendars of the account with their events', async () => {
  const store = makeStore();
  await connected(store).engine.syncCalendar();
  expect(store.data.calendar).toMatchObject({ connectedAs: ann.id, lastSyncedAt: now, lastError: null });
  expect(store.data.events.map(({ sourceId, date }) => [sourceId, date])).toEqual([
    [ann.id, '2026-03-05'],
    ['club', '2026-03-05'],
  ]);
});

test('a person who refuses access is told what to do and asked only once, and nothing counts as synced', async () => {
  const refuse = () => {
    throw new NeedsConsentError('Google sign-in was closed.');
  };
  const newcomer = makeStore({ lists: [makeList('Home', { gtaskListId: 'G' })] });
  const { engine, google, told } = connected(newcomer, refuse);
  google.onRequest = refuse;
  await engine.syncNow();
  expect(told).toEqual(['Google sign-in was closed.']);
  expect(newcomer.data.calendar.lastSyncedAt).toBeNull();

  const store = syncedBefore('Google returned 500.');
  await connected(store, refuse).engine.syncCalendar(false);
  expect(store.data.calendar).toMatchObject({
    connectedAs: ann.id,
    lastSyncedAt: yesterday,
    lastError: null,
  });
  expect(titles(store)).toEqual(['Old']);
});

test.each(['calendars', ann.id, 'club'])(
  'if reading %s fails, all events stay and the error is shown',
  async (step) => {
    const store = syncedBefore();
    const { engine } = connected(store, (request) => {
      if (request === step) throw new Error('Quota exceeded.');
    });
    await engine.syncCalendar();
    expect(titles(store)).toEqual(['Old']);
    expect(store.data.calendar).toMatchObject({ lastSyncedAt: yesterday, lastError: 'Quota exceeded.' });
  },
);

test.each([
  ['was disconnected', (_store: PlanStore, engine: GoogleSyncEngine) => engine.disconnect()],
  ['was replaced by somebody else’s', (store: PlanStore) => (store.nameOfPlan = () => 'other')],
])('nothing is stored in a plan that %s in the meantime', async (_, leave) => {
  const store = syncedBefore();
  const { engine } = connected(store, (request) => {
    if (request === ann.id) leave(store, engine);
  });
  await engine.syncCalendar();
  expect(titles(store)).not.toContain('New');
  expect(store.data.calendar.lastSyncedAt).not.toBe(now);
});

test('if something is written while calendars are being read, they are read once more', async () => {
  const store = syncedBefore();
  const requests: string[] = [];
  const { engine } = connected(store, (request) => requests.push(request));
  await Promise.all([engine.syncCalendar(false), engine.syncCalendar(), engine.syncCalendar()]);
  expect(requests.filter((request) => request === 'calendars')).toHaveLength(2);
  await Promise.all([engine.syncCalendar(false), engine.readAfterWrite(), engine.readAfterWrite()]);
  expect(requests.filter((request) => request === 'calendars')).toHaveLength(4);
});

test('calendars are read every five minutes, however long each reading takes', async () => {
  let readings = 0;
  const { engine } = connected(syncedBefore(), (request) => {
    if (request === 'calendars') readings += 1;
    setClock('2026-03-04T10:00:09.000Z');
  });
  await engine.run();
  setClock('2026-03-04T10:04:00.000Z');
  await engine.run();
  expect(readings).toBe(1);
  setClock('2026-03-04T10:05:00.000Z');
  await engine.run();
  expect(readings).toBe(2);
});

test('if access was missing for a change, the person isn’t asked a second time', async () => {
  const { engine, access, told } = connected(syncedBefore(), () => {
    throw new NeedsConsentError('Google sign-in was closed.');
  });
  await engine.readAfterWrite();
  const listCalendars = vi.spyOn(access, 'listCalendars');
  access.isConnected = () => false;
  await engine.readAfterWrite();
  expect(listCalendars).not.toHaveBeenCalled();
  expect(told).toEqual([]);
});

test('distant days are synced when somebody looks at them, and for as long as they do', async () => {
  const store = syncedBefore();
  const { engine, access } = connected(store);
  const trips = ['2026-01-10', '2026-03-05', '2026-05-20'].map((date) => ({
    id: date,
    summary: `Trip ${date}`,
    start: { date },
    end: { date: addDays(date, 1) },
  }));
  const listEvents = vi.fn(async (id: string, from: string, to: string) =>
    id === ann.id ? trips.filter(({ start }) => start.date >= from && start.date <= to) : [],
  );
  access.listEvents = listEvents;
  const look = (from: string, to: string) => {
    lookAtDays({ from, to });
    return engine.readLookedAt();
  };
  onTestFinished(() => void lookAtDays());

  await look('2026-03-02', '2026-03-08');
  expect(listEvents).not.toHaveBeenCalled();
  // The person goes to the next month before the first one has been read.
  await Promise.all([look('2026-03-30', '2026-05-10'), look('2026-04-27', '2026-06-07')]);
  expect(titles(store)).toEqual(['Trip 2026-03-05', 'Trip 2026-05-20']);
  await look('2025-12-29', '2026-02-08');
  expect(titles(store).sort()).toEqual(trips.map(({ summary }) => summary));

  trips.length = 0;
  await engine.syncCalendar(false);
  expect(titles(store)).toEqual(['Trip 2026-05-20']);
});

test('a Google list that no longer exists is reported, and not synced until another one is chosen', async () => {
  const store = makeStore({ lists: [makeList('Home', { gtaskListId: 'G' })], tasks: [makeTask('Call')] });
  const { engine, google } = connected(store);
  const read = vi.fn(() => {
    throw new GoogleTasksError('Google returned 404.', 404);
  });
  google.onRequest = read;
  await engine.syncTasks();
  await engine.syncTasks();
  expect(read).toHaveBeenCalledOnce();
  expect(engine.listMissing('list', 'l-home')).toBe(true);
  expect(engine.saidAbout('list', 'l-home')).toBe('This Google list can no longer be found.');
  const trouble = () => engine.tasksFacts(new Date(now)).lastError;
  expect(trouble()).toBe('This Google list can no longer be found.');
  engine.clearMissing('list', 'l-home');
  expect(engine.listMissing('list', 'l-home')).toBe(false);
  expect(trouble()).toBeNull();
});

test('tasks that disappeared without the person deleting them are deleted at Google only a few at a time', async () => {
  const lists = [makeList('Home', { gtaskListId: 'G' }), makeList('Work', { gtaskListId: 'W' })];
  const tasks = Array.from({ length: 7 }, (_, n) => makeTask(`Task ${n}`, { listId: 'l-home' }));
  const store = makeStore({ lists, tasks });
  const { engine, google } = connected(store);
  await engine.syncBoard('list', 'l-home');
  expect(google.live).toHaveLength(7);
  for (const { id } of tasks) store.moveTaskToList(id, 'l-work');
  const deleted = () => [...google.tasks.values()].filter((task) => task.deleted).length;
  await engine.syncBoard('list', 'l-home');
  expect(deleted()).toBe(5);
  await engine.syncBoard('list', 'l-home');
  expect(deleted()).toBe(7);
});

test('a task that vanished from Google is created there again, and one that was deleted is released here', async () => {
  const tasks = ['Vanished', 'Deleted'].map((title) => makeTask(title, { listId: 'l-home' }));
  const store = makeStore({ lists: [makeList('Home', { gtaskListId: 'G' })], tasks });
  const { engine, google } = connected(store);
  await engine.syncBoard('list', 'l-home');
  const [vanished = '', deleted = ''] = google.live.map((task) => task.id);
  for (const { id } of tasks) store.updateTask(id, { note: 'More' });
  google.onRequest = (moment, what) => {
    if (moment !== 'out' || what !== 'read') return;
    google.tasks.delete(vanished);
    google.delete(deleted);
  };
  await engine.syncBoard('list', 'l-home');
  expect(google.live).toMatchObject([{ title: 'Vanished', notes: 'More' }]);
  expect(store.data.tasks.map(({ title, status }) => [title, status])).toEqual([
    ['Vanished', 'open'],
    ['Deleted', 'released'],
  ]);
});

test('events keep their moment when the plan changes to another time zone, also while calendars are read', async () => {
  setClock(now, 'Europe/Zurich');
  const store = makeStore({ settings: { timeZone: 'Europe/Zurich' } });
  const { engine, access } = connected(store);
  const read: string[] = [];
  const start = { dateTime: '2026-03-05T16:00:00+01:00' };
  const end = { dateTime: '2026-03-05T17:00:00+01:00' };
  access.listEvents = async (id) => {
    read.push(id);
    // The person arrives while the second calendar is being read.
    if (read.length === 2 && currentTimeZone() === 'Europe/Zurich')
      store.updateSettings({ timeZone: 'America/New_York' });
    return [{ id: `call-${id}`, summary: 'Call', start, end }];
  };
  await engine.syncCalendar();
  expect(store.data.events.map((event) => event.start)).toEqual(['10:00', '10:00']);

  read.length = 0;
  await engine.run();
  expect(read).toEqual([]);
  store.updateSettings({ timeZone: 'Asia/Tokyo' });
  await engine.run();
  expect(read).toEqual([ann.id, 'club']);
});
