import { afterAll, beforeAll, expect, test } from 'vitest';
import { decrypt, startPushService, type TestBrowser } from '#kit/push-service.ts';
import { Visitor } from '#kit/visitor.ts';
import { type RunningStandIn, startStandIn } from './start.ts';
import { standInPushKey } from './web-push.ts';

let standIn: RunningStandIn;
let service: Awaited<ReturnType<typeof startPushService>>;
let boss: Visitor;
let ann: Visitor;

beforeAll(async () => {
  standIn = await startStandIn({ administrators: ['boss@example.com'] });
  service = await startPushService(standIn);
  boss = await Visitor.arrive(standIn, 'boss@example.com');
  ann = await Visitor.arrive(standIn, 'ann@example.com');
});
afterAll(async () => {
  await standIn.close();
  await service.close();
});

const register = (person: Visitor, { endpoint, keys }: TestBrowser) =>
  person.ask(
    'POST',
    '/rest/v1/push_subscriptions?on_conflict=user_id,endpoint',
    { endpoint, ...keys, tz: 'UTC' },
    {
      prefer: 'resolution=merge-duplicates,return=minimal',
    },
  );
const draft = { title: 'New', body: 'Here it is — for you.', link: '#notes', channels: 'app' };
const tryOut = () => boss.ask('POST', '/functions/v1/announce', { action: 'test', draft });

// The message and the keys are those of the standard's own example.
test('the test browser reads messages as the standard says', () => {
  const sealed =
    'DGv6ra1nlYgDCS1FRnbzlwAAEABBBP4z9KsN6nGRTbVYI_c7VJSPQTBtkgcy27mlmlMoZIIgDll6e3vCYLocInmYWAmS6TlzAC8wEqKK6PBru3jl7A_yl95bQpu6cVPTpK4Mqgkf1CXztLVBSt2Ks3oZwbuwXPXLWyouBWLVWGNWQexSgSxsj_Qulcy4a-fN';
  const bytes = (text: string) => Buffer.from(text, 'base64url');
  const key = bytes('q1dXpw3UpT5VOmu_cf_v6ih07Aems3njxI-JWgLcM94');
  expect(decrypt(bytes(sealed), key, bytes('BTBZMqHH6r4Tts7J_aSIgg'))).toBe(
    'When I grow up, I want to be a watermelon',
  );
});

test('a push is signed for its service and can be read by its browser alone', async () => {
  const browser = service.subscribe(standInPushKey());
  const stranger = service.subscribe('another key');
  for (const each of [browser, browser, stranger]) expect((await register(boss, each)).status).toBe(201);
  expect((await tryOut()).body.counts).toMatchObject({ phone: 2 });
  expect(browser).toMatchObject({
    refused: [],
    arrived: [{ title: 'New', body: 'Here it is — for you.', url: '/#notes', tag: expect.any(String) }],
  });
  expect([stranger.arrived, stranger.refused.length]).toEqual([[], 1]);

  browser.isGone = true;
  await tryOut();
  expect((await tryOut()).body.counts).toMatchObject({ phone: 1 });
});

test('nobody can make the backend call addresses outside the public internet, or very many', async () => {
  const eve = await Visitor.arrive(standIn, 'eve@example.com');
  const { keys, ...browser } = service.subscribe(standInPushKey());
  const store = async (endpoint: string) => (await register(eve, { ...browser, keys, endpoint })).status;
  const addresses = [
    `${standIn.url}/outbox.json`,
    'http://push.example/a',
    'https://169.254.169.254/latest',
    'https://[::1]/',
    'https://localhost/',
    'https://db.internal:5432/',
    'https://push.example@10.0.0.1/',
  ];
  for (const address of addresses) expect(await store(address), address).toBe(400);
  for (let count = 1; count <= 12; count++) expect(await store(`https://push.example/${count}`)).toBe(201);
  const kept = (await eve.ask('GET', '/rest/v1/push_subscriptions')).body;
  expect(kept).toHaveLength(10);
  expect(kept).toContainEqual(expect.objectContaining({ endpoint: 'https://push.example/12' }));
});

test('a browser gets the notifications of whoever signed in on it last', async () => {
  const browser = service.subscribe(standInPushKey());
  await register(boss, browser);
  await register(ann, browser);
  await tryOut();
  expect(browser.arrived).toEqual([]);
  expect((await ann.ask('GET', '/rest/v1/push_subscriptions')).body).toHaveLength(1);
  const path = `/rest/v1/push_subscriptions?endpoint=eq.${encodeURIComponent(browser.endpoint)}`;
  await boss.ask('DELETE', path);
  expect((await ann.ask('GET', '/rest/v1/push_subscriptions')).body).toHaveLength(1);
  await ann.ask('DELETE', path);
  expect((await ann.ask('GET', '/rest/v1/push_subscriptions')).body).toEqual([]);
});

test('phones show announcements as browsers do, and take back what was settled elsewhere', async () => {
  const phone = service.addPhone();
  const other = service.addPhone();
  await boss.call('register_push_device', { p_token: phone.token, p_platform: 'android' });
  await ann.call('register_push_device', { p_token: other.token, p_platform: 'android' });
  await tryOut();
  const settled = { kind: 'task', ids: ['t-milk'] };
  expect((await boss.ask('POST', '/api/push/clear', settled)).body).toEqual({ phones: 1 });
  expect(phone.told).toEqual([
    { title: 'New', body: 'Here it is — for you.', url: '/#notes' },
    { clear: settled },
  ]);
  expect(other.told).toEqual([]);
  expect((await boss.ask('POST', '/api/push/widgets', { except: phone.token })).body).toEqual({ phones: 0 });
  expect((await boss.ask('POST', '/api/push/widgets', { except: '' })).body).toEqual({ phones: 1 });
  expect([phone.told.at(-1), other.told]).toEqual([{ widgets: true }, []]);
  // A phone no longer gets the messages of somebody who has signed out on it. Nobody else can bring that about.
  const path = `/rest/v1/push_devices?token=eq.${phone.token}`;
  await ann.ask('DELETE', path);
  expect((await boss.ask('POST', '/api/push/clear', settled)).body).toEqual({ phones: 1 });
  await boss.ask('DELETE', path);
  expect((await boss.ask('POST', '/api/push/clear', settled)).body).toEqual({ phones: 0 });
  expect((await boss.ask('POST', '/api/push/clear', { kind: 'task' })).status).toBe(400);
  expect((await new Visitor(standIn, '').ask('POST', '/api/push/clear', settled)).status).toBe(401);
});
