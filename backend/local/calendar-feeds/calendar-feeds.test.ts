import { convertIcsCalendar } from 'ts-ics';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayKey } from '#foundation/dates.ts';
import { makeList, makePlan, makeTask } from '#kit/plans.ts';
import { Visitor } from '#kit/visitor.ts';
import { type RunningStandIn, startStandIn } from '../start.ts';

let standIn: RunningStandIn;
beforeAll(async () => {
  standIn = await startStandIn();
});
afterAll(() => standIn.close());

/** What a calendar program gets at a link: the events, or the status of the answer. */
async function subscribe(token: string) {
  const response = await fetch(`${standIn.url}/api/cal/local/${token}.ics`);
  if (!response.ok) return response.status;
  const text = await response.text();
  // The calendar format allows 75 bytes a line without its line break. Bytes are counted rather
  // than characters, because "Ö" takes two and the bread emoji four.
  for (const line of text.split('\r\n')) expect(new TextEncoder().encode(line).length).toBeLessThan(76);
  return convertIcsCalendar(undefined, text).events ?? [];
}

test('a link shows the open tasks that have a day, until it is replaced or removed', async () => {
  const ann = await Visitor.arrive(standIn, 'ann@example.com');
  const on = { scheduledFor: '2026-03-02' };
  // Only two of the four tasks may appear: one has no day and one is done. The long title mixes
  // characters that need escaping with a line break and multi-byte letters, so that folding a line
  // is tested too.
  const doc = makePlan({
    settings: { timeZone: 'Europe/Berlin' },
    lists: [makeList('Home')],
    tasks: [
      makeTask('Öl, Brot; & Salz 🥖 für alle, die am Abend noch kommen: \\ "zwölf"\nLeute', {
        ...on,
        scheduledStart: '08:00',
        estimateMin: 45,
        listId: 'l-home',
      }),
      makeTask('Rent', { deadline: '2026-03-31' }),
      makeTask('Someday'),
      makeTask('Done', { ...on, status: 'done' }),
    ],
  });
  await ann.ask('POST', '/rest/v1/orvane_store', { user_id: ann.id, rev: 1, doc });
  const linkOf = async (scope: string) => (await ann.call('calendar_feed_new', { p_scope: scope })).body;

  const all = await linkOf('all');
  const home = await linkOf('l-home');
  // Berlin is one hour ahead of UTC on 2 March, so 08:00 becomes 07:00Z. The line break in the
  // title arrives as a space.
  const bread = {
    summary: 'Öl, Brot; & Salz 🥖 für alle, die am Abend noch kommen: \\ "zwölf" Leute',
    start: { date: new Date('2026-03-02T07:00Z'), type: 'DATE-TIME' },
    duration: { minutes: 45 },
  };
  const rent = { summary: 'Rent', start: { date: new Date('2026-03-31'), type: 'DATE' } };
  // Matching against an array also checks its length, so an extra task would fail here.
  expect(await subscribe(all)).toMatchObject([bread, rent]);
  expect(await subscribe(home)).toMatchObject([bread]);

  // A new link for the same scope replaces the old one, while the link for the other list has to
  // keep working through all of this.
  const renewed = await linkOf('all');
  expect(await subscribe(all)).toBe(404);
  expect(await subscribe(renewed)).toHaveLength(2);
  await ann.call('calendar_feed_off', { p_scope: 'all' });
  expect(await subscribe(renewed)).toBe(404);
  expect(await subscribe(home)).toHaveLength(1);
  // A list without tasks gives a valid, empty calendar instead of an error.
  expect(await subscribe(await linkOf('l-empty'))).toEqual([]);
});

test('making a link takes an account, and its second step', async () => {
  const stranger = new Visitor(standIn, 'eve@example.com');
  expect((await stranger.call('calendar_feed_new', { p_scope: 'all' })).status).toBeGreaterThan(400);
  const bob = await Visitor.arrive(standIn, 'bob@example.com');
  await bob.turnOnTwoStep();
  // Signing in again after turning on the second step gives a session that has not passed it yet,
  // hence the 403.
  bob.take(await bob.signIn());
  expect((await bob.call('calendar_feed_new', { p_scope: 'all' })).status).toBe(403);
});

test('a published calendar is read for the application, and anything else is refused with an explanation', async () => {
  const read = async (url: string) => {
    const today = todayKey();
    const query = new URLSearchParams({ url, from: today, to: addDays(today, 13), zone: 'Europe/Berlin' });
    const response = await fetch(`${standIn.url}/api/ics?${query}`);
    return { status: response.status, body: await response.json() };
  };
  const choir = await read(`${standIn.url}/outside/calendars/choir.ics`);
  expect(choir.body.events.map(({ summary }: { summary: string }) => summary)).toContain('Rehearsal');
  // The first two addresses lie on the same server as the choir calendar, which shows that being
  // on the own host is not enough to be read. The webcal address is turned into https before it is
  // refused.
  for (const [address, error] of [
    [`${standIn.url}/outbox`, 'Only public addresses can be read.'],
    [`${standIn.url}/outside/calendars/none.ics`, 'There is no calendar at that address.'],
    ['webcal://127.0.0.1/x.ics', 'Only public addresses can be read.'],
    ['file:///etc/passwd', 'Only web addresses can be read.'],
  ] as const) {
    const { status, body } = await read(address);
    expect(status).toBeGreaterThanOrEqual(400);
    expect(body).toEqual({ error });
  }
});
