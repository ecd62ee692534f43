/*
 * Runs the reading of subscribed calendars against a real plan store, with a fixed clock and a
 * stubbed `fetch` in place of the server. A refresh takes each calendar's answer, turns it into
 * events and replaces those in the store, which the tests then compare as sorted lists of day and
 * title. The queue of calendars, the running refresh and the days looked at are kept in modules
 * and outlive a test, so a test that leaves one of them pending or set has to settle it at its
 * end.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { lookAtDays } from './google/looked-at-days.ts';
import { readLookedAtIcs, refreshIcsSources, testIcsAddress } from './ics-sources.ts';

beforeEach(() => {
  // With this clock, the usual period goes from 2026-02-23, 7 days back, to 2026-05-01, 60 days
  // ahead.
  setClock('2026-03-02T10:00:00.000Z');
  return () => vi.unstubAllGlobals();
});

/**
 * The end day is exclusive, so this gives two events in the plan, on March 7 and 8.
 */
const fair = { id: 'fair', summary: 'Fair', start: { date: '2026-03-07' }, end: { date: '2026-03-09' } };

/**
 * Replaces the application's own server. For each address, a function returns the current content or fails. Returns the
 * list of requested addresses.
 */
function publish(feeds: Record<string, () => object | Promise<object>>): string[] {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (request: string) => {
    const address = new URL(request, 'http://localhost').searchParams.get('url') ?? '';
    // A request from an earlier test may still be running.
    if (address) asked.push(address);
    const feed = feeds[address];
    // `fetch` rejects like this when there is no connection. `readFeed` catches it and reports its
    // general message instead of this text.
    if (!feed) throw new TypeError('Failed to fetch');
    const answer = await feed();
    return Response.json(answer, { status: 'error' in answer ? 502 : 200 });
  });
  return asked;
}

const titles = ({ data: { events } }: PlanStore) =>
  events.map(({ title, date }) => `${date} ${title}`).sort();

test('if one of two calendars can’t be read, the reason is shown and its events stay until it works again', async () => {
  const store = makeStore();
  const choir = store.addIcsSource('Choir', 'https://choir.example/a.ics');
  const club = store.addIcsSource('Club', 'https://club.example/b.ics');
  const old = [choir, club].map(({ id, name }) =>
    makeEvent(name, '2026-03-03', { id: `${id}|x`, sourceId: id }),
  );
  store.restoreEvents(old);
  // Choir has no feed here, so its request fails. Only calendars that were read are passed on for
  // replacement, which is why its old event stays while that of Club goes.
  const feeds = { [club.ics ?? '']: () => ({ events: [fair] }) };
  publish(feeds);

  await refreshIcsSources(store);
  expect(titles(store)).toEqual(['2026-03-03 Choir', '2026-03-07 Fair', '2026-03-08 Fair']);
  expect(store.data.events.at(-1)?.id).toBe(`${club.id}|fair::2026-03-08`);
  expect(choir.icsError).toBe('That calendar could not be read.');

  // An empty list is a successful answer, unlike a failure, so now the old event of Choir is
  // removed.
  publish({ ...feeds, [choir.ics ?? '']: () => ({ events: [] }) });
  await refreshIcsSources(store);
  expect(choir).not.toHaveProperty('icsError');
  expect(titles(store)).toEqual(['2026-03-07 Fair', '2026-03-08 Fair']);
});

test('a calendar that is added while others are read is read as well, and one that is removed stays away', async () => {
  const store = makeStore();
  const choir = store.addIcsSource('Choir', 'https://choir.example/a.ics');
  let answer = (_: object) => {};
  const late = new Promise<object>((resolve) => {
    answer = resolve;
  });
  // If an expectation fails early, the refresh would wait for this answer until its timeout, and
  // refreshes in later tests would join it. Resolving a second time does nothing.
  onTestFinished(() => answer({ events: [] }));
  const asked = publish({
    'https://choir.example/a.ics': () => late,
    'https://club.example/b.ics': () => ({ events: [{ ...fair, summary: 'Match' }] }),
  });
  const first = refreshIcsSources(store);
  // Once the request for Choir is out, the first round has already taken its ids from the queue.
  // Club, added now, has to be picked up by another round of the same refresh.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  const club = store.addIcsSource('Club', 'https://club.example/b.ics');
  const second = refreshIcsSources(store, club.id);
  // Removed while its answer is pending, so the events that arrive afterwards must be dropped.
  // Different titles show from which calendar the events came.
  store.removeIcsSource(choir.id);
  answer({ events: [fair] });
  await Promise.all([first, second]);
  expect(titles(store)).toEqual(['2026-03-07 Match', '2026-03-08 Match']);
});

test('the first subscribed calendar is read even if there was none at the last refresh', async () => {
  const store = makeStore();
  // With nothing to read, the refresh ends at once. If it cleared `running` before that was set,
  // the finished promise would stay there, and the next refresh would read nothing.
  await refreshIcsSources(store);
  const { id } = store.addIcsSource('Club', 'https://club.example/b.ics');
  publish({ 'https://club.example/b.ics': () => ({ events: [fair] }) });
  await refreshIcsSources(store, id);
  expect(titles(store)).toEqual(['2026-03-07 Fair', '2026-03-08 Fair']);
});

test('a distant month is read when somebody looks at it', async () => {
  const store = makeStore();
  store.addIcsSource('School', 'https://school.example/a.ics');
  const asked: string[][] = [];
  vi.stubGlobal('fetch', async (request: string) => {
    const query = new URL(request, 'http://localhost').searchParams;
    const [from, to] = [query.get('from') ?? '', query.get('to') ?? ''];
    if (from) asked.push([from, to]);
    // Answers only with days in the requested period, so July 20 can only arrive through a request
    // for the distant days.
    const days = ['2026-03-20', '2026-07-20'].filter((day) => day >= from && day <= to);
    return Response.json({
      events: days.map((date) => ({ ...fair, id: date, start: { date }, end: { date } })),
    });
  });
  vi.stubGlobal('navigator', { onLine: true });
  onTestFinished(() => void lookAtDays());

  // Ends exactly on the last day of the usual period, so there is nothing more to read and no
  // request is sent.
  lookAtDays({ from: '2026-03-30', to: '2026-05-01' });
  await readLookedAtIcs(store);
  expect(asked).toEqual([]);
  lookAtDays({ from: '2026-06-29', to: '2026-08-09' });
  await readLookedAtIcs(store);
  expect(titles(store)).toEqual(['2026-03-20 Fair', '2026-07-20 Fair']);
});

test('a calendar that would fill the plan is refused, and one that has reached its limit loses its oldest days', async () => {
  const store = makeStore();
  const [bad, good] = ['Bad', 'Good'].map((name) =>
    store.addIcsSource(name, `https://${name}.example/a.ics`),
  );
  // As long as descriptions from elsewhere can be.
  const long = (count: number, start: string, end = start) => ({
    events: Array.from({ length: count }, (_, at) => ({
      id: `${start} ${at}`,
      summary: 'Long',
      description: 'x'.repeat(10_000),
      start: { date: start },
      end: { date: end },
    })),
  });
  publish({
    'https://Bad.example/a.ics': () => long(300, '2026-03-01', '2027-06-01'),
    'https://Good.example/a.ics': () => ({ events: [fair] }),
  });
  await refreshIcsSources(store);
  expect(titles(store)).toEqual(['2026-03-07 Fair', '2026-03-08 Fair']);
  expect([bad?.icsError, good?.icsError]).toEqual(['That calendar is too large.', undefined]);
  expect(await testIcsAddress('https://Bad.example/a.ics')).toBe('That calendar is too large.');

  // On May 2, the period begins on April 25. The events of May 2 are counted first, then older
  // ones from the newest back, so those of April still fit and some of March 2 have to go.
  for (const day of ['2026-03-02', '2026-04-02', '2026-05-02']) {
    setClock(`${day}T10:00:00.000Z`);
    publish({ 'https://Bad.example/a.ics': () => long(200, day) });
    await refreshIcsSources(store, bad?.id);
  }
  const left = (day: string) => titles(store).filter((title) => title === `${day} Long`).length;
  expect([left('2026-04-02'), left('2026-05-02')]).toEqual([200, 200]);
  expect(left('2026-03-02')).toBeLessThan(200);
  // Room is counted for each calendar by itself, so the other one loses nothing.
  expect(titles(store)).toContain('2026-03-07 Fair');
});

test('events keep their moment if the plan changes to another time zone while calendars are read', async () => {
  setClock('2026-03-02T10:00:00.000Z', 'Europe/Zurich');
  const store = makeStore({ settings: { timeZone: 'Europe/Zurich' } });
  for (const name of ['choir', 'club']) store.addIcsSource(name, `https://${name}.example/a.ics`);
  const call = { ...fair, start: { dateTime: '2026-03-07T15:00Z' }, end: { dateTime: '2026-03-07T16:00Z' } };
  publish({
    'https://choir.example/a.ics': () => ({ events: [call] }),
    'https://club.example/a.ics': () => {
      // By now Choir was already converted with Zurich time, where 15:00 UTC is 16:00. Both
      // calendars have to be read again to get 10:00, the time in New York. The second round sets
      // the same zone, so it isn't repeated.
      store.updateSettings({ timeZone: 'America/New_York' });
      return { events: [call] };
    },
  });
  await refreshIcsSources(store);
  expect(store.data.events.map(({ start }) => start)).toEqual(['10:00', '10:00']);
});
