import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { buildConfig } from '#foundation/build-settings.ts';
import { type GoogleAccount, googleAccount } from '#kit/account-at-google.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import { emptySyncFacts } from '#plan/sync/sync-facts.ts';
import { summarizeSyncStatus } from '#plan/sync/sync-summary.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { googleFaults } from '../../../backend/local/google/refusals.ts';
import { GoogleCalendarClient } from './calendar-client.ts';
import { googleLinkIn } from './google-link.ts';
import { GoogleSyncEngine } from './sync-engine.ts';
import { GoogleTasksClient } from './tasks-client.ts';

// In each test, every sync is interrupted at a later request than the one before, until one completes. Each interrupted
// sync must leave a valid plan and an error message, and the next one must complete the work.

let people = 0;
/** Decides what happens to a request. `send` passes it on. */
let onRequest: (send: () => Promise<Response>, method?: string) => Promise<Response>;

// `buildConfig` is changed in place because the clients read the service addresses from it at the
// time of a request. The real `fetch` is taken out before the stub replaces it, otherwise `send`
// would call the stub again without end.
beforeAll(() => {
  const outside = `${standIn.url}/outside`;
  const services = { googleCalendar: `${outside}/googleCalendar`, googleTasks: `${outside}/googleTasks` };
  Object.assign(buildConfig, { services: { ...buildConfig.services, ...services } });
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (path: string | URL, init?: RequestInit) => {
    const address = new URL(path, standIn.url);
    // These requests bypass `onRequest`, so they are neither counted nor broken.
    const isOurs = address.pathname.startsWith('/stand-in');
    const send = () => fetch(address, init);
    return isOurs ? send() : onRequest(send, init?.method);
  });
});
// A test that fails halfway leaves its own handler behind, which would break the setup of the next
// one.
beforeEach(() => {
  onRequest = (send) => send();
});

interface Connected {
  store: PlanStore;
  engine: GoogleSyncEngine;
  google: GoogleAccount;
  listId: string;
}

/** A person whose list was in sync with Google, and who has made changes on both sides since. */
async function personAtWork(): Promise<Connected> {
  // The counter gives every call another account, so a round of the loop below can't find tasks of
  // an earlier round.
  const google = googleAccount(standIn, `person${++people}@example.org`);
  await google.clear();
  const { link } = await google.allowOrvane();
  const [{ id: listId } = { id: '' }] = await google.lists();
  const home = makeList('Home', { gtaskListId: listId });
  const tasks = ['Rename', 'Delete', 'Tick'].map((title) => makeTask(title, { listId: home.id }));
  const store = makeStore({ lists: [home], tasks, settings: { googleLink: link } });
  const client = new GoogleCalendarClient('orvane');
  client.useServer(googleLinkIn(store));
  const engine = new GoogleSyncEngine(store, client, new GoogleTasksClient(client));
  // The first sync brings the three tasks to Google. Without it, the rename and the deletion below
  // would concern tasks that Google has never had.
  await engine.run();
  store.updateTask('t-rename', { title: 'Renamed' });
  store.deleteTask('t-delete');
  store.toggleTaskDone('t-tick');
  store.addTask('Made here', { listId: home.id });
  await google.addTask({ title: 'Made there' });
  await google.addEvent({ summary: 'Concert', ...aDay() });
  return { store, engine, google, listId };
}

/**
 * The end date of an all-day event at Google is the day after its last one. If today is 10 May in
 * UTC, the event starts on the 11th, ends on the 12th and takes up just the 11th.
 */
function aDay(): { start: { date: string }; end: { date: string } } {
  const day = (later: number) => new Date(Date.now() + later * 86_400_000).toISOString().slice(0, 10);
  return { start: { date: day(1) }, end: { date: day(2) } };
}

/**
 * Makes a new response for every call, because the body of a response can be read only once.
 */
const quota = async () =>
  new Response(JSON.stringify(googleFaults.quota.body), { status: googleFaults.quota.fault });
const noNetwork = () => new TypeError('Failed to fetch');

// The second case differs from the first in that Google has carried out the request and just the
// answer is lost. Repeating such a request blindly could create a task twice.
test.each<[string, RegExp, (send: () => Promise<Response>) => Promise<Response>]>([
  ['is not sent', /can’t be reached/, () => Promise.reject(noNetwork())],
  ['gets no answer', /can’t be reached/, (send) => send().then(() => Promise.reject(noNetwork()))],
  ['exceeds the quota', /no more requests/, quota],
])('a request that %s loses nothing, whichever request it is', async (_, said, fault) => {
  // If an undisturbed sync sends 5 requests, the rounds 0 to 4 break one request each. In round 5,
  // `sent` ends at 5, so `sent <= broken` holds and the loop ends after its checks.
  for (let broken = 0, isThrough = false; !isThrough; broken++) {
    const { store, engine, google } = await personAtWork();
    let sent = 0;
    let isRemoval = false;
    onRequest = (send, method) => {
      // Compares the number before counting up, so 0 is the first request. Requests after the
      // broken one get through again.
      if (sent++ !== broken) return send();
      isRemoval = method === 'DELETE';
      return fault(send);
    };
    await engine.run({ force: true });
    isThrough = sent <= broken;
    const open = () =>
      store.data.tasks.filter(({ status }) => status !== 'released').map(({ title }) => title);
    // `Made there` may or may not have arrived, depending on which request was broken, so other
    // titles are allowed here.
    expect(open()).toEqual(expect.arrayContaining(['Renamed', 'Tick', 'Made here']));
    // Calendar and tasks report their errors separately, and the broken request can belong to
    // either. `join` turns a missing message into an empty text.
    const words = [store.data.calendar.lastError, engine.tasksFacts(new Date()).lastError].join(' ');
    // A failed deletion is repeated without a message, because nobody is waiting for a deleted task.
    if (!isThrough && !isRemoval) expect(words, `request ${broken}`).toMatch(said);

    // In the last round the chosen request hasn't come yet, so without this the next sync would
    // run into the fault.
    onRequest = (send) => send();
    await engine.run({ force: true });
    // One more sync must change nothing. The exact lists below would also reveal a task or event
    // that was added twice.
    await engine.run({ force: true });
    const there = await google.tasks();
    const titles = there.filter((task) => !task.deleted).map((task) => `${task.title} ${task.status}`);
    const all = ['Made here needsAction', 'Made there needsAction', 'Renamed needsAction', 'Tick completed'];
    expect(titles.sort(), `after request ${broken}`).toEqual(all);
    expect(open().sort()).toEqual(['Made here', 'Made there', 'Renamed', 'Tick']);
    expect(store.data.events.map(({ title }) => title)).toEqual(['Concert']);
  }
});

test('a task that Google doesn’t take keeps no other one back, and the person is told which it is', async () => {
  const { store, engine, google } = await personAtWork();
  const note = 'x'.repeat(9000);
  store.updateTask('t-rename', { note });
  store.addTask('Long', { listId: 'l-home', note });
  store.addTask('Made later', { listId: 'l-home' });
  // The second round shows that the refusal is still reported and that tasks already accepted
  // aren't added again.
  for (let round = 0; round < 2; round++) {
    await engine.run({ force: true });
    const { lastError } = engine.tasksFacts(new Date());
    expect(lastError).toMatch(/^“(Renamed|Long)”: Google returned 400 — Invalid task notes/);
    const there = (await google.tasks()).filter((task) => !task.deleted).map(({ title }) => title);
    // The old title `Rename` remains at Google because the new title is refused together with the
    // note. `Long` is missing for the same reason.
    expect(there.sort()).toEqual(['Made here', 'Made later', 'Made there', 'Rename', 'Tick']);
  }
  // The refusal must not cut or remove the notes in the plan.
  expect(store.data.tasks.filter((task) => task.note === note)).toHaveLength(2);

  for (const task of store.data.tasks) if (task.note) store.updateTask(task.id, { note: 'Short' });
  await engine.run({ force: true });
  expect(engine.tasksFacts(new Date())).toMatchObject({ lastError: null, pendingCount: 0 });
  expect((await google.tasks()).filter(({ notes }) => notes === 'Short')).toHaveLength(2);
});

test('an expired link asks the person to connect again, and changes made before that are synced later', async () => {
  const { store, engine, google } = await personAtWork();
  // The link still works after this, so the sync can get new access and the concert arrives.
  await google.expireAccess();
  await engine.run({ force: true });
  expect(store.data.events).toHaveLength(1);

  await google.forgetOrvane();
  store.addTask('Made later', { listId: 'l-home' });
  await engine.run({ force: true });
  const soon = new Date(Date.now() + 6 * 60_000);
  const facts = {
    orvane: emptySyncFacts,
    calendar: engine.calendarFacts(soon),
    tasks: { ...emptySyncFacts },
  };
  expect(summarizeSyncStatus(facts, soon).label).toBe('Reconnect Google');
  // The one pending change is `Made later`, since the sync before the link was lost has already
  // sent the others.
  expect(engine.tasksFacts(soon)).toMatchObject({ needsAuth: true, pendingCount: 1 });
  expect(store.data.events).toHaveLength(1);

  const { link } = await google.allowOrvane();
  // The client reads its link through `googleLinkIn(store)`, so the same engine can continue once
  // the settings have the new one.
  store.updateSettings({ googleLink: link });
  await engine.run();
  expect((await google.tasks()).map(({ title }) => title)).toContain('Made later');
});
