/*
 * Writes announcements as an administrator and follows them to the notices and the mail of three
 * accounts. The tests share these accounts and build on each other: Ben turns off mail about news
 * in the first one, which lowers the counts in later ones. All data is in a folder, so the server
 * can be closed and started again halfway without losing it.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Visitor } from '#kit/visitor.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

let folder: string;
let standIn: RunningStandIn;
let boss: Visitor;
let ann: Visitor;
let ben: Visitor;

const start = () => startStandIn({ folder, administrators: ['boss@example.com'] });

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'announcements-'));
  standIn = await start();
  boss = await Visitor.arrive(standIn, 'boss@example.com');
  ann = await Visitor.arrive(standIn, 'ann@example.com');
  ben = await Visitor.arrive(standIn, 'ben@example.com');
});
afterAll(async () => {
  await standIn.close();
  await rm(folder, { recursive: true });
});

const everybody = { activity: 'all', test: 'any', testers: null };
const draft = { title: 'New: widgets', body: 'They are here.', link: '#today', channels: 'both' };
/**
 * Fields that are passed replace those of a valid draft for everybody, so each test names only
 * what matters to it.
 */
const save = (fields: object = {}) =>
  boss.call('admin_announce_save', { p: { ...draft, audience: everybody, send_at: null, ...fields } });
const announce = (body: object) => boss.ask('POST', '/functions/v1/announce', body);

const bellOf = async (person: Visitor) =>
  (await person.ask('GET', '/rest/v1/notifications?order=created_at')).body;
/**
 * Leaves out mail that carries a code, because only announcements are to be counted.
 */
const mailTo = async ({ email }: Visitor) =>
  (await boss.ask('GET', `/outbox.json?to=${email}`)).body.filter(
    ({ code }: { code: string | null }) => !code,
  );

test('an announcement can be sent to its writer first, and then reaches its audience once', async () => {
  const answer = await announce({ action: 'test', draft });
  // A test goes to its writer alone, and the numbers cover just that one delivery.
  expect(answer.body).toEqual({ counts: { phone: 0, email: 1, notes: [] } });
  expect([await bellOf(boss), await mailTo(boss)].map(({ length }) => length)).toEqual([1, 1]);
  expect([await bellOf(ann), await mailTo(ann)]).toEqual([[], []]);
  // In the mail the link has to be a full address, while the notice in the app keeps the short
  // “#today”.
  expect((await mailTo(boss))[0].text).toContain(`They are here.\n\n${standIn.url}/#today\n\n`);

  // Ben still belongs to the audience but may get no mail. Two of the three accounts match, one
  // gets mail and one is counted under optout.
  await ben.ask('POST', '/rest/v1/notify_prefs?on_conflict=user_id', { email_updates: false });
  const aud = { ...everybody, test: 'on', testers: ['ann@example.com', 'ben@example.com'] };
  expect((await boss.call('admin_announce_count', { aud })).body).toEqual({
    match: 2,
    total: 3,
    phone: 0,
    email: 1,
    optout: 1,
  });
  const { id } = (await save({ audience: aud })).body;
  expect((await announce({ action: 'now', id })).body).toEqual({
    ok: true,
    counts: { app: 2, email: 1, notes: [] },
  });
  // Sending it a second time is refused, so that nobody gets it twice.
  expect((await announce({ action: 'now', id })).status).toBe(409);

  expect(await bellOf(ben)).toMatchObject([
    { type: 'announcement', text: 'New: widgets — They are here.', link: '#today', read_at: null },
  ]);
  // Ann has her mail, Ben has none, and the administrator, who is not in this audience, still has
  // only the notice from the test.
  expect([(await mailTo(ann)).length, (await mailTo(ben)).length, (await bellOf(boss)).length]).toEqual([
    1, 0, 1,
  ]);
  expect((await boss.call('admin_announce_list')).body).toMatchObject([
    { id, status: 'sent', counts: { app: 2, email: 1 } },
  ]);
});

test('saving an announcement again after a lost answer does not store it twice', async () => {
  const fields = { title: 'Once', channels: 'email' };
  const { id } = (await save(fields)).body;
  // The same content gives the same announcement back, as somebody who got no answer will simply
  // save again.
  expect((await save(fields)).body.id).toBe(id);
  await announce({ action: 'now', id });
  // This holds even after it was sent: the answer is the sent one, not a new draft that could go
  // out again. The mail went to two, because Ben has turned it off.
  expect((await save(fields)).body).toMatchObject({ id, status: 'sent', counts: { email: 2 } });
  // Another time makes it another announcement. So the one without a time and the two with
  // different times have three ids.
  const [today, tomorrow] = [1, 2].map((day) => new Date(Date.now() + day * 86_400_000).toISOString());
  const timed = [await save({ ...fields, send_at: today }), await save({ ...fields, send_at: tomorrow })];
  expect(new Set([id, ...timed.map(({ body }) => body.id)]).size).toBe(3);
});

test('only the person who gets a notice can mark it as read, and can change nothing else about it', async () => {
  const [notice] = await bellOf(ann);
  const path = `/rest/v1/notifications?id=in.(${notice.id})`;
  const now = '2026-03-04T10:00:00+00:00';
  // The answer to Ben is not checked. That Ann's notice is still exactly the same below shows that
  // his attempt changed nothing.
  await ben.ask('PATCH', path, { read_at: now });
  expect((await ann.ask('PATCH', path, { text: 'Other words' })).status).toBe(403);
  expect(await bellOf(ann)).toEqual([notice]);
  await ann.ask('PATCH', path, { read_at: now });
  expect(await bellOf(ann)).toEqual([{ ...notice, read_at: now }]);
});

test('a scheduled announcement goes out when it is due, unless it was cancelled', async () => {
  const before = (await bellOf(ann)).length;
  // Far enough ahead for the changes below to be made while both announcements are still waiting.
  const soon = new Date(Date.now() + 300).toISOString();
  const timed = (await save({ title: 'Later', channels: 'app', send_at: soon })).body;
  const dropped = (await save({ title: 'Never', send_at: soon })).body;
  // Saving with an id changes the waiting announcement instead of adding one, so only the new
  // title may go out.
  const reworded = (await save({ id: timed.id, title: 'Now', channels: 'app', send_at: soon })).body;
  expect(reworded).toMatchObject({ id: timed.id, status: 'scheduled' });
  expect((await boss.call('admin_announce_cancel', { p_id: dropped.id })).status).toBe(204);
  // One that was cancelled can't be brought back by saving it again.
  expect((await save({ id: dropped.id, title: 'Again' })).status).toBe(400);

  // The server must not be started again before the time has passed, or it would find nothing due
  // when it opens.
  await expect.poll(() => Date.now()).toBeGreaterThan(Date.parse(soon));
  // The stand-in looks for due announcements when it opens, and from time to time.
  await standIn.close();
  standIn = await start();
  // The visitors still point to the closed server. They keep their sign-in and only need the new
  // one to send their requests to.
  for (const person of [boss, ann, ben]) person.standIn = standIn;
  // Exactly one more notice arrives, as the cancelled announcement was due at the same time.
  await expect.poll(async () => (await bellOf(ann)).length).toBe(before + 1);
  expect((await bellOf(ann)).at(-1).text).toBe('Now — They are here.');
});

test.each([
  ['without a title', { title: ' ' }],
  ['with a title that is too long', { title: 'x'.repeat(121) }],
  ['with a link that runs a script', { link: 'javascript:alert(1)' }],
  ['for another channel', { channels: 'pigeon' }],
])('no announcement is kept %s', async (_, fields) => {
  // Each case spoils one field of a draft that is otherwise valid, so the refusal can only come
  // from that field.
  expect((await save(fields)).status).toBe(400);
});
