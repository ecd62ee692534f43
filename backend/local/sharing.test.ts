import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Reply, Visitor } from '#kit/visitor.ts';
import { nextOccurrenceId } from '#plan/tasks/task-series.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

let standIn: RunningStandIn;
let ann: Visitor;
/** Cora manages Ann's list with her, Paul takes part, Vera looks on; Ivo is invited, and Mallory is nobody there. */
let people: Record<'cora' | 'paul' | 'vera' | 'ivo' | 'mallory', Visitor>;
let share: string;

const list = { kind: 'board', board_kind: 'list', object_id: 'l-1', name: 'Groceries', meta: {} };
const milk = { title: 'Milk', status: 'open', doneAt: null, laneId: null, order: 1, assignee: null };
const rest = '/rest/v1';
const written = { prefer: 'return=representation' };

const recordPath = (id: string) => `${rest}/shared_records?share_id=eq.${share}&record_id=eq.${id}`;
const memberPath = (id: string) => `${rest}/share_members?id=eq.${id}`;
const bellOf = async (person: Visitor) =>
  (await person.ask('GET', `${rest}/notifications?select=type,text,link&order=created_at`)).body;

/** Writes a record as the owner's devices do when they have not written it before. */
const mirror = (id: string, data: object) =>
  ann.ask(
    'POST',
    `${rest}/shared_records?on_conflict=share_id,record_id`,
    { share_id: share, record_id: id, kind: 'task', data, deleted_at: null },
    { prefer: 'resolution=merge-duplicates,return=representation' },
  );

async function invite(person: Visitor, role: string): Promise<string> {
  const row = { share_id: share, email: person.email, role };
  const { body } = await ann.ask('POST', `${rest}/share_members`, row, written);
  await person.call('claim_shares');
  return body[0].id;
}

async function join(person: Visitor, role: string): Promise<string> {
  const member = await invite(person, role);
  await person.call('respond_share', { sid: share, accept: true });
  return member;
}

const members: Partial<Record<keyof typeof people, string>> = {};

beforeAll(async () => {
  standIn = await startStandIn();
  const arrive = (name: string) => Visitor.arrive(standIn, `${name}@example.com`);
  ann = await arrive('ann');
  people = {
    cora: await arrive('cora'),
    paul: await arrive('paul'),
    vera: await arrive('vera'),
    ivo: await arrive('ivo'),
    mallory: await arrive('mallory'),
  };
});
afterAll(() => standIn.close());

beforeEach(async () => {
  if (share) await ann.ask('DELETE', `${rest}/shares?id=eq.${share}`);
  const made = await ann.ask('POST', `${rest}/shares`, list, written);
  expect(made).toMatchObject({ status: 201, body: [{ ...list, owner_id: ann.id, owner_email: ann.email }] });
  share = made.body[0].id;
  members.cora = await join(people.cora, 'coowner');
  members.paul = await join(people.paul, 'participant');
  members.vera = await join(people.vera, 'viewer');
  members.ivo = await invite(people.ivo, 'coowner');
  await mirror('t-milk', milk);
});

/** What can be done to a task, by the right that is needed for it. */
const deeds: Record<string, (person: Visitor) => Promise<Reply>> = {
  complete: (person) =>
    person.ask(
      'PATCH',
      recordPath('t-milk'),
      { data: { ...milk, status: 'done', doneAt: '2026-03-04T10:00:00.000Z', laneId: 'ln-2' } },
      written,
    ),
  create: (person) =>
    person.ask(
      'POST',
      `${rest}/shared_records`,
      { share_id: share, record_id: `m${Date.now().toString(36)}abcde`, kind: 'task', data: milk },
      written,
    ),
  edit: (person) => person.ask('PATCH', recordPath('t-milk'), { data: { ...milk, title: 'Beer' } }, written),
  delete: (person) =>
    person.ask('PATCH', recordPath('t-milk'), { deleted_at: '2026-03-04T10:00:00.000Z' }, written),
};

test.each([
  ['cora', {}, 'complete create edit delete'],
  ['cora', { edit: false }, 'complete create edit delete'],
  ['paul', {}, 'complete create'],
  ['paul', { edit: true, create: false, complete: 'no' }, 'complete edit'],
  ['vera', {}, ''],
  ['vera', { complete: true, delete: true }, 'complete delete'],
  ['ivo', {}, ''],
  ['mallory', {}, ''],
] as const)('%s with %o can %s', async (name, perms, allowed) => {
  if (members[name]) await ann.ask('PATCH', memberPath(members[name]), { perms });
  const done: string[] = [];
  for (const [right, attempt] of Object.entries(deeds)) {
    await mirror('t-milk', milk);
    const { body } = await attempt(people[name]);
    if (Array.isArray(body) && body.length === 1) done.push(right);
  }
  expect(done.join(' ')).toBe(allowed);
});

test('who may not mark tasks done can’t do it beside other changes, nor add one that is done', async () => {
  const { paul } = people;
  await ann.ask('PATCH', memberPath(members.paul ?? ''), { perms: { edit: true, complete: false } });
  const done = { status: 'done', doneAt: '2026-03-04T10:00:00.000Z' };
  const write = async (data: object, id = 't-milk') => {
    const row = { share_id: share, record_id: id, kind: 'task', data: { ...milk, ...data } };
    const isNew = id !== 't-milk';
    const path = isNew ? `${rest}/shared_records` : recordPath(id);
    return (await paul.ask(isNew ? 'POST' : 'PATCH', path, isNew ? row : { data: row.data })).status;
  };
  expect([
    await write({ title: 'Ale', ...done }),
    await write({ title: 'Ale', laneId: 'ln-2' }),
    await write({ title: 'Ale' }),
    await write(done, 'm1abcdefg'),
    await write({ laneId: 'ln-2' }, 'm2abcdefg'),
  ]).toEqual([403, 403, 204, 403, 201]);
});

test('only its people can see a share', async () => {
  const seen = async (person: Visitor) => {
    const rows = ['shares', 'share_members', 'shared_records'].map((table) =>
      person.ask('GET', `${rest}/${table}`),
    );
    return (await Promise.all(rows)).map(({ body }) => body.length);
  };
  expect(await seen(ann)).toEqual([1, 4, 1]);
  expect(await seen(people.cora)).toEqual([1, 4, 1]);
  // Not everybody may see who else was invited.
  expect(await seen(people.vera)).toEqual([1, 3, 1]);
  expect(await seen(people.ivo)).toEqual([0, 0, 0]);
  expect(await seen(people.mallory)).toEqual([0, 0, 0]);

  await people.vera.ask('PATCH', memberPath(members.vera ?? ''), { status: 'left' });
  await ann.ask('DELETE', memberPath(members.paul ?? ''));
  expect(await seen(people.vera)).toEqual([0, 1, 0]);
  expect(await seen(people.paul)).toEqual([0, 0, 0]);
  // The invitation under the bell is removed as well.
  expect([await bellOf(people.vera), await bellOf(people.paul)]).toEqual([[], []]);
});

test('an invitation tells the name, kind and sender of a share, and the sender does not learn whom it reached', async () => {
  const { ivo, mallory } = people;
  await ann.ask('PATCH', `${rest}/shares?id=eq.${share}`, { meta: { texts: [{ html: 'x'.repeat(9000) }] } });
  const offers = await ivo.call('my_invitations');
  const { name, board_kind } = list;
  expect(offers.body).toMatchObject([
    {
      share: { id: share, name, board_kind, owner_id: ann.id, owner_email: ann.email },
      member: { id: members.ivo, user_id: ivo.id, role: 'coowner', status: 'invited' },
    },
  ]);
  expect(JSON.stringify(offers.body).length).toBeLessThan(1000);
  expect((await mallory.call('my_invitations')).body).toEqual([]);

  const seenBySender = async () =>
    (await ann.ask('GET', `${rest}/share_members?email=eq.${ivo.email}`)).body[0];
  const before = await seenBySender();
  expect(before.user_id).toBeNull();
  await ivo.call('claim_shares');
  expect(await seenBySender()).toEqual(before);
  await ivo.call('respond_share', { sid: share, accept: true });
  expect(await seenBySender()).toMatchObject({ user_id: ivo.id, status: 'active' });
  expect((await ivo.call('my_invitations')).body).toEqual([]);
});

const remove = (id: string) =>
  ann.ask('PATCH', recordPath(id), { deleted_at: new Date().toISOString() }, written);
const readBy = async (person: Visitor) =>
  (await person.ask('GET', `${rest}/shared_records?order=record_id`)).body.map(
    (row: { record_id: string }) => row.record_id,
  );

test('somebody who is invited later can not read what was already deleted', async () => {
  await mirror('t-gift', { ...milk, title: 'Gift for Mallory' });
  expect((await remove('t-gift')).body).toHaveLength(1);
  await join(people.mallory, 'coowner');
  expect(await readBy(people.mallory)).toEqual(['t-milk']);
  await remove('t-milk');
  for (const person of [people.mallory, people.paul, ann]) {
    expect(await readBy(person)).toEqual(person === people.mallory ? ['t-milk'] : ['t-gift', 't-milk']);
  }
});

test('somebody who left and is invited again can not read what came and went in between', async () => {
  const { paul } = people;
  await paul.ask('PATCH', memberPath(members.paul ?? ''), { status: 'left' });
  await mirror('t-gift', { ...milk, title: 'Gift for Paul' });
  await remove('t-gift');
  await ann.ask('PATCH', memberPath(members.paul ?? ''), { status: 'invited' });
  await paul.call('respond_share', { sid: share, accept: true });
  expect(await readBy(paul)).toEqual(['t-milk']);
  await remove('t-milk');
  expect(await readBy(paul)).toEqual(['t-milk']);
});

test('nobody changes what is not theirs to manage, whatever they send', async () => {
  const { paul, vera, ivo, mallory, cora } = people;
  const before = (await ann.ask('GET', `${rest}/share_members?order=created_at`)).body;
  const [shareRow] = (await ann.ask('GET', `${rest}/shares`)).body;
  const shareAt = `${rest}/shares?id=eq.${share}`;
  const newcomer = { share_id: share, email: 'eve@example.com', role: 'viewer' };
  const record = { share_id: share, record_id: 'm1234567', kind: 'task', data: milk };
  const refused: [person: Visitor, method: string, path: string, body?: object][] = [
    [paul, 'PATCH', memberPath(members.paul ?? ''), { role: 'coowner' }],
    [paul, 'PATCH', memberPath(members.paul ?? ''), { perms: { edit: true } }],
    [paul, 'PATCH', memberPath(members.vera ?? ''), { status: 'left' }],
    [paul, 'POST', `${rest}/share_members`, newcomer],
    [paul, 'POST', `${rest}/share_members?on_conflict=id`, { ...newcomer, user_id: paul.id }],
    [paul, 'DELETE', memberPath(members.vera ?? '')],
    [paul, 'PATCH', shareAt, { name: 'Mine' }],
    [vera, 'DELETE', shareAt],
    [cora, 'DELETE', shareAt],
    [cora, 'PATCH', shareAt, { owner_id: cora.id }],
    [cora, 'PATCH', shareAt, { notify_completed: true }],
    [cora, 'PATCH', shareAt, { object_id: 'l-2' }],
    [cora, 'PATCH', shareAt, { meta: { lanes: [{ id: 'ln-1', order: 0 }] } }],
    [cora, 'PATCH', shareAt, { meta: { lanes: { id: 'ln-1', name: 'Shelf', order: 0 } } }],
    [cora, 'PATCH', shareAt, { meta: { lanes: [[{ id: 'ln-1', name: 'Shelf', order: 0 }]] } }],
    [cora, 'PATCH', shareAt, { meta: { look: { group: { toString: 1 } } } }],
    [cora, 'PATCH', shareAt, { meta: { look: { group: ['due'] } } }],
    [cora, 'PATCH', shareAt, { meta: { assignees: { id: 'as-1', name: 'Dad' } } }],
    // Nobody can be made to join.
    [cora, 'PATCH', memberPath(members.ivo ?? ''), { status: 'active' }],
    [ann, 'POST', `${rest}/share_members`, { ...newcomer, status: 'active' }],
    [ann, 'POST', `${rest}/share_members`, { ...newcomer, email: paul.email }],
    [ivo, 'PATCH', memberPath(members.ivo ?? ''), { status: 'active' }],
    [ivo, 'PATCH', shareAt, { name: 'Mine' }],
    [mallory, 'POST', `${rest}/rpc/respond_share`, { sid: share, accept: true }],
    [mallory, 'POST', `${rest}/shares`, { ...list, owner_id: ann.id }],
    [cora, 'POST', `${rest}/shared_records`, { ...record, record_id: 't-guessed' }],
    [cora, 'POST', `${rest}/shared_records`, { ...record, updated_by: ann.id }],
    [cora, 'POST', `${rest}/shared_records`, { ...record, data: { ...milk, board: 'list:l-2' } }],
    [cora, 'PATCH', recordPath('t-milk'), { rev: 99 }],
    [cora, 'PATCH', recordPath('t-milk'), { record_id: 'm1234567' }],
    [cora, 'PATCH', recordPath('t-milk'), { kind: 'note' }],
    [cora, 'DELETE', recordPath('t-milk')],
  ];
  const answers: Reply[] = [];
  for (const [person, ...request] of refused) answers.push(await person.ask(...request));
  expect(answers.filter(({ status }) => status >= 500)).toEqual([]);
  expect((await ann.ask('GET', `${rest}/share_members?order=created_at`)).body).toEqual(before);
  expect((await ann.ask('GET', `${rest}/shares`)).body).toEqual([shareRow]);
  expect((await ann.ask('GET', `${rest}/shared_records`)).body).toMatchObject([{ rev: 1, data: milk }]);
  const signedOut = new Visitor(standIn, ann.email);
  expect((await signedOut.ask('GET', `${rest}/shared_records`)).status).toBe(403);
});

test('a change by somebody who may change nothing reaches no record, so that it holds nobody up', async () => {
  // It changes nothing in them, either.
  const touch = (person: Visitor) => person.ask('PATCH', recordPath('t-milk'), { kind: 'task' }, written);
  expect((await touch(people.paul)).body).toHaveLength(1);
  expect((await touch(people.vera)).body).toEqual([]);
});

test('somebody who left or declined can be invited again, and joins only by accepting', async () => {
  const { cora, ivo } = people;
  const again = { status: 'invited', role: 'viewer', perms: {}, emailed_at: null };
  const stateOfIvo = async () =>
    (await ann.ask('GET', `${rest}/share_members?email=eq.${ivo.email}`)).body[0].status;
  await ivo.call('respond_share', { sid: share, accept: false });
  expect(await bellOf(ivo)).toEqual([]);
  await ivo.call('respond_share', { sid: share, accept: true });
  expect(await stateOfIvo()).toBe('declined');

  const asked = await cora.ask('PATCH', memberPath(members.ivo ?? ''), again, written);
  expect(asked.body).toMatchObject([again]);
  await ivo.call('respond_share', { sid: share, accept: true });
  expect(await bellOf(ivo)).toEqual([
    { type: 'shared', text: 'ann@example.com shared “Groceries” with you', link: `#shared?q=${share}` },
  ]);
  expect((await ivo.ask('GET', `${rest}/shared_records`)).body).toHaveLength(1);
});

test('nothing can be shared twice', async () => {
  expect((await ann.ask('POST', `${rest}/shares`, { ...list, name: 'Food' })).status).toBe(409);
});

test('a co-owner can arrange a share, but change nothing else about it', async () => {
  const shareAt = `${rest}/shares?id=eq.${share}`;
  const texts = [{ part: 'body', html: 'For Sunday' }];
  const view = { rows: [{ columns: [{ span: 1, blocks: [{ kind: 'list', board: 'list:l-2' }] }] }] };
  await ann.ask('PATCH', shareAt, { meta: { lanes: [], texts, view } });
  const lanes = [{ id: 'ln-1', name: 'Shelf', order: 0, done: false }];
  const look = { shape: 'kanban', by: people.cora.id };
  const meta = { lanes, look, texts: [{ html: 'Mine' }], gone: true };
  await people.cora.ask('PATCH', shareAt, { meta });
  const [row] = (await people.vera.ask('GET', `${rest}/shares`)).body;
  expect(row.meta).toEqual({ lanes, look, texts, view });
  // Not every kind of share has all of these.
  await ann.ask('PATCH', shareAt, { meta: { view } });
  const assignees = [{ id: 'as-1', name: 'Dad' }];
  for (const part of [{ assignees }, { lanes }, { look }]) {
    expect((await people.cora.ask('PATCH', shareAt, { meta: { view, ...part } })).status).toBe(204);
  }

  const record = {
    share_id: share,
    record_id: 'm1234567',
    kind: 'task',
    data: { ...milk, board: 'list:l-2' },
  };
  expect((await people.paul.ask('POST', `${rest}/shared_records`, record)).status).toBe(201);
});

test('of two changes to the same revision, the second is not written', async () => {
  const at = `${recordPath('t-milk')}&rev=eq.1`;
  const first = await people.cora.ask('PATCH', at, { data: { ...milk, title: 'Oat milk' } }, written);
  expect(first.body).toMatchObject([{ rev: 2, updated_by: people.cora.id }]);
  const second = await people.paul.ask('PATCH', at, { data: { ...milk, status: 'done' } }, written);
  expect(second).toMatchObject({ status: 200, body: [] });
  expect((await mirror('t-milk', milk)).body).toMatchObject([{ rev: 3, updated_by: ann.id }]);
});

test('a record tells which fields members changed last, and which writes have arrived', async () => {
  const { cora, paul } = people;
  const write = (person: Visitor, body: object) => person.ask('PATCH', recordPath('t-milk'), body, written);
  await write(cora, { data: { ...milk, title: 'Oat milk', order: 2 }, writes: ['w-1'] });
  const ticked = { ...milk, title: 'Oat milk', order: 2, status: 'done' };
  expect((await write(paul, { data: ticked, writes: ['w-2'] })).body).toMatchObject([
    { member_revs: { title: 2, order: 2, status: 3 }, writes: ['w-2', 'w-1'] },
  ]);
  // What the owner has written no longer counts as changed by a member.
  expect((await write(ann, { data: { ...ticked, title: 'Soy milk' } })).body).toMatchObject([
    { member_revs: { order: 2, status: 3 }, writes: ['w-2', 'w-1'] },
  ]);
  // The owner's other devices find out which of the owner's texts it contains, whatever others have written since.
  await write(ann, { data: ticked, writes: ['w-3'] });
  expect((await write(cora, { data: milk, writes: ['w-4'] })).body).toMatchObject([{ owner_write: 'w-3' }]);
});

test('a write that changes nothing does not hold up others', async () => {
  const { cora, vera } = people;
  for (const body of [{ writes: ['w-1'] }, { data: milk }, { share_id: share }]) {
    await vera.ask('PATCH', recordPath('t-milk'), body);
  }
  const oats = { data: { ...milk, title: 'Oat milk' } };
  const answer = await cora.ask('PATCH', `${recordPath('t-milk')}&rev=eq.1`, oats, written);
  expect(answer.body).toMatchObject([{ ...oats, writes: [], updated_by: cora.id }]);
});

test('nobody can change a deleted record, and whoever may delete it can restore it', async () => {
  const { cora, paul } = people;
  const write = (person: Visitor, body: object) => person.ask('PATCH', recordPath('t-milk'), body, written);
  await write(ann, { deleted_at: '2026-03-04T10:00:00.000Z' });
  const words = { data: { ...milk, title: 'Oat milk' } };
  expect((await write(cora, words)).status).toBe(400);
  expect((await write(paul, { deleted_at: null })).status).toBe(403);
  // The writer does not decide when it was deleted.
  const [gone] = (await write(cora, { deleted_at: 'infinity' })).body;
  expect(Date.parse(gone.deleted_at)).toBeLessThanOrEqual(Date.now());
  expect((await write(cora, { deleted_at: null })).body).toMatchObject([
    { data: milk, deleted_at: null, member_revs: { deleted_at: 3 } },
  ]);
  expect((await write(cora, words)).body).toMatchObject([words]);
});

const comment = (by: Visitor, text: string, more: object = {}) => ({
  id: `cm-${text}`,
  at: new Date().toISOString(),
  by: { uid: by.id, email: by.email, name: by.email.split('@')[0] },
  text,
  ...more,
});

test('nobody can write or change comments in the name of others', async () => {
  const { cora, paul } = people;
  await ann.ask('PATCH', memberPath(members.paul ?? ''), { perms: { edit: true } });
  const ofAnn = comment(ann, 'two bottles');
  const ofPaul = comment(paul, 'why two');
  const deleted = { ...ofPaul, text: '', deletedAt: '2026-03-04T11:00:00.000Z' };
  await mirror('t-milk', { ...milk, comments: [ofAnn] });
  const write = async (person: Visitor, comments: unknown) =>
    (await person.ask('PATCH', recordPath('t-milk'), { data: { ...milk, comments } }, written)).status;

  expect(await write(paul, [ofAnn, comment(ann, 'in Ann’s name')])).toBe(403);
  expect(await write(paul, [{ ...ofAnn, text: 'ten bottles' }])).toBe(403);
  expect(await write(paul, [])).toBe(403);
  expect(await write(paul, [ofAnn, { ...ofPaul, mentions: [7] }])).toBe(403);
  expect(await write(paul, [ofAnn, { ...ofPaul, at: '9999-12-31T00:00:00.000Z' }])).toBe(403);
  expect(await write(paul, [ofAnn, ofPaul])).toBe(200);
  expect(await write(cora, [ofAnn, { ...ofPaul, text: 'sorry' }])).toBe(403);
  expect(await write(cora, [ofAnn, deleted])).toBe(200);
});

test.each([
  { title: null },
  { title: { length: 1 } },
  { status: 'gone' },
  { scheduledFor: '2026-13-40' },
  { deadline: '2026-02-31' },
  { laneId: 'x'.repeat(300) },
  { scheduledStart: 'noon' },
  { order: 'first' },
  { note: ['a'] },
])('members cannot write %o, which no plan could hold', async (fields) => {
  const { status } = await people.cora.ask('PATCH', recordPath('t-milk'), { data: { ...milk, ...fields } });
  expect(status).toBe(400);
});

/** Lists inside lists, with a number of levels. */
const nested = (levels: number): unknown => JSON.parse('['.repeat(levels) + ']'.repeat(levels));

test('nobody can write what pages cannot read, but everybody can write fields that only newer pages know', async () => {
  const unreadable = [
    { title: { a: 1 } },
    { note: ['a'] },
    { comments: { a: 1 } },
    { history: ['a'] },
    { later: nested(4000) },
    { note: 'x'.repeat(1_100_000) },
    { title: 'x'.repeat(10_001) },
  ];
  for (const person of [ann, people.cora]) {
    for (const fields of unreadable) {
      const answer = await person.ask('PATCH', recordPath('t-milk'), { data: { ...milk, ...fields } });
      expect([Object.keys(fields), answer.status]).toEqual([Object.keys(fields), 400]);
    }
    const data = { ...milk, later: { by: [person.id] } };
    expect((await person.ask('PATCH', recordPath('t-milk'), { data }, written)).body).toMatchObject([
      { data },
    ]);
  }
  const lanes = Array.from({ length: 2001 }, (_, order) => ({ id: `ln-${order}`, name: 'Shelf', order }));
  for (const meta of [{ later: nested(4000) }, { glyph: 'x'.repeat(1_100_000) }, { lanes }]) {
    expect((await ann.ask('PATCH', `${rest}/shares?id=eq.${share}`, { meta })).status).toBe(400);
  }
  const perms = { later: 'x'.repeat(2000) };
  expect((await ann.ask('PATCH', memberPath(members.ivo ?? ''), { perms })).status).toBe(400);
});

test('comments that repeat an id or an address cost no more than others, and cause one notice each', async () => {
  const { cora, paul } = people;
  const told = (await bellOf(paul)).length;
  const same = (word: string) =>
    Array.from({ length: 3000 }, (_, at) =>
      comment(cora, `${word} ${at}`, { id: 'cm-1', mentions: [paul.email, paul.email] }),
    );
  const begun = performance.now();
  for (const word of ['one', 'two']) {
    const data = { ...milk, comments: same(word) };
    expect((await cora.ask('PATCH', recordPath('t-milk'), { data })).status).toBe(204);
  }
  expect(performance.now() - begun).toBeLessThan(15_000);
  expect(await bellOf(paul)).toHaveLength(told + 1);
});

test('nobody can fill up what belongs to others', async () => {
  const { cora, paul, vera } = people;
  const tasks = (count: number, more: object = {}) =>
    Array.from({ length: count }, (_, at) => {
      const data = { ...milk, title: `Milk ${at}`, ...more };
      return { share_id: share, record_id: `m${at + 1_000_000}`, kind: 'task', data };
    });
  const guests = Array.from({ length: 200 }, (_, at) => {
    return { share_id: share, email: `guest${at}@example.com`, role: 'viewer' };
  });
  const lanes = Array.from({ length: 201 }, (_, order) => ({ id: `ln-${order}`, name: 'Shelf', order }));
  const faces = [{ id: 'as-1', name: 'Dad', image: 'x'.repeat(600_000) }];
  const shareAt = `${rest}/shares?id=eq.${share}`;
  const refused: [person: Visitor, method: string, path: string, body: object][] = [
    [paul, 'POST', `${rest}/shared_records`, tasks(2001)],
    [paul, 'POST', `${rest}/shared_records`, tasks(12, { later: 'x'.repeat(900_000) })],
    [cora, 'POST', `${rest}/share_members`, guests],
    [cora, 'PATCH', shareAt, { meta: { lanes } }],
    [cora, 'PATCH', shareAt, { meta: { lanes: [...lanes.slice(0, 1), ...lanes.slice(0, 1)] } }],
    [cora, 'PATCH', shareAt, { meta: { assignees: faces } }],
    // The function by which the tables check comments would keep the database busy with whatever it is given, so nobody
    // may call it.
    [cora, 'POST', `${rest}/rpc/comments_are_own`, { was: [], now: [], writer: {}, manages: true }],
  ];
  for (const [person, ...request] of refused) {
    const { status } = await person.ask(...request);
    expect([request[1], status >= 400 && status < 500]).toEqual([request[1], true]);
  }

  const told = (await vera.ask('GET', `${rest}/notifications`)).body.length;
  await cora.ask('POST', `${rest}/shared_records`, tasks(70, { assignee: vera.id }));
  expect((await vera.ask('GET', `${rest}/notifications`)).body).toHaveLength(told + 50);
});

/** Nearly as long as a record can be, once all digits are written out. */
const long = { ...milk, later: Array.from({ length: 2900 }, () => 1e308) };
const longTasks = (from: number, count: number) =>
  Array.from({ length: count }, (_, at) => {
    return { share_id: share, record_id: `m${from + at}`, kind: 'task', data: long };
  });

test('no share grows beyond what the pages of its members can read', async () => {
  const batches = Array.from({ length: 12 }, (_, at) => longTasks((at + 1) * 1_000_000, 10));
  const statuses: number[] = [];
  for (const batch of batches) {
    statuses.push((await ann.ask('POST', `${rest}/shared_records`, batch)).status);
  }
  expect(statuses).toEqual([...Array.from({ length: 11 }, () => 201), 400]);
  expect((await remove('t-milk')).status).toBe(200);
});

test('what a member can write is limited for a day, even if the owner has taken it over, and for a single request', async () => {
  const { paul } = people;
  const all = `${rest}/shared_records?share_id=eq.${share}`;
  const write = (from: number, count: number) =>
    paul.ask('POST', `${rest}/shared_records`, longTasks(from, count));
  await ann.ask('PATCH', memberPath(members.paul ?? ''), { perms: { edit: true } });
  const answers = await Promise.all([write(1_000_000, 6), write(2_000_000, 6)]);
  expect(answers.map(({ status }) => status).sort()).toEqual([201, 403]);
  await ann.ask('PATCH', all, { data: { ...long, starred: true } });
  expect((await write(3_000_000, 6)).body).toMatchObject({ message: 'This is too much for one day.' });

  await Promise.all(Array.from({ length: 12 }, (_, at) => mirror(`t-${at}`, milk)));
  // It is refused before all of them are written, because this would block everybody else for as long.
  const { body } = await paul.ask('PATCH', all, { data: long });
  expect(body).toMatchObject({ message: 'This is too much at once.' });
});

test('only few invitations of a stranger can wait for an answer, and they take no place from other notices', async () => {
  const { vera, mallory } = people;
  await mirror('t-milk', { ...milk, assignee: vera.id });
  const told = await bellOf(vera);
  const made: string[] = [];
  /** Asks Vera to a dozen lists, and returns how many of these invitations were taken. */
  const inviteToMany = async (sender: Visitor) => {
    const answers: Reply[] = [];
    for (let at = 0; at < 12; at++) {
      const { body } = await sender.ask(
        'POST',
        `${rest}/shares`,
        { ...list, object_id: `l-x${at}` },
        written,
      );
      made.push(body[0].id);
      const row = { share_id: body[0].id, email: vera.email, role: 'viewer' };
      answers.push(await sender.ask('POST', `${rest}/share_members`, row));
    }
    return answers.filter(({ status }) => status === 201).length;
  };
  expect([await inviteToMany(mallory), await inviteToMany(ann)]).toEqual([10, 12]);
  await vera.call('claim_shares');
  expect((await vera.call('my_invitations')).body).toHaveLength(22);
  expect(await bellOf(vera)).toEqual(told);
  for (const sender of [mallory, ann]) await sender.ask('DELETE', `${rest}/shares?id=in.(${made})`);
});

test('people are told of what concerns them, once', async () => {
  const { cora, paul, vera } = people;
  await ann.ask('PATCH', `${rest}/shares?id=eq.${share}`, { notify_completed: true });
  const { length: toldBefore } = await bellOf(ann);
  const comments = [comment(cora, 'full fat', { mentions: [paul.email, ann.email, cora.email, 'somebody'] })];
  const data = { ...milk, assignee: vera.id, comments };
  await cora.ask('PATCH', recordPath('t-milk'), { data });
  // Ann’s plan has the comments as well, together with one that somebody has written in Cora’s name there.
  const forged = comment(cora, 'I quit', { mentions: [paul.email] });
  await mirror('t-milk', { ...data, comments: [...comments, forged] });
  for (const status of ['done', 'open', 'done']) {
    const said = { ...data, comments: [...comments, forged], status };
    await paul.ask('PATCH', recordPath('t-milk'), { data: said });
  }
  // Paul may add tasks, but not assign them or comment on them.
  const call = comment(paul, 'Look!', { mentions: [ann.email] });
  const added = [{ assignee: ann.id, comments: [] }, { comments: [call] }].map((more, at) => {
    const row = { share_id: share, record_id: `m1loud${at}`, kind: 'task', data: { ...milk, ...more } };
    return paul.ask('POST', `${rest}/shared_records`, row);
  });
  expect((await Promise.all(added)).map(({ status }) => status)).toEqual([201, 403]);
  const link = `#shared?q=${share}`;
  const invited = { type: 'shared', text: 'ann@example.com shared “Groceries” with you', link };
  const toMilk = `${link}&task=t-milk`;
  expect(await bellOf(vera)).toEqual([
    invited,
    { type: 'assigned', text: 'cora assigned you “Milk”', link: toMilk },
  ]);
  expect(await bellOf(paul)).toEqual([
    invited,
    { type: 'mention', text: 'cora mentioned you on “Milk”: full fat', link: toMilk },
  ]);
  expect(await bellOf(cora)).toEqual([invited]);
  const completed = { type: 'completed', text: 'paul marked “Milk” done', link: 'task:t-milk' };
  const news = async () => (await bellOf(ann)).slice(toldBefore);
  expect(await news()).toEqual([completed]);
  await paul.ask('PATCH', memberPath(members.paul ?? ''), { status: 'left' });
  expect(await news()).toEqual([
    completed,
    { type: 'left', text: 'paul@example.com left “Groceries”', link: null },
  ]);
});

test('what the next one of a series takes over is no news, but a new task that is assigned is', async () => {
  const { vera } = people;
  const data = {
    ...{ ...milk, repeat: true, assignee: vera.id },
    comments: [comment(ann, 'Two?', { mentions: [vera.email] })],
  };
  const toldOf = async (id: string, changes: object = {}) => {
    const { length } = await bellOf(vera);
    expect((await mirror(id, { ...data, ...changes })).status).toBe(201);
    return (await bellOf(vera)).slice(length).map(({ type }: { type: string }) => type);
  };
  const first = 'm1abcdefgh';
  const second = nextOccurrenceId({ id: first });
  const third = nextOccurrenceId({ id: second });
  expect(await toldOf(first)).toEqual(['assigned', 'mention']);
  expect(await toldOf(second)).toEqual([]);
  const more = [...data.comments, comment(ann, 'Three!', { mentions: [vera.email] })];
  expect(await toldOf(third, { comments: more })).toEqual(['mention']);
  expect(await toldOf('t-other')).toEqual(['assigned', 'mention']);

  // The next one is there before the first is reopened and assigned.
  const [reopened, next] = ['m2abcdefgh', nextOccurrenceId({ id: 'm2abcdefgh' })];
  const nobodys = { assignee: null, comments: [] };
  const remove = (id: string) => ann.ask('PATCH', recordPath(id), { deleted_at: '2026-03-04T10:00:00.000Z' });
  expect(await toldOf(reopened, nobodys)).toEqual([]);
  expect(await toldOf(next, nobodys)).toEqual([]);
  await remove(next);
  expect(await toldOf(reopened)).toEqual(['assigned', 'mention']);
  expect(await toldOf(next)).toEqual([]);
  // One that is deleted and restored has nothing new either, even if the one before was somebody else's.
  await mirror(reopened, { ...data, ...nobodys });
  await remove(next);
  expect(await toldOf(next)).toEqual([]);

  // Several are skipped before the share has them.
  const afterSkipped = nextOccurrenceId({ id: nextOccurrenceId({ id: nextOccurrenceId({ id: next }) }) });
  expect(await toldOf(afterSkipped)).toEqual([]);
  expect(await toldOf(nextOccurrenceId({ id: afterSkipped }), { comments: more })).toEqual(['mention']);
});

test('people are told only once of a task that is in two shares, or moves from one to the other', async () => {
  const { vera, cora } = people;
  const first = share;
  const view = { ...list, board_kind: 'view', object_id: 'v-1', name: 'Saturday' };
  share = (await ann.ask('POST', `${rest}/shares`, view, written)).body[0].id;
  try {
    await join(vera, 'viewer');
    const data = { ...milk, assignee: vera.id, comments: [comment(ann, 'Two?', { mentions: [vera.email] })] };
    await mirror('t-milk', data);
    const told = await bellOf(vera);
    expect(told.map(({ type }: { type: string }) => type)).toEqual([
      'shared',
      'shared',
      'assigned',
      'mention',
    ]);
    const inFirst = `${rest}/shared_records?share_id=eq.${first}&record_id=eq.t-milk`;
    await ann.ask('PATCH', inFirst, { data });
    expect(await bellOf(vera)).toHaveLength(told.length);

    // Somebody else gives it back to her, which Ann's device then tells the second share.
    const nobodys = { ...data, assignee: null };
    await ann.ask('PATCH', inFirst, { data: nobodys });
    await mirror('t-milk', nobodys);
    await cora.ask('PATCH', inFirst, { data });
    await mirror('t-milk', data);
    const news = async () =>
      (await bellOf(vera)).slice(told.length).map(({ text }: { text: string }) => text);
    expect(await news()).toEqual(['cora assigned you “Milk”']);

    // It leaves the second share, and comes back later. Another one was done before that happened.
    await ann.ask('PATCH', recordPath('t-milk'), { deleted_at: '2026-03-04T10:00:00.000Z' });
    await ann.ask('PATCH', inFirst, { deleted_at: '2026-03-04T10:00:00.000Z' });
    await mirror('t-milk', data);
    await mirror('t-done', { ...milk, assignee: vera.id, status: 'done' });
    expect(await news()).toHaveLength(1);

    // The view is deleted, and its share stays as it was then. What she is given in the list afterwards is news.
    await ann.ask('PATCH', `${rest}/shares?id=eq.${share}`, { meta: { gone: true } });
    for (const now of [data, nobodys, data]) await ann.ask('PATCH', inFirst, { data: now, deleted_at: null });
    expect(await news()).toEqual(['cora assigned you “Milk”', 'ann assigned you “Milk”']);
  } finally {
    await ann.ask('DELETE', `${rest}/shares?id=eq.${share}`);
    share = first;
  }
});

test('whoever is called in a comment learns of it, however late it arrives, and also if the name is added later', async () => {
  const { cora, paul } = people;
  const { length } = await bellOf(paul);
  const weeksAgo = { at: '2026-01-04T10:00:00.000Z', mentions: [paul.email] };
  const late = comment(cora, 'Skimmed', weeksAgo);
  const edited = comment(cora, 'Or oats', { ...weeksAgo, id: 'cm-2', mentions: [] });
  await cora.ask('PATCH', recordPath('t-milk'), { data: { ...milk, comments: [late, edited] } });
  const named = { ...edited, text: 'Or oats, Paul?', mentions: [paul.email] };
  await cora.ask('PATCH', recordPath('t-milk'), { data: { ...milk, comments: [late, named] } });
  await mirror('t-old', { ...milk, comments: [comment(ann, 'Long ago', weeksAgo)] });
  const news = (await bellOf(paul)).slice(length).map(({ text }: { text: string }) => text);
  expect(news).toEqual([
    'cora mentioned you on “Milk”: Skimmed',
    'cora mentioned you on “Milk”: Or oats, Paul?',
  ]);
});

test('e-mails go to those who want them, once, at the request of those who may ask', async () => {
  const { cora, paul, vera, ivo } = people;
  const mailTo = async ({ email }: Visitor) =>
    (await ann.ask('GET', `/outbox.json?to=${email}`)).body
      .filter(({ code }: { code: string | null }) => !code)
      .map(({ subject }: { subject: string }) => subject);
  const ask = async (person: Visitor, request: object) => {
    const { status, body } = await person.ask('POST', '/api/share/email', { shareId: share, ...request });
    return status === 200 ? body.sent : status;
  };
  const invitation = { kind: 'invite', memberId: members.ivo };
  expect(await ask(paul, invitation)).toBe(403);
  expect([await ask(cora, invitation), await ask(cora, invitation)]).toEqual([true, false]);
  expect(await mailTo(ivo)).toEqual(['ann@example.com wants to share “Groceries” with you']);

  // Taking an invitation back and sending it again does not start a new count.
  const { mallory } = people;
  const sent: boolean[] = [];
  for (let time = 0; time < 7; time++) {
    const memberId = await invite(mallory, 'viewer');
    sent.push(await ask(ann, { kind: 'invite', memberId }));
    await ann.ask('DELETE', memberPath(memberId));
  }
  expect(sent).toEqual([true, true, true, true, true, false, false]);
  expect(await mailTo(mallory)).toHaveLength(5);
  // What a co-owner sends does not count towards the limit of the owner.
  const asked = { share_id: share, email: mallory.email, role: 'viewer' };
  const byCora = await cora.ask('POST', `${rest}/share_members`, asked, written);
  expect(await ask(cora, { kind: 'invite', memberId: byCora.body[0].id })).toBe(true);

  for (const person of [ann, paul, vera]) {
    const wishes = { email_assigned: person === vera, email_mention: true };
    await person.ask('POST', `${rest}/notify_prefs?on_conflict=user_id`, wishes);
  }
  const assigned = { kind: 'assigned', recordId: 't-milk' };
  for (const { id } of [paul, vera]) await mirror('t-milk', { ...milk, assignee: id });
  const comments = [comment(ann, 'full fat', { mentions: [paul.email] })];
  await mirror('t-milk', { ...milk, assignee: vera.id, comments });
  expect(await ask(ivo, assigned)).toBe(403);
  expect([await ask(ann, assigned), await ask(ann, assigned)]).toEqual([true, true]);
  const answer = comment(cora, 'no, oat', { mentions: [ann.email] });
  const data = { ...milk, assignee: vera.id, comments: [...comments, answer] };
  await cora.ask('PATCH', recordPath('t-milk'), { data });
  await ask(cora, assigned);
  expect(await mailTo(ann)).toEqual(['cora mentioned you on “Milk”: no, oat']);
  expect([await mailTo(paul), await mailTo(vera)]).toEqual([
    ['ann mentioned you on “Milk”: full fat'],
    ['ann assigned you “Milk”'],
  ]);
});

test('nobody can find out by an invitation who has an account and wants no such e-mails', async () => {
  const olga = await Visitor.arrive(standIn, 'olga@example.com');
  await olga.ask('POST', `${rest}/notify_prefs`, { email_shared: false });
  const answersFor = async (email: string) => {
    const row = { share_id: share, email, role: 'viewer' };
    const [{ id: memberId }] = (await ann.ask('POST', `${rest}/share_members`, row, written)).body;
    const send = () => ann.ask('POST', '/api/share/email', { kind: 'invite', shareId: share, memberId });
    const answers = [(await send()).body, (await send()).body];
    const [{ emailed_at: at }] = (await ann.ask('GET', memberPath(memberId))).body;
    return [...answers, typeof at];
  };
  expect(await answersFor(olga.email)).toEqual(await answersFor('nobody@example.com'));
  const mails = (await ann.ask('GET', `/outbox.json?to=${olga.email}`)).body;
  expect(mails.filter(({ code }: { code: string | null }) => !code)).toEqual([]);
});
