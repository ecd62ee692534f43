/*
 * Connects a made-up AI app with the plan of a person and checks what its key allows, from
 * agreeing to disconnecting. The key comes out of the address to which the person is sent back,
 * and each change is then made with that key. The tests share one server and its accounts, so apps
 * and changes of earlier tests are still listed in later ones.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Visitor } from '#kit/visitor.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

let standIn: RunningStandIn;
let ann: Visitor;
let ben: Visitor;
beforeAll(async () => {
  standIn = await startStandIn();
  ann = await Visitor.arrive(standIn, 'ann@example.com');
  ben = await Visitor.arrive(standIn, 'ben@example.com');
});
afterAll(() => standIn.close());

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');
/**
 * The request names an address to return to, which has a query of its own, and a client id that
 * carries the app's name in encoded form. That is where “Ada” in the lists below comes from.
 */
const ask = encode({ r: 'https://ai.example/back?state=7', c: `c_${encode({ n: 'Ada' })}` });
/**
 * The body comes last, so a test can replace the valid request with a broken one.
 */
const answer = (person: Visitor, body: object) => person.ask('POST', '/api/oauth/approve', { ask, ...body });

/** Connects the AI app with somebody's plan, and returns its key. */
async function connect(person: Visitor, level: string): Promise<string> {
  const { body } = await answer(person, { allow: true, level, write: level === 'write' });
  return new URL(body.redirect).searchParams.get('code') ?? '';
}

/**
 * Ann's visitor only carries the request. Whose plan is changed, and whether that is allowed,
 * follows from the key.
 */
const change = (key: string, record: object, kind = 'task') =>
  ann.ask('POST', '/stand-in/ai-app', { key, kind, record });

test('an AI app gets a key only if the person agrees', async () => {
  const { body } = await answer(ann, { allow: false, level: 'write' });
  // The app's own state has to survive beside the error, because the app recognises its request by
  // it.
  expect(body.redirect).toBe('https://ai.example/back?state=7&error=access_denied');
  // In this order: somebody who is not signed in, a level that does not exist, an address that is
  // a script, and a request that is not text. None of them may leave an app behind.
  const refused = [
    await answer(new Visitor(standIn, ann.email), { allow: true, level: 'read' }),
    await answer(ann, { allow: true, level: 'delete' }),
    await answer(ann, { ask: encode({ r: 'javascript:alert(1)' }), allow: true, level: 'read' }),
    await answer(ann, { ask: 7, allow: true, level: 'read' }),
  ];
  expect(refused.map(({ status }) => status)).toEqual([401, 400, 400, 400]);
  expect((await ann.call('agent_list')).body).toEqual([]);

  await connect(ann, 'create');
  const [app] = (await ann.call('agent_list')).body;
  expect(app).toEqual({
    id: expect.any(String),
    client_name: 'Ada',
    redirect_host: 'ai.example',
    created_at: expect.any(String),
    last_used_at: null,
    scope: 'create',
    kinds: null,
  });
  await ann.call('agent_revoke', { p_id: app.id, p_on: false });
});

test('an AI app can do what it was allowed to, until it is disconnected, and its changes are listed', async () => {
  const tasks = [{ id: 't-1', title: 'Milk', order: 3 }];
  await ann.ask('POST', '/rest/v1/orvane_store', { rev: 4, doc: { tasks }, device: 'd' });
  const key = await connect(ann, 'create');
  const [{ id }] = (await ann.call('agent_list')).body;
  // Sends one record that is new at first and one that is in the plan from the start. With the
  // level “create” the first is added and the second refused. In the second round t-2 exists too,
  // so both are changes and need “write”.
  const statuses = async () => [
    (await change(key, { id: 't-2', title: 'Bread' })).status,
    (await change(key, { id: 't-1', title: 'Oat milk' })).status,
  ];
  expect(await statuses()).toEqual([200, 403]);
  const kinds = { tasks: 'write' };
  expect((await ann.call('agent_set_access', { p_id: id, p_scope: 'custom', p_kinds: kinds })).body).toBe(
    true,
  );
  expect(await statuses()).toEqual([200, 200]);
  // The custom access names only tasks, so everything else is closed to the app.
  expect((await change(key, { id: 'g-1', name: 'Run' }, 'goal')).status).toBe(403);
  await ann.call('agent_revoke', { p_id: id, p_on: false });
  expect(await statuses()).toEqual([401, 401]);
  expect((await ann.call('agent_list')).body).toEqual([]);
  // Connecting again brings back the same app with the access it had, not a new one.
  await ann.call('agent_revoke', { p_id: id, p_on: true });
  expect((await ann.call('agent_list')).body).toMatchObject([
    { id, kinds, last_used_at: expect.any(String) },
  ]);

  // The plan started at rev 4 and three changes got through, one in the first round and two in the
  // second, which makes 7. The refused ones must not count.
  const [plan] = (await ann.ask('GET', '/rest/v1/orvane_store?select=rev,doc')).body;
  expect(plan).toMatchObject({
    rev: 7,
    doc: { tasks: [{ title: 'Bread' }, { title: 'Oat milk', order: 3 }] },
  });
  const { body: changes } = await ann.call('agent_activity_list', { p_limit: 2 });
  // The newest change comes first. What undoes it holds the task as it was, with the title “Milk”.
  expect(changes).toMatchObject([
    { summary: 'Changed “Oat milk”', client_name: 'Ada', undone_at: null, undo: { before: { tasks } } },
    { summary: 'Changed “Bread”' },
  ]);
  expect((await ann.call('agent_activity_undone', { p_id: changes[0].id })).body).toBe(true);
  const [undone] = (await ann.call('agent_activity_list', { p_limit: 1 })).body;
  expect(undone.undone_at).toEqual(expect.any(String));
});

test('nobody sees or changes the AI apps of others, or grants one a level that does not exist', async () => {
  const key = await connect(ann, 'write');
  await change(key, { id: 't-3', title: 'Secret' });
  const { body: apps } = await ann.call('agent_list');
  const { body: changes } = await ann.call('agent_activity_list', { p_limit: 20 });
  const p_id = apps[0].id;
  const access = { p_id, p_scope: 'read', p_kinds: null };
  // Ben has an account of his own, while the other visitor uses Ann's address without signing in.
  for (const person of [ben, new Visitor(standIn, ann.email)]) {
    const answers = [
      await person.call('agent_list'),
      await person.call('agent_activity_list', { p_limit: 20 }),
      await person.call('agent_set_access', access),
      await person.call('agent_revoke', { p_id, p_on: false }),
      await person.call('agent_activity_undone', { p_id: changes[0].id }),
      await person.ask('GET', '/rest/v1/ai_apps'),
      await person.ask('GET', '/rest/v1/ai_app_changes'),
    ];
    const given = answers.filter(({ status }) => status === 200).map(({ body }) => body);
    // Ben gets empty lists, and false for each attempt to change something, which does not tell
    // him whether the id exists. The two tables themselves give an answer to neither of them.
    expect(given).toEqual(person === ben ? [[], [], false, false, false] : []);
  }
  // Wrong in turn: an unknown level, custom access without kinds, a kind with an unknown level, a
  // list instead of an object, and kinds beside a level that is not custom.
  for (const [p_scope, p_kinds] of [
    ['delete', null],
    ['custom', null],
    ['custom', { tasks: 'delete' }],
    ['custom', ['write']],
    ['read', { tasks: 'write' }],
  ]) {
    expect((await ann.call('agent_set_access', { p_id, p_scope, p_kinds })).status).toBe(400);
  }
  // Compared with what was read before the attempts, so a refusal that had still changed something
  // would show.
  expect((await ann.call('agent_list')).body).toEqual(apps);
  expect((await ann.call('agent_activity_list', { p_limit: 20 })).body).toEqual(changes);
});
