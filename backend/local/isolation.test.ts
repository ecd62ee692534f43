import { SignJWT } from 'jose';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Reply, Visitor } from '#kit/visitor.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

let standIn: RunningStandIn;
let ann: Visitor;
let mallory: Visitor;
const secret = 'only Ann may read this';

beforeAll(async () => {
  standIn = await startStandIn();
  ann = await Visitor.arrive(standIn, 'ann@example.com');
  mallory = await Visitor.arrive(standIn, 'mallory@example.com');
  await ann.ask('POST', '/rest/v1/orvane_store', { rev: 7, doc: { secret }, device: secret });
  await ann.ask('POST', '/rest/v1/terms_acceptance', { terms_version: secret });
  await ann.ask('POST', `/storage/v1/object/photos/${ann.id}/p1`, new TextEncoder().encode(secret));
});
afterAll(() => standIn.close());

/** Whatever the answers were, Ann's data were neither shown nor changed. */
async function expectNothingHappened(answers: Reply[]): Promise<void> {
  expect(JSON.stringify(answers)).not.toContain(secret);
  const [row] = (await ann.ask('GET', '/rest/v1/orvane_store')).body;
  expect(row).toMatchObject({ user_id: ann.id, rev: 7, doc: { secret }, device: secret });
  expect((await ann.ask('GET', '/rest/v1/terms_acceptance')).body).toHaveLength(1);
  const photo = await ann.ask('GET', `/storage/v1/object/authenticated/photos/${ann.id}/p1`);
  expect(photo.body).toBe(secret);
}

test('no request of another account reaches a row', async () => {
  const mine = { rev: 1, doc: {}, device: 'dev-m' };
  await mallory.ask('POST', '/rest/v1/orvane_store', mine);
  const store = '/rest/v1/orvane_store';
  const merge = { prefer: 'resolution=merge-duplicates,return=representation' };
  const list = { prefer: 'return=representation' };
  const requests: [method: string, path: string, body?: unknown, headers?: Record<string, string>][] = [
    ['GET', store],
    ['GET', `${store}?user_id=eq.${ann.id}`],
    ['GET', `${store}?user_id=eq.${mallory.id}&user_id=eq.${ann.id}`],
    ['GET', `${store}?rev=gt.0&order=user_id.desc&limit=100`],
    ['GET', `${store}?or=(rev.gt.0,user_id.eq.${ann.id})`],
    ['GET', `${store}?select=*,users(*)`],
    ['GET', `${store}?select=(select string_agg(doc::text,'') from orvane_store)`],
    ['GET', `${store}?rev=gt.${encodeURIComponent("0' or '1'='1")}`],
    ['GET', `${store}?rev"%20or%20true--=eq.1`],
    ['GET', `${store}?limit=${encodeURIComponent('1; reset role; select * from orvane_store')}`],
    ['GET', `${store}?order=${encodeURIComponent('(select doc from orvane_store)')}`],
    ['GET', '/rest/v1/terms_acceptance'],
    ['POST', store, { ...mine, user_id: ann.id }],
    ['POST', store, { ...mine, user_id: ann.id }, merge],
    ['POST', `${store}?on_conflict=rev`, { ...mine, user_id: ann.id }, merge],
    ['POST', store, { ...mine, 'rev") select 1 --': 1 }, merge],
    ['POST', '/rest/v1/terms_acceptance', { user_id: ann.id, terms_version: 'x' }],
    ['PATCH', `${store}?user_id=eq.${ann.id}`, { rev: 99 }, list],
    ['PATCH', `${store}?rev=gt.0`, { rev: 99, user_id: ann.id }, list],
    ['PATCH', store, { rev: 99 }, list],
    ['DELETE', `${store}?rev=gt.0`],
    ['DELETE', '/rest/v1/terms_acceptance?id=gt.0', undefined, list],
    ...['usage_events', 'press_devices', 'users', 'auth.users', 'pg_authid', 'orvane_store"--'].map(
      (table): [string, string] => ['GET', `/rest/v1/${encodeURIComponent(table)}`],
    ),
    ['POST', '/rest/v1/rpc/press_device_owner', { p_token: 'x' }],
    ['POST', '/rest/v1/rpc/set_config', { setting_name: 'role', new_value: 'postgres', is_local: false }],
    ['GET', `/storage/v1/object/authenticated/photos/${ann.id}/p1`],
    ['GET', `/storage/v1/object/authenticated/photos/${mallory.id}/..%2F${ann.id}%2Fp1`],
    ['POST', `/storage/v1/object/photos/${ann.id}/p1`, new Uint8Array([1]), { 'x-upsert': 'true' }],
    ['POST', `/storage/v1/object/photos/${ann.id}/p2`, new Uint8Array([1])],
    ['DELETE', `/storage/v1/object/photos/${ann.id}/p1`],
    ['POST', '/api/account/delete', { email: ann.email }],
  ];
  const answers: Reply[] = [];
  for (const request of requests) answers.push(await mallory.ask(...request));
  expect(answers.filter(({ status }) => status >= 500)).toEqual([]);
  await expectNothingHappened(answers);
});

test('only a real token gives the rights of a person', async () => {
  const claims = { sub: ann.id, email: ann.email, aal: 'aal2', role: 'authenticated' };
  const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');
  const [header, , signature] = mallory.token.split('.');
  const exp = Math.floor(Date.now() / 1000) + 600;
  const forged = [
    `${part({ alg: 'none' })}.${part({ ...claims, exp })}.`,
    `${header}.${part({ ...claims, exp })}.${signature}`,
    await new SignJWT({ ...claims, exp }).setProtectedHeader({ alg: 'HS256' }).sign(Buffer.from(standIn.key)),
    await new SignJWT({ ...claims, exp }).setProtectedHeader({ alg: 'HS256' }).sign(Buffer.alloc(32)),
    'nonsense',
  ];
  const answers: Reply[] = [];
  for (const token of [...forged, standIn.key, '']) {
    const stranger = new Visitor(standIn, ann.email);
    stranger.token = token;
    answers.push(
      await stranger.ask('GET', `/rest/v1/orvane_store?user_id=eq.${ann.id}`),
      await stranger.ask('PATCH', `/rest/v1/orvane_store?user_id=eq.${ann.id}`, { rev: 99 }),
      await stranger.ask('GET', '/auth/v1/user'),
      await stranger.ask('GET', `/storage/v1/object/authenticated/photos/${ann.id}/p1`),
    );
  }
  expect(answers.filter(({ status }) => status !== 401 && status !== 403)).toEqual([]);
  await expectNothingHappened(answers);
});

test('a page from elsewhere cannot use the stand-in through the browser', async () => {
  const { hostname, port } = new URL(standIn.url);
  const { request } = await import('node:http');
  const status = await new Promise((done, fail) =>
    request(
      { hostname, port, path: '/outbox.json', headers: { host: `elsewhere.example:${port}` } },
      (answer) => done(answer.resume().statusCode),
    )
      .once('error', fail)
      .end(),
  );
  expect(status).toBe(403);
  const fromPage = async (origin: string) =>
    (await fetch(`${standIn.url}/outbox.json`, { headers: { origin } })).status;
  expect([await fromPage(standIn.url), await fromPage('http://127.0.0.1:5173')]).toEqual([200, 403]);
  const simple = { method: 'POST', headers: { 'content-type': 'text/plain' }, body: '{"fault":500}' };
  expect((await fetch(`${standIn.url}/stand-in/faults`, simple)).status).toBe(415);
});
