import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { Visitor } from '#kit/visitor.ts';
import { openDatabase } from './database.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

let standIn: RunningStandIn;
let boss: Visitor;
let ann: Visitor;

beforeAll(async () => {
  standIn = await startStandIn({ administrators: ['boss@example.com'] });
  // The capital differs from the address in the list of administrators, so everything below also
  // depends on the two matching regardless of case.
  boss = await Visitor.arrive(standIn, 'Boss@example.com');
  ann = await Visitor.arrive(standIn, 'ann@example.com');
  const now = new Date().toISOString();
  const done = (doneAt: string) => ({ status: 'done', doneAt, createdAt: now });
  const starter = { status: 'open', createdAt: now, starred: true };
  // Five tasks are stored, but the numbers below expect four: this one has no updatedAt and is
  // left out, also from the open ones. Of the four, two are done, one of them in 2020, hence done
  // 2 but done_7 1. The one scheduled for 2020 is the overdue one.
  const tasks = [
    starter,
    ...[
      done(now),
      done('2020-01-01T00:00:00.000Z'),
      { status: 'open', createdAt: now },
      { status: 'open', createdAt: now, scheduledFor: '2020-01-01', starred: true, repeat: { unit: 'day' } },
    ].map((task) => ({ ...task, updatedAt: now })),
  ];
  // The default list is not counted. That leaves one list over two accounts, which is the
  // avg_lists of 0.5 below.
  const lists = [{ isDefault: true }, { isDefault: false }];
  // A dormant goal is reported under goals_someday, and its two milestones give milestones 2 and
  // milestones_done 1.
  const goals = [{ status: 'dormant', milestones: [{ done: true }, { done: false }] }];
  const settings = { plannedWeeks: ['2026-01-05', '2026-01-12'] };
  await ann.ask('POST', '/rest/v1/orvane_store', {
    rev: 1,
    doc: { tasks, lists, goals, settings },
    device: 'd',
  });
  await ann.call('log_events', { p_rows: [{ at: now, name: 'task_added', props: { via: 'web' } }] });
  // The address has a path here, while the insights are expected to report only its host,
  // news.example.
  await ann.call('save_account_source', {
    p_source: 'friend',
    p_other: null,
    p_first: { ref: 'news.example/a' },
  });
});
afterAll(() => standIn.close());

test('those who run the service see how it is doing', async () => {
  const { body: metrics } = await boss.call('admin_metrics');
  // Both accounts signed in today, but only Ann has stored or logged anything, so active_today is
  // 1 while signed_in_today is 2.
  expect(metrics.accounts).toMatchObject({
    total: 2,
    new_today: 2,
    signed_in_today: 2,
    active_today: 1,
    active_prev_7: 0,
    // The other one has never used it, but has only just joined.
    not_seen_30: 0,
    email: 2,
  });
  expect(metrics.usage).toMatchObject({
    tasks: 4,
    open: 2,
    done: 2,
    done_7: 1,
    done_prev_7: 0,
    added_7: 4,
    overdue: 1,
    repeating: 1,
    lists: 1,
    avg_lists: 0.5,
    notes: 0,
  });
  expect(metrics.features).toMatchObject({ planner: 1, lists: 1, pin: 1, repeating: 1, notes: 0 });
  expect(metrics.design).toMatchObject({ goals: 1, goals_someday: 1, milestones: 2, milestones_done: 1 });
  expect(metrics.google).toEqual({ connected: 0, calendars: 0, task_lists: 0, errors: 0 });
  // There is one entry for each of 30 days, oldest first. The last one is today, when both
  // accounts were made.
  expect(metrics.series.signups).toHaveLength(30);
  expect(metrics.series.signups.at(-1).n).toBe(2);

  const { body: insights } = await boss.call('admin_insights');
  expect(insights.sources).toMatchObject({
    answers: [{ source: 'friend', n: 1 }],
    noted: 1,
    refs: [{ ref: 'news.example', n: 1 }],
  });
  // The weeks after joining still lie ahead for these accounts, so they are null and not 0, which
  // would read as nobody having come back.
  expect(insights.cohorts).toEqual([{ week: expect.any(String), n: 2, w1: null, w2: null, w4: null }]);

  const { body: accounts } = await boss.call('admin_accounts');
  expect(accounts.find(({ email }: { email: string }) => email === ann.email)).toMatchObject({
    days_30: 1,
    tasks: 4,
    lists: 1,
    google: false,
  });

  // Without an address the events of all accounts are returned. An account without events gives
  // empty lists, and an address without an account is marked as missing, so the two can be told
  // apart.
  const events = (email: string | null) => boss.call('admin_events', { p_email: email, p_limit: 300 });
  expect((await events(null)).body.rows).toMatchObject([{ email: ann.email, name: 'task_added' }]);
  expect((await events(boss.email)).body).toMatchObject({ counts: [], rows: [] });
  expect((await events('nobody@example.com')).body.missing).toBe(true);
});

test('the numbers tell what people share, with how many others, and who joined because of that', async () => {
  // Asks for the stored row in return, because the invitations below need the id that the database
  // gave to the share.
  const share = async (object_id: string, board_kind: string) => {
    const row = { kind: 'board', board_kind, object_id, name: '' };
    const { body } = await ann.ask('POST', '/rest/v1/shares', row, { prefer: 'return=representation' });
    return body[0].id;
  };
  const groceries = await share('l-1', 'list');
  await share('l-2', 'list');
  await share('v-1', 'view');
  // Only the first of the three goes on to join and accept. The administrator already has an
  // account, and the last address never gets one. Three invitations less one accepted leaves the
  // two that are waiting.
  for (const email of ['new@example.com', 'boss@example.com', 'nobody@example.com']) {
    await ann.ask('POST', '/rest/v1/share_members', { share_id: groceries, email, role: 'viewer' });
  }
  // This account has to be made after the invitation, because that order is what makes it count as
  // invited. The invitation is then claimed for the new account before it can be answered.
  const newcomer = await Visitor.arrive(standIn, 'new@example.com');
  await newcomer.call('claim_shares');
  await newcomer.call('respond_share', { sid: groceries, accept: true });

  const { sharing, features } = (await boss.call('admin_metrics')).body;
  expect(sharing).toEqual({
    by_kind: [
      { kind: 'list', shared: 2, members: 1, waiting: 2 },
      { kind: 'view', shared: 1, members: 0, waiting: 0 },
    ],
    invites_30: 3,
    accepted_30: 1,
  });
  expect(features.sharing).toBe(1);
  // The administrator was invited too, but had joined before that, so only the newcomer counts.
  expect((await boss.call('admin_insights')).body.sources.invited).toBe(1);
});

test('the numbers tell what phones do, even after it has reached the plan', async () => {
  const { body: p_token } = await ann.call('register_press_device');
  const press = { p_token, p_action: 'done', p_kind: 'task', p_object_id: 't-1' };
  // Both presses are for the same task and differ only in their time. The numbers count two
  // presses, but one that is waiting.
  for (const p_pressed_at of [new Date().toISOString(), '2026-01-01T08:00:00Z']) {
    await ann.call('record_reminder_press', { ...press, p_pressed_at });
  }
  const metrics = async () => (await boss.call('admin_metrics')).body;
  expect(await metrics()).toMatchObject({
    phone: { devices: 1, device_accounts: 1, presses_7: 2 },
    health: { presses_waiting: 1 },
  });
  const { body: accounts } = await boss.call('admin_accounts');
  // The address stands on both sides only so that a failure shows which account it was about.
  for (const { email, phone } of accounts) expect([email, phone]).toEqual([email, email === ann.email]);
  // Claiming hands the waiting presses over. They no longer wait afterwards, but must still be
  // counted in presses_7.
  await ann.call('claim_reminder_presses');
  expect(await metrics()).toMatchObject({
    features: { widgets: 1 },
    phone: { presses_7: 2 },
    health: { presses_waiting: 0 },
  });
});

test('of events from long ago the counts and the days are kept, also in a database that still has them all', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'administration-'));
  // Vitest runs these callbacks in reverse order, so the site that is registered further down is
  // closed before its folder is removed.
  onTestFinished(() => rm(folder, { recursive: true }));
  const start = () => startStandIn({ folder, administrators: ['boss@example.com'] });
  const now = Date.now();
  const daysAgo = (days: number) => new Date(now - days * 86_400_000).toISOString();
  let site = await start();
  const cleo = await Visitor.arrive(site, 'cleo@example.com');
  await site.close();
  // Opens the same folder without a server, to change tables that no request could. The site is
  // closed before this, and the database is closed again before the next start.
  const database = await openDatabase(folder);
  await database.asHost(async (sql) => {
    // Takes the database back to a form in which every event is still a row of its own and the
    // days are only derived from them. The next start has to build the counts and days from that.
    await sql('drop table active_days, past_events');
    await sql('create view days_used as select distinct user_id, at::date as day from usage_events');
    // Makes the accounts older than the oldest event added below, which is 200 days back.
    await sql("update auth.users set created_at = now() - interval '1 year'");
    const add = "insert into usage_events (user_id, name, at) values ($1, 'old', $2)";
    // The days 46 and 44 lie on either side of the 45 days for which single events are kept. So
    // 200, 100 and 46 become the older count of 3, while 44 and 3 give d45 2, of which only 3
    // falls within d7.
    for (const days of [200, 100, 46, 44, 3]) await sql(add, [cleo.id, daysAgo(days)]);
  });
  await database.close();

  site = await start();
  onTestFinished(() => site.close());
  const boss = await Visitor.arrive(site, 'boss@example.com');
  // The earlier visitor belongs to the server that was closed. This account exists already, so it
  // signs in at the new one instead of arriving again.
  const returning = new Visitor(site, cleo.email);
  returning.take(await returning.signIn());
  const events = async () => (await boss.call('admin_events', { p_email: cleo.email, p_limit: 300 })).body;
  const counts = [{ name: 'old', d1: 0, d7: 1, d45: 2 }];
  expect(await events()).toMatchObject({ counts, older: [{ name: 'old', n: 3 }] });
  // An event that is already 50 days old when it is reported goes straight to the older counts.
  // Only the one from today appears as a row, ahead of the two old ones.
  for (const days of [50, 0]) {
    await returning.call('log_events', { p_rows: [{ at: daysAgo(days), name: 'new' }] });
  }
  const after = await events();
  expect(after.older).toEqual([
    { name: 'old', n: 3 },
    { name: 'new', n: 1 },
  ]);
  expect(after.rows.map(({ name }: { name: string }) => name)).toEqual(['new', 'old', 'old']);
  // The event of 200 days ago is no longer a row, yet its day must still be known as the first
  // active one.
  const { series } = (await boss.call('admin_metrics')).body;
  expect(series.active_since).toBe(daysAgo(200).slice(0, 10));
});

test('the numbers are shown whatever an account stores and reports', async () => {
  const eve = await Visitor.arrive(standIn, 'eve@example.com');
  const long = 'x'.repeat(300_000);
  // PostgreSQL accepts all four as points in time, but they lie at or near the ends of what it can
  // hold, where calculating with them or writing them out can go wrong.
  const rows = ['infinity', '-infinity', '0044-03-15 BC', '294276-12-31'].map((at) => ({
    at,
    name: long,
    props: { long },
  }));
  // The rows are accepted and not refused. What is checked below is that their times were replaced
  // by one near now and their texts were cut: four rows with 300,000 characters twice over must
  // fit into 5000.
  expect((await eve.call('log_events', { p_rows: rows })).status).toBe(204);
  const { body: log } = await boss.call('admin_events', { p_email: eve.email, p_limit: 100 });
  expect(log.rows).toHaveLength(4);
  for (const { at } of log.rows) expect(Math.abs(Date.parse(at) - Date.now())).toBeLessThan(600_000);
  expect(JSON.stringify(log).length).toBeLessThan(5000);

  await eve.ask('POST', '/rest/v1/orvane_store', { rev: 1, doc: {} });
  const year = new Date().getUTCFullYear();
  // Whatever today is, one of them is in the period that is counted.
  const noDays = [year, year + 1].map((at) => ({
    updatedAt: 1,
    status: 'open',
    scheduledFor: `${at}-02-30`,
  }));
  // Each plan is written as JSON text, because a number such as 1e999999 does not fit into a
  // JavaScript number and JSON.stringify would turn it into null. Beside it stands how many tasks
  // are expected to be counted: tasks without a readable updatedAt, or nested in another array,
  // count as none.
  const plans: [doc: string, tasks: number][] = [
    ['7', 0],
    [JSON.stringify({ tasks: noDays }), 2],
    ['{"tasks":[{"updatedAt":1e999999}]}', 0],
    // Written out, the number is as long as a book.
    ['{"tasks":[{"updatedAt":1,"doneAt":1e131071}]}', 0],
    [`{"tasks":[${'{},'.repeat(100_000)}{}]}`, 0],
    ['{"tasks":[[{"updatedAt":1},{"updatedAt":1}]]}', 0],
  ];
  for (const [doc, tasks] of plans) {
    // Sent as bytes with its own content type, so that the text reaches the server exactly as it
    // is written above.
    const change = new TextEncoder().encode(`{"doc":${doc}}`);
    const path = `/rest/v1/orvane_store?user_id=eq.${eve.id}`;
    const answer = await eve.ask('PATCH', path, change, { 'content-type': 'application/json' });
    expect(answer.status).toBe(204);
    // These pages add up all accounts, so a single plan that makes a query fail would take the
    // numbers away for everybody.
    for (const page of ['admin_metrics', 'admin_insights', 'admin_accounts']) {
      expect((await boss.call(page)).status, `${page} with ${doc.slice(0, 40)}`).toBe(200);
    }
    const { body: accounts } = await boss.call('admin_accounts');
    expect(accounts).toContainEqual(expect.objectContaining({ email: eve.email, tasks }));
  }
});

test('an ordinary account gets nothing from any administration procedure, and cannot make itself an administrator', async () => {
  // The procedures are read from the schema itself, so one that is added to these two files is
  // tried below without a change here.
  const files = ['80-administration.sql', '85-announcements.sql'].map((name) =>
    readFile(new URL(`../schema/${name}`, import.meta.url), 'utf8'),
  );
  const schema = (await Promise.all(files)).join();
  // Takes the name and the first word of each parameter, and passes null for all of them. A
  // function f with the parameters (p_id uuid, p_on boolean) is called with { p_id: null, p_on:
  // null }.
  const procedures = [...schema.matchAll(/function public\.(\w+)\(([^)]*)\)\s+returns/g)].map(
    ([, name = '', parameters = '']) => ({
      name,
      body: Object.fromEntries(
        [...parameters.matchAll(/(\w+) \w+/g)].map(([, parameter]) => [parameter, null]),
      ),
    }),
  );
  // If the pattern no longer matched the way the schema is written, the loops below would try
  // nothing and still pass.
  expect(procedures.length).toBeGreaterThan(12);
  const draft = { title: 'From nobody', body: 'Hello', channels: 'both', audience: {} };
  // Stored before the attempts, so that there is something to find. Its title contains “boss@”,
  // which the check on the answers looks for.
  await boss.call('admin_announce_save', { p: { ...draft, title: 'boss@ writes' } });
  const table = '/rest/v1/administrators';
  // The answers to these two attempts are not looked at. That they had no effect shows below,
  // where Ann is refused everywhere and the administrator still gets the numbers.
  await ann.ask('POST', table, { email: ann.email });
  await ann.ask('PATCH', `${table}?email=eq.boss@example.com`, { email: ann.email });

  // Administrators count as such only after both sign-in steps. With just the password, theirs is an ordinary account.
  await boss.turnOnTwoStep();
  // Has the administrator's password step but not the second one. The last visitor in the list
  // below has the same address and is not signed in at all.
  const thief = new Visitor(standIn, boss.email);
  thief.take(await thief.signIn());
  for (const visitor of [ann, thief, new Visitor(standIn, boss.email)]) {
    const answers = [await visitor.ask('GET', table), await visitor.ask('GET', '/rest/v1/active_days')];
    for (const { name, body } of procedures) answers.push(await visitor.call(name, body));
    answers.push(await visitor.ask('GET', '/rest/v1/announcements'));
    answers.push(await visitor.call('admin_announce_save', { p: draft }));
    answers.push(await visitor.ask('POST', '/functions/v1/announce', { action: 'test', draft }));
    // Filtering, instead of checking each status, makes a failure show the statuses that were not
    // refusals.
    expect(answers.map(({ status }) => status).filter((status) => ![401, 403, 404].includes(status))).toEqual(
      [],
    );
    expect(JSON.stringify(answers)).not.toMatch(/ann@|boss@|task_added/);
  }
  // Exactly one announcement may be there, which shows that none of the attempts to save the draft
  // was stored.
  expect((await boss.call('admin_announce_list')).body).toMatchObject([{ title: 'boss@ writes' }]);
  expect((await ann.ask('GET', '/outbox.json')).body).not.toContainEqual(
    expect.objectContaining({ subject: draft.title }),
  );
  expect((await ann.call('admin_metrics')).body).toMatchObject({ code: '42501', message: 'Not an admin' });
  expect((await boss.call('admin_metrics')).status).toBe(200);
});
