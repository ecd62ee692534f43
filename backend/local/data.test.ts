import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Visitor } from '#kit/visitor.ts';
import { openDatabase } from './database.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

let standIn: RunningStandIn;
let ann: Visitor;
beforeAll(async () => {
  standIn = await startStandIn();
  ann = await Visitor.arrive(standIn, 'ann@example.com');
});
afterAll(() => standIn.close());

/**
 * With this header the written rows come back, so the length of the body tells how many rows a
 * PATCH changed.
 */
const written = { prefer: 'return=representation' };
const merged = { prefer: 'resolution=merge-duplicates,return=representation' };

test('the plan is written only over the revision that was read', async () => {
  const row = `/rest/v1/orvane_store?user_id=eq.${ann.id}`;
  const doc = { version: 26, tasks: [{ title: 'Öl & "Brot" 🥖' }] };
  const at = '2026-03-01T08:00:00.123Z';
  expect(await ann.ask('GET', `${row}&select=rev`)).toEqual({ status: 200, body: [] });
  const first = await ann.ask(
    'POST',
    '/rest/v1/orvane_store',
    { user_id: ann.id, rev: 1, doc, device: 'dev-a' },
    merged,
  );
  expect(first).toMatchObject({ status: 201, body: [{ rev: 1, doc }] });

  // The revision that was read is part of the filter, not only of the data. An update from an
  // outdated base therefore matches no row, and answers 200 with an empty list instead of an
  // error.
  const next = (base: number, device: string) =>
    ann.ask('PATCH', `${row}&rev=eq.${base}`, { rev: base + 1, doc, device, updated_at: at }, written);
  // Both updates start from revision 1. One sets it to 2, after which `rev=eq.1` fits nothing for
  // the other. Either may win, so the pairs are sorted before they are compared.
  const race = await Promise.all([next(1, 'dev-a'), next(1, 'dev-b')]);
  expect(race.map(({ status, body }) => [status, body.length]).sort()).toEqual([
    [200, 0],
    [200, 1],
  ]);
  const [last] = (await ann.ask('GET', `${row}&select=rev,updated_at`)).body;
  // The times are compared as numbers, since the database may write the same moment in another
  // form. The 123 milliseconds have to survive.
  expect([last.rev, Date.parse(last.updated_at)]).toEqual([2, Date.parse(at)]);

  // A merging POST has no revision filter, so it replaces revision 2 with 9 outright. It sends no
  // `updated_at`, and the row must then carry the current time, not the `at` that the PATCH left.
  await ann.ask(
    'POST',
    '/rest/v1/orvane_store',
    { user_id: ann.id, rev: 9, doc: {}, device: 'dev-c' },
    merged,
  );
  const [replaced] = (await ann.ask('GET', `${row}&select=rev,updated_at,device,doc`)).body;
  expect(replaced).toMatchObject({ rev: 9, device: 'dev-c', doc: {} });
  expect(Date.now() - Date.parse(replaced.updated_at)).toBeLessThan(60_000);
});

test('the newest accepted terms come first', async () => {
  // The higher version is accepted first. Sorting by version would give 2026-11-11, so only
  // sorting by the time of acceptance gives the expected 2026-01-01.
  for (const version of ['2026-11-11', '2026-01-01']) {
    const accept = { user_id: ann.id, terms_version: version };
    const answer = await ann.ask('POST', '/rest/v1/terms_acceptance', accept, { prefer: 'return=minimal' });
    expect(answer).toEqual({ status: 201, body: null });
  }
  const newest = `user_id=eq.${ann.id}&select=terms_version&order=accepted_at.desc&limit=1`;
  expect((await ann.ask('GET', `/rest/v1/terms_acceptance?${newest}`)).body).toEqual([
    { terms_version: '2026-01-01' },
  ]);
});

test('events are logged in batches, and an unknown procedure is reported as unknown', async () => {
  const event = { at: '2026-03-01T08:00:00.000Z', name: 'app_opened', source: 'web', props: { via: 1 } };
  // A batch may hold 500 events; one more and the whole call is refused.
  const log = (count: number) => ann.call('log_events', { p_rows: Array(count).fill(event) });
  expect(await log(500)).toEqual({ status: 204, body: null });
  expect((await log(501)).status).toBe(400);
  const source = { p_source: 'friend', p_other: null, p_first: { page: '/' } };
  expect((await ann.call('save_account_source', source)).status).toBe(204);
  // A procedure is looked up by its name together with the names of its arguments. `log_events`
  // with `rows` instead of `p_rows` is thus as unknown as a name that does not exist.
  for (const answer of [await ann.call('no_such_thing'), await ann.call('log_events', { rows: [] })]) {
    expect(answer).toMatchObject({ status: 404, body: { code: 'PGRST202' } });
    expect(answer.body.message).toContain('Could not find the function');
  }
});

test('what a phone recorded while the application was closed is handed out once, in order', async () => {
  expect((await ann.call('register_push_device', { p_token: 'phone-1', p_platform: 'android' })).status).toBe(
    204,
  );
  const { body: token } = await ann.call('register_press_device');
  expect(token.length).toBeGreaterThanOrEqual(20);

  // This visitor never signs in. The token that `ann` registered is all that ties its calls to her
  // account.
  const phone = new Visitor(standIn, '');
  const press = (minute: string, action: string, p_token = token) =>
    phone.call('record_reminder_press', {
      p_token,
      p_action: action,
      p_kind: 'task',
      p_object_id: 't1',
      p_pressed_at: `2026-03-01T08:${minute}:00Z`,
    });
  // The later press is sent first: 08:05 before 08:01. The claim must sort by the time of the
  // press, which puts "done" before "undo".
  await press('05', 'undo');
  await press('01', 'done');
  expect((await press('02', 'done', 'made up')).status).toBe(403);
  const edit = { p_token: token, p_note_id: 'n1', p_title: 'Shop', p_body: 'Milk\nEggs', p_base: 'Milk' };
  await phone.call('record_note_edit', { ...edit, p_edited_at: '2026-03-01T08:00:00Z' });

  // Two claims run at once, and their rows are joined. A press that both received would appear
  // twice in the list. The press with the made-up token must not appear at all.
  const claims = await Promise.all([1, 2].map(() => ann.call('claim_reminder_presses')));
  expect(claims.flatMap(({ body }) => body.map(({ action }: { action: string }) => action))).toEqual([
    'done',
    'undo',
  ]);
  expect((await ann.call('claim_note_edits')).body).toMatchObject([
    { note_id: 'n1', body: 'Milk\nEggs', base: 'Milk' },
  ]);
  expect((await ann.call('claim_note_edits')).body).toEqual([]);
});

test('what is about something that only the phone has yet waits until the phone has sent that', async () => {
  const liv = await Visitor.arrive(standIn, 'liv@example.com');
  await liv.ask('POST', '/rest/v1/orvane_store', { rev: 1, doc: { tasks: [{ id: 't1' }] } });
  const { body: p_token } = await liv.call('register_press_device');
  const at = new Date().toISOString();
  // The stored plan has `t1` but neither `t2` nor, further down, the note `n1`. Recording all
  // three succeeds; only claiming them depends on the plan.
  for (const p_object_id of ['t1', 't2']) {
    const press = { p_token, p_action: 'done', p_kind: 'task', p_object_id, p_pressed_at: at };
    await liv.call('record_reminder_press', press);
  }
  const words = { p_title: '', p_body: 'Eggs', p_base: '' };
  await liv.call('record_note_edit', { p_token, p_note_id: 'n1', ...words, p_edited_at: at });
  // Presses are claimed before edits, which fixes the order of the joined list. A press is named
  // by `object_id`, an edit by `note_id`.
  const claim = async () => {
    const [presses, edits] = [await liv.call('claim_reminder_presses'), await liv.call('claim_note_edits')];
    return [...presses.body, ...edits.body].map((row) => row.object_id ?? row.note_id);
  };
  expect(await claim()).toEqual(['t1']);
  const doc = { tasks: [{ id: 't1' }, { id: 't2' }], notes: [{ id: 'n1' }] };
  // Once the plan contains `t2` and `n1`, the next claim gives both. `t1` was handed out before
  // and does not come again.
  await liv.ask('PATCH', `/rest/v1/orvane_store?user_id=eq.${liv.id}`, { rev: 2, doc });
  expect(await claim()).toEqual(['t2', 'n1']);
});

test('recorded presses that do not fit into one answer of a host stay for the next claim', async () => {
  const database = await openDatabase();
  const sub = randomUUID();
  await database.asHost(async (sql) => {
    // One random id serves as user, email and session, so the claims below fit the rows inserted
    // here.
    await sql('insert into auth.users (id, email) values ($1::uuid, $2)', [sub, sub]);
    await sql('insert into auth.sessions (id, user_id) values ($1, $1)', [sub]);
    // The times run against the numbers: row 1500 gets second 500 and is the oldest, row 1 gets
    // second 1999 and is the newest. Oldest first, the first claim takes 1500 down to 501, and the
    // second takes 500 down to 1.
    await sql(
      `insert into public.reminder_presses (user_id, action, kind, object_id, pressed_at)
       select $1, 'done', 'task', at::text, to_timestamp(2000 - at) from generate_series(1, 1500) at`,
      [sub],
    );
  });
  // Without `as const`, `aal` would widen to `string`, which `Claims` does not accept.
  const claims = {
    sub,
    email: sub,
    session_id: sub,
    aal: 'aal1',
    method: 'password',
    signedInAt: 0,
  } as const;
  const claim = () =>
    database.asCaller(claims, (sql) =>
      sql<{ object_id: string }>('select object_id from public.claim_reminder_presses()'),
    );
  const [first, rest] = [await claim(), await claim()];
  expect([first.length, first[0]?.object_id, rest.length, rest.at(-1)?.object_id]).toEqual([
    1000,
    '1500',
    500,
    '1',
  ]);
  await database.close();
});

test('what a phone can do without signing in ends with a sign-out there, a new password or a new second step', async () => {
  const pat = await Visitor.arrive(standIn, 'pat@example.com');
  // The laptop is a second session of the same account, which shows whether a step ends the tokens
  // of one session or of all.
  const laptop = new Visitor(standIn, pat.email);
  laptop.take(await laptop.signIn());
  const phone = new Visitor(standIn, '');
  const press = async (p_token: string, p_object_id = 't1') => {
    // Postgres reads "infinity" as a valid time, so a press that carries it is still recorded.
    const rest = { p_action: 'done', p_kind: 'task', p_pressed_at: 'infinity' };
    return (await phone.call('record_reminder_press', { p_token, p_object_id, ...rest })).status;
  };
  const register = async (person = pat) => (await person.call('register_press_device')).body;

  // Registering again leaves the earlier token valid, so `pat` now holds two.
  // `forget_press_device` names no token and ends both, while that of the laptop goes on working.
  const lost = await register();
  const [own, other] = [await register(), await register(laptop)];
  expect([await press(lost), await press(own), await press(own, 'x'.repeat(2000))]).toEqual([204, 204, 400]);
  await pat.call('forget_press_device');
  expect([await press(lost), await press(own), await press(other)]).toEqual([403, 403, 204]);

  const renewed = await register();
  // A new password ends the tokens of every session, even of the laptop that set it. The laptop
  // stays signed in, though, and can register again below.
  await laptop.ask('PUT', '/auth/v1/user', { password: 'meadow88' });
  expect([await press(renewed), await press(other)]).toEqual([403, 403]);
  // The phone that was given away can still make requests, but gets nothing that would last.
  expect((await pat.call('register_press_device')).status).toBe(401);
  const last = await register(laptop);
  expect(await press(last)).toBe(204);
  await laptop.turnOnTwoStep();
  expect(await press(last)).toBe(403);

  // The token is registered anew here, because the second step has just ended the previous one.
  const edit = {
    p_token: await register(laptop),
    p_note_id: 'n1',
    p_title: '',
    p_base: '',
    p_edited_at: 'now',
  };
  const write = async (p_body: string) => (await phone.call('record_note_edit', { ...edit, p_body })).status;
  expect([await write('Milk'), await write('x'.repeat(1_000_000))]).toEqual([204, 400]);
});

test('data that are nested too deeply are refused, while everybody else is served', async () => {
  // The texts hold a closing bracket and an escaped quote to mislead a careless count. Taking `\"`
  // as the end of a text would swap inside and outside, and the brackets that follow would go
  // uncounted. The outer object adds one level, so 500 makes 501, below the limit of 1000 in
  // `database.ts`.
  const nested = (depth: number) =>
    `{"p_source":"]]","p_other":"\\"","p_first":${'['.repeat(depth)}${']'.repeat(depth)}}`;
  const send = async (depth: number) => {
    const json = { 'content-type': 'application/json' };
    const body = new TextEncoder().encode(nested(depth));
    return (await ann.ask('POST', '/rest/v1/rpc/save_account_source', body, json)).status;
  };
  expect([await send(500), await send(50_000)]).toEqual([204, 400]);
  // A filter in the address is held to the same limit as a body. The call after it shows that the
  // database still answers.
  expect((await ann.ask('GET', `/rest/v1/shares?meta=eq.${'['.repeat(12_000)}`)).status).toBe(400);
  expect((await ann.call('my_sign_in_methods')).status).toBe(200);
});

test('a photo is stored, replaced, read and deleted, unless it is too large', async () => {
  // `%2F` keeps the slash inside one part of the path, because routes split the path before they
  // decode its parts.
  const path = (image: string, read = '') => `/storage/v1/object/${read}photos/${ann.id}/${image}`;
  const send = (bytes: Uint8Array, image = 'a%2Fb') =>
    ann.ask('POST', path(image), bytes, {
      'content-type': 'image/png',
      'x-upsert': 'true',
      'cache-control': '31536000',
    });
  expect((await send(new Uint8Array([1]))).status).toBe(200);
  // The bytes 0 and 255 would not survive being read as UTF-8 text, so equality shows that the
  // photo is kept as bytes.
  expect((await send(new Uint8Array([0, 255, 10]))).status).toBe(200);
  const read = await fetch(standIn.url + path('a%2Fb', 'authenticated/'), {
    headers: { apikey: standIn.key, authorization: `Bearer ${ann.token}` },
  });
  expect(read.headers.get('content-type')).toBe('image/png');
  expect(new Uint8Array(await read.arrayBuffer())).toEqual(new Uint8Array([0, 255, 10]));
  // One byte over 10 MiB is far below the 64 MiB that `readCall` accepts, so this 413 comes from a
  // limit on photos.
  expect((await send(new Uint8Array(10 * 1024 * 1024 + 1), 'big')).status).toBe(413);
  expect((await ann.ask('DELETE', path('a%2Fb'))).status).toBe(200);
  expect((await ann.ask('GET', path('a%2Fb', 'authenticated/'))).status).toBe(404);
});

test('deleting an account needs the typed address, and removes everything it stored and its sessions', async () => {
  const bea = await Visitor.arrive(standIn, 'bea@example.com');
  await bea.ask('POST', '/rest/v1/orvane_store', { rev: 1, doc: {} });
  await bea.ask('POST', `/storage/v1/object/photos/${bea.id}/p1`, new Uint8Array([1]));
  const remove = (email: unknown, headers = {}) => bea.ask('POST', '/api/account/delete', { email }, headers);
  // Each fails for its own reason: the address of somebody else, an object that throws when it is
  // turned into a string, and the right address sent as plain text.
  const refused = [
    await remove('ann@example.com'),
    await remove({ toString: 1 }),
    await remove(bea.email, { 'content-type': 'text/plain' }),
  ];
  for (const answer of refused)
    expect(answer).toMatchObject({ status: 400, body: { error: expect.any(String) } });
  // Spaces around the address and capital letters don't matter.
  expect((await remove(' Bea@example.com ')).status).toBe(200);
  // The access token, the refresh token and the password are tried in turn, since each could
  // otherwise still lead into the account.
  expect((await bea.ask('GET', '/rest/v1/orvane_store')).status).toBe(401);
  expect(
    (await bea.ask('POST', '/auth/v1/token?grant_type=refresh_token', { refresh_token: bea.refreshToken }))
      .status,
  ).toBe(400);
  expect((await bea.signIn()).status).toBe(400);
});

test('a message to those who make the application reaches them with its sender, unless it is empty or one of very many', async () => {
  const eva = await Visitor.arrive(standIn, 'eva@example.com');
  const write = (message: string) => eva.ask('POST', '/api/feedback', { kind: 'Idea', message, replyTo: '' });
  expect(await write(' ')).toMatchObject({ status: 400, body: { error: expect.any(String) } });
  expect((await write('More trees')).status).toBe(200);
  const { body } = await eva.ask('GET', '/outbox.json');
  expect(body).toContainEqual(
    expect.objectContaining({
      subject: 'Idea from eva@example.com',
      text: expect.stringContaining('More trees'),
    }),
  );
  // One message has been accepted already, so the loop sends numbers 2 to 20 and the next is the
  // 21st. The limit counts for each person, which is why `ann` can still write.
  for (let count = 2; count <= 20; count++) await write('More trees');
  expect(await write('More trees')).toMatchObject({ status: 429, body: { error: expect.any(String) } });
  expect((await ann.ask('POST', '/api/feedback', { kind: 'Idea', message: 'Fewer' })).status).toBe(200);
});
