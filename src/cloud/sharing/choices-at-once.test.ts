import { expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { makeList, makeNote, makeTask } from '#kit/plans.ts';
import { newSharer, openSharer, passes, type Sharer } from '#kit/sharers.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import { recordPath } from './record-operations.ts';

/**
 * The ids follow the order: `ln-0` is To do, `ln-1` is Doing and `ln-2` is Waiting, which is why
 * `ln-1` is expected as “in Doing”.
 */
const lanes = ['To do', 'Doing', 'Waiting'].map((name, order) => ({ id: `ln-${order}`, name, order }));

/** A list of Ann's with one task, on which Ben, who has a phone too, and Cleo are co-owners. */
async function shareList() {
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Home', { lanes })],
    tasks: [makeTask('Milk', { listId: 'l-home', laneId: 'ln-0' })],
  });
  const ann = await newSharer(standIn, 'ann', store);
  const [ben, cleo] = await Promise.all([newSharer(standIn, 'ben'), newSharer(standIn, 'cleo')]);
  const { id = '' } = (await ann.engine.shareBoard('list', 'l-home', 'Home')) ?? {};
  for (const { engine, visitor } of [ben, cleo]) {
    await ann.engine.invite(id, visitor.email, 'coowner');
    await engine.run();
    await engine.respond(id, true);
  }
  // This is a second engine for the same person, so the account sees what it does as Ben's.
  const phone = openSharer(ben.visitor);
  await passes(ann, ben, phone, cleo);
  return { ann, ben, phone, cleo, id };
}

/** What a person is told from now on, by itself or with words that they get back. */
function listen({ engine }: Sharer): Set<string> {
  // A set keeps the same words once, so these tests don't notice if somebody is told something
  // twice.
  const told = new Set<string>();
  engine.say = (text) => told.add(text);
  engine.onRefused = (_, reason) => reason && told.add(reason);
  return told;
}

// Each row has the field in words, Ben's choice, which holds, the choice of the others, the name
// in the message and the state it reports. The name is the one that the person told has chosen:
// with “Oat drink” against “Soy drink”, they read that “Soy drink” is now called “Oat drink”.
// “Fresh Milk” and “Milk for Eve” change different words, yet they are not merged into one title.
test.each([
  ['columns', { laneId: 'ln-1' }, { laneId: 'ln-2' }, 'Milk', 'in Doing'],
  [
    'days',
    { scheduledFor: '2040-05-01' },
    { scheduledFor: '2040-05-02' },
    'Milk',
    'planned for Tue May 1 2040',
  ],
  ['assignees', { assignee: 'ca:as-bob' }, { assignee: 'ca:as-eve' }, 'Milk', 'assigned to Bob'],
  ['names', { title: 'Oat drink' }, { title: 'Soy drink' }, 'Soy drink', 'called “Oat drink”'],
  [
    'words in a name',
    { title: 'Fresh Milk' },
    { title: 'Milk for Eve' },
    'Milk for Eve',
    'called “Fresh Milk”',
  ],
])(
  'if people choose different %s for a task at the same time, one choice holds, and the others are told',
  async (_, first, second, name, state) => {
    const { ann, ben, phone, cleo, id } = await shareList();
    // The message for the assignees names Bob, so he is offered before anybody listens. `as-eve`
    // is only in the choice that loses, and no expected message mentions her.
    await ann.engine.offerAssignee(id, { id: 'as-bob', name: 'Bob' });
    await passes(cleo);
    const told = [ann, ben, phone, cleo].map(listen);
    await ben.engine.editTask(id, 't-milk', first);
    // Nobody else has seen that yet.
    ann.store.updateTask('t-milk', second);
    await Promise.all([phone, cleo].map(({ engine }) => engine.editTask(id, 't-milk', second)));
    // Ann's engine is in this twice, as a mirror can leave something for its next pass, and her
    // plan is compared below.
    await passes(ann, ben, phone, cleo, ann);

    expect(recordById(ann.store.data.tasks, 't-milk')).toMatchObject(first);
    for (const { engine } of [ben, phone, cleo]) {
      // An array has to match in length too, so this also fails if the clash leaves a second
      // record.
      expect(engine.recordsOf(id)).toMatchObject([{ data: first }]);
    }
    const says = `${ben.engine.personName(ben.visitor.id)} has changed “${name}” too. It’s now ${state}.`;
    // Ben knows what he has done on another device.
    expect(told.map((texts) => [...texts])).toEqual([[says], [], [], [says]]);
  },
);

test('whoever has moved a task hears if the owner has moved it on a device that was offline then', async () => {
  const { ann, ben, cleo, id } = await shareList();
  const told = [ben, cleo].map(listen);
  await ben.engine.moveTask(id, 't-milk', 'ln-1');
  await passes(ann, ben, cleo);
  const [record] = ben.engine.recordsOf(id);
  const entry = (name: string, uid: string | null, from: string, to: string) => ({
    ...{ id: `ch-${name}`, at: new Date().toISOString(), by: { name, uid }, field: 'laneId' },
    ...{ what: 'Column', how: 'changed', from, to },
  });
  // Takes the place of Ann's other device: it writes with her account, past the engine and the
  // plan she has here. Apart from column and history, the data stays as Ben had it after his first
  // move.
  const write = async (laneId: string, ...history: object[]) => {
    const data = { ...record?.data, laneId, history };
    await ann.account.rest('PATCH', recordPath(id, 't-milk'), { data });
    await passes(ben, cleo);
    return told.map((texts) => [...texts]);
  };
  const first = entry('ben', ben.engine.me, 'To do', 'Doing');
  // Ann's entry starts from Doing, where Ben had put the task. She moved it on knowing his choice,
  // so nobody is told.
  expect(await write('ln-2', first, entry('ann', ann.engine.me, 'Doing', 'Waiting'))).toEqual([[], []]);
  await ben.engine.moveTask(id, 't-milk', 'ln-1');
  const says = [expect.stringContaining('has changed “Milk” too. It’s now in Waiting.')];
  // The column written is the same as before, but this entry starts from To do: Ann had not seen
  // that Ben moved the task to Doing. He is told, and Cleo, who chose nothing, is not.
  expect(await write('ln-2', first, entry('ann 2', ann.engine.me, 'To do', 'Waiting'))).toEqual([says, []]);
});

test('whoever has chosen something where nothing was chosen before also hears if the owner did so at the same time', async () => {
  const { ann, ben, id } = await shareList();
  const told = listen(ben);
  await ben.engine.editTask(id, 't-milk', { impact: 'high' });
  const [record] = ben.engine.recordsOf(id);
  // Neither entry has a `from`, and both say “set”: Ben set High, and Ann then set Medium as if
  // nothing had been there.
  const history = [ben, ann].map(({ engine }, place) => ({
    ...{ id: `ch-${place}`, at: new Date().toISOString(), by: { name: 'x', uid: engine.me } },
    ...{ field: 'impact', what: 'Impact', how: 'set', to: place ? 'Medium' : 'High' },
  }));
  const data = { ...record?.data, impact: 'medium', history };
  await ann.account.rest('PATCH', recordPath(id, 't-milk'), { data });
  await passes(ben);
  expect([...told]).toEqual([expect.stringContaining('It’s now of medium impact.')]);
});

test('the owner of a notebook is told, too, if somebody else has renamed a page at the same time', async () => {
  const sections = [{ id: 's-1', name: 'All' }];
  const notebook = { id: 'nb-1', name: 'Recipes', sections, order: 0, createdAt: '2026-01-01' };
  const page = { ...makeNote('Soup'), notebookId: 'nb-1', sectionId: 's-1' };
  const ann = await newSharer(standIn, 'ann', makeStore({ notepads: [notebook], notes: [page] }));
  const ben = await newSharer(standIn, 'ben');
  const { id = '' } = (await ann.engine.shareBoard('notebook', 'nb-1', 'Recipes')) ?? {};
  await ann.engine.invite(id, ben.visitor.email, 'coowner');
  await passes(ben);
  await ben.engine.respond(id, true);
  await passes(ann, ben);
  const told = listen(ann);
  await ben.engine.editNote(id, page.id, { title: 'Broth' });
  // This is only in Ann's plan until her next pass, which reads the share before it writes. So
  // Ben's “Broth” replaces “Stew”, and the message names the page by the title she gave it.
  ann.store.updateNote(page.id, { title: 'Stew' });
  await passes(ann);
  expect(recordById(ann.store.data.notes, page.id)?.title).toBe('Broth');
  expect([...told]).toEqual([expect.stringContaining('has changed “Stew” too. It’s now called “Broth”.')]);
});
