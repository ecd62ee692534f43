import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { newSharer, openSharer, type Sharer } from '#kit/sharers.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { sharedInSpace } from '#plan/lists/spaces.ts';
import type { MemberRole } from '#plan/sharing/rights.ts';
import type { SharedTask } from '#plan/sharing/share-state.ts';

let ann: Sharer;
let bob: Sharer;
/** Ann's list, which Bob has joined. */
let shareId: string;

const lanes = [
  { id: 'ln-done', name: 'Done', order: 2, done: true as const },
  { id: 'ln-do', name: 'Do', order: 0 },
  { id: 'ln-today', name: 'Today', order: 1, rule: 'today' },
  { id: 'ln-late', name: 'Late', order: 3, rule: 'overdue' },
];

beforeEach(async () => {
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Trip', { lanes })],
    tasks: [makeTask('Tickets', { listId: 'l-trip', laneId: 'ln-do' })],
  });
  [ann, bob] = await Promise.all([newSharer(standIn, 'ann', store), newSharer(standIn, 'bob')]);
  const share = await ann.engine.shareBoard('list', 'l-trip', 'Trip');
  shareId = share?.id ?? '';
  await vi.waitFor(() => expect(ann.engine.available).toBe(true));
});

async function join(role: MemberRole): Promise<void> {
  await ann.engine.invite(shareId, `  ${bob.visitor.email.toUpperCase()} `, role);
  await bob.engine.run();
  expect(bob.engine.pending().map(({ name }) => name)).toEqual(['Trip']);
  await bob.engine.respond(shareId, true);
}

const ticketsSeenBy = ({ engine }: Sharer) =>
  engine.recordsOf(shareId).find((record) => record.record_id === 't-tickets')?.data as SharedTask['data'];

test('a list that another device has shared in the meantime is the same share', async () => {
  const phone = openSharer(ann.visitor, ann.store);
  expect((await phone.engine.shareBoard('list', 'l-trip', 'Trip'))?.id).toBe(shareId);
});

test('a share that somebody joins while shares are being read appears only once', async () => {
  await ann.engine.invite(shareId, bob.visitor.email, 'viewer');
  const { rest } = bob.account;
  bob.account.rest = async (...request) => {
    const answer = await rest(...request);
    if (request[1] === 'rpc/my_invitations') {
      await rest('POST', 'rpc/respond_share', { sid: shareId, accept: true });
    }
    return answer;
  };
  await bob.engine.run();
  expect(bob.engine.incoming().map(({ name }) => name)).toEqual(['Trip']);
});

test('an invitation stays when the members were read just before it', async () => {
  const { rest } = ann.account;
  let isInvited = false;
  ann.account.rest = async (...request) => {
    const answer = await rest(...request);
    if (!isInvited && request[0] === 'GET' && request[1].startsWith('share_members')) {
      isInvited = true;
      await ann.engine.invite(shareId, bob.visitor.email, 'viewer');
    }
    return answer;
  };
  await ann.engine.run();
  expect(ann.engine.membersOf(shareId)).toMatchObject([{ email: bob.visitor.email }]);
});

test('an invitation counts even if the answer was lost', async () => {
  for (const times of [1, 2]) {
    standIn.faults.add({ fault: 'lost-answer', at: 'share_members', method: times === 1 ? 'POST' : 'PATCH' });
    await ann.engine.invite(shareId, bob.visitor.email, 'viewer');
    standIn.faults.clear();
    expect(ann.engine.membersOf(shareId)).toMatchObject([{ email: bob.visitor.email, status: 'invited' }]);
    await bob.engine.run();
    expect(await bob.engine.respond(shareId, false)).toBe(true);
    await ann.engine.run();
  }
  standIn.faults.add({ fault: 403, at: 'share_members', method: 'PATCH' });
  await expect(ann.engine.invite(shareId, bob.visitor.email, 'viewer')).rejects.toThrow();
});

test('whoever accepts an invitation that was taken back is told so', async () => {
  const say = vi.fn();
  bob.engine.say = say;
  await join('viewer');
  expect(say).not.toHaveBeenCalled();
  const removeBob = () => ann.engine.removeMember(ann.engine.membersOf(shareId)[0] ?? expect.fail());
  await removeBob();
  await ann.engine.invite(shareId, bob.visitor.email, 'viewer');
  await bob.engine.run();
  await removeBob();
  await bob.engine.respond(shareId, true);
  expect(say.mock.calls).toEqual([['That invitation was taken back.']]);
});

test('who no longer manages a list is told that its people stay, unless they have gone', async () => {
  await join('coowner');
  const eve = await newSharer(standIn, 'eve');
  const role = 'participant';
  await ann.engine.invite(shareId, eve.visitor.email, role);
  await eve.engine.run();
  await eve.engine.respond(shareId, true);
  await Promise.all([ann.engine.run(), bob.engine.run()]);
  const memberOf = ({ engine }: Sharer, { visitor }: Sharer) =>
    engine.membersOf(shareId).find(({ email }) => email === visitor.email) ?? expect.fail();
  const bobs = memberOf(bob, eve);
  await ann.engine.updateMember(memberOf(ann, bob), { role });

  const refused = { status: 403 };
  await expect(bob.engine.removeMember(bobs)).rejects.toMatchObject(refused);
  await expect(bob.engine.updateMember(bobs, { role: 'viewer' })).rejects.toMatchObject(refused);
  expect(memberOf(bob, eve)).toMatchObject({ role });
  expect(bob.engine.manages(shareId)).toBe(false);

  await ann.engine.removeMember(memberOf(ann, eve));
  await bob.engine.removeMember(bobs);
  expect(bob.engine.membersOf(shareId)).toEqual([]);
});

test('quick changes by one person are all kept, and a failed one reverts only itself', async () => {
  await join('coowner');
  const { engine } = bob;
  await Promise.all([
    engine.editTask(shareId, 't-tickets', { title: 'Train tickets' }),
    engine.editTask(shareId, 't-tickets', { note: 'Two seats' }),
    engine.setDone(shareId, 't-tickets', true),
  ]);
  expect(ticketsSeenBy(bob)).toMatchObject({ title: 'Train tickets', note: 'Two seats', status: 'done' });

  standIn.faults.add({ fault: 403, at: 'shared_records', method: 'PATCH', times: 1 });
  const changes = [
    engine.editTask(shareId, 't-tickets', { title: 'Lost' }),
    engine.editTask(shareId, 't-tickets', { note: 'Three seats' }),
  ];
  expect(ticketsSeenBy(bob)).toMatchObject({ title: 'Lost', note: 'Three seats' });
  await Promise.all(changes);
  expect(ticketsSeenBy(bob)).toMatchObject({ title: 'Train tickets', note: 'Three seats' });
  expect(engine.lastError).toMatch('403');
});

test('whoever arranges a list leaves what others have arranged there at the same time', async () => {
  await join('coowner');
  const [eve, may] = [
    { id: 'eve', name: 'Eve' },
    { id: 'may', name: 'May' },
  ];
  await ann.engine.setAssignees(shareId, [eve]);
  await bob.engine.run();
  await ann.engine.setAssignees(shareId, []);
  await ann.engine.setLook(shareId, { look: { group: 'due' } });
  // Bob's device doesn't know of that yet.
  await bob.engine.offerAssignee(shareId, may);
  await bob.engine.setLook(shareId, { look: { sort: 'title' } });
  const { assignees, look } = bob.engine.share(shareId)?.meta ?? {};
  expect([assignees, look]).toMatchObject([[may], { group: 'due', sort: 'title' }]);
});

test('a text is there once and whole if one of its states is refused while somebody is typing', async () => {
  await join('coowner');
  const states = ['', 'Pack', 'Pack the te', 'Pack the tent'];
  const [first, ...others] = states.slice(1).map((note, before) => {
    return () => bob.engine.editTask(shareId, 't-tickets', { note }, { note: states[before] });
  });
  await first?.();
  standIn.faults.add({ fault: 500, at: 'shared_records', method: 'PATCH', times: 1 });
  expect(await Promise.all(others.map((write) => write()))).toEqual([false, true]);
  expect(ticketsSeenBy(bob).note).toBe('Pack the tent');
});

test('if two people change the same field, the first change is kept, and the other person sees it', async () => {
  await join('coowner');
  ann.store.updateTask('t-tickets', { title: 'Bus tickets' });
  await ann.engine.run();
  await bob.engine.editTask(shareId, 't-tickets', { title: 'Train tickets' });
  expect(ticketsSeenBy(bob).title).toBe('Bus tickets');
});

test('a participant can complete, move and add tasks, and nothing else', async () => {
  await join('participant');
  const { engine } = bob;
  const move = (laneId: string) => engine.moveTask(shareId, 't-tickets', laneId);
  await engine.editTask(shareId, 't-tickets', { title: 'Mine' });
  await engine.deleteTask(shareId, 't-tickets');
  expect(await engine.setLook(shareId, { look: { sort: 'title' } })).toBe(false);
  // Moving a task to the column for today would change its day, which participants can't do.
  expect([await move('ln-today'), await move('ln-late'), await move('ln-none')]).toEqual([
    false,
    false,
    false,
  ]);
  expect(ticketsSeenBy(bob)).toMatchObject({ title: 'Tickets', laneId: 'ln-do', scheduledFor: null });

  expect(await move('ln-done')).toBe(true);
  expect(ticketsSeenBy(bob)).toMatchObject({ status: 'done', laneId: 'ln-do' });
  await engine.setDone(shareId, 't-tickets', false);
  expect(ticketsSeenBy(bob)).toMatchObject({ status: 'open', doneAt: null, laneId: 'ln-do' });

  await engine.addTask(shareId, '  ', null);
  await engine.addTask(shareId, ' Visa ', 'ln-do');
  expect(engine.recordsOf(shareId).map(({ data }) => data.title)).toEqual(['Tickets', 'Visa']);
  standIn.faults.add({ fault: 403, at: 'shared_records', method: 'POST', times: 1 });
  const adding = engine.addTask(shareId, 'Lost', null);
  expect(engine.recordsOf(shareId)).toHaveLength(3);
  await adding;
  expect(engine.recordsOf(shareId)).toHaveLength(2);
});

test('people can be mentioned from the moment when they are invited until they leave', async () => {
  await ann.engine.invite(shareId, bob.visitor.email, 'viewer');
  expect(ann.engine.addressesOn(shareId)).toEqual([bob.visitor.email]);
  await join('viewer');
  expect(bob.engine.addressesOn(shareId)).toEqual([ann.visitor.email]);
  await bob.engine.leave(shareId);
  await ann.engine.run();
  expect(ann.engine.addressesOn(shareId)).toEqual([]);
});

test('a copy has the same columns in order with their tasks, and is one step to undo', async () => {
  await join('viewer');
  for (const title of ['Visa', 'Adapter', 'Books']) ann.store.addTask(title, { listId: 'l-trip' });
  ann.store.toggleTaskDone('t-tickets');
  await ann.engine.run();
  // A later change moves a record to the end of those that are read.
  ann.store.updateTask('t-tickets', { note: 'Two' });
  await ann.engine.run();
  await bob.engine.run();
  const id = bob.engine.copyToMine(shareId);
  const copies = bob.store.lanes('list', id ?? '');
  expect(copies.map(({ name }) => name)).toEqual(['Do', 'Today', 'Done', 'Late']);
  expect(recordById(bob.store.data.lists, id)?.name).toBe('Trip (copy)');
  const tasks = bob.store.data.tasks.filter(({ listId }) => listId === id);
  const inOrder = tasks.toSorted((one, other) => one.order - other.order).map(({ title }) => title);
  expect(inOrder).toEqual(['Tickets', 'Visa', 'Adapter', 'Books']);
  expect(tasks.find(({ title }) => title === 'Tickets')).toMatchObject({
    status: 'done',
    laneId: copies[0]?.id,
  });
  bob.store.undo();
  expect(bob.store.data.tasks.some(({ listId }) => listId === id)).toBe(false);
});

test('somebody who has left can be invited again, and then only has the rights of the new role', async () => {
  await join('participant');
  await ann.engine.run();
  const [member] = ann.engine.membersOf(shareId);
  if (member) await ann.engine.updateMember(member, { perms: { edit: true } });
  await bob.engine.leave(shareId);
  expect([bob.engine.incoming(), bob.engine.recordsOf(shareId)]).toEqual([[], []]);
  await ann.engine.run();
  expect(ann.engine.formerOf(shareId)).toHaveLength(1);

  await join('viewer');
  await ann.engine.run();
  expect(ann.engine.membersOf(shareId)).toMatchObject([{ id: member?.id, role: 'viewer', perms: {} }]);
  expect([bob.engine.can(shareId, 'copy'), bob.engine.can(shareId, 'edit')]).toEqual([true, false]);
  await bob.engine.leave(shareId);
  await ann.engine.run();
  await join('participant');
  expect(bob.engine.can(shareId, 'edit')).toBe(false);
});

test('a share belongs to the space in which it was accepted, until its member leaves', async () => {
  const { store } = bob;
  const work = store.addSpace('Work');
  setCurrentSpace(store.data, work?.id);
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  const seen = () => sharedInSpace(store.data, bob.engine.incoming()).map(({ name }) => name);
  await join('viewer');
  expect(seen()).toEqual(['Trip']);
  setCurrentSpace(store.data, 'personal');
  expect(seen()).toEqual([]);
  await bob.engine.leave(shareId);
  expect(store.deleteSpace(work?.id ?? '')).toBe(0);
});

test('what somebody does on a share is known by its name, also that they have removed somebody, left or ended it', async () => {
  const acting: string[] = [];
  await join('coowner');
  await ann.engine.run();
  for (const { engine } of [ann, bob]) engine.onActing = (name) => acting.push(name);
  const done: (() => Promise<unknown>)[] = [
    () => bob.engine.setDone(shareId, 't-tickets', true),
    () => bob.engine.setLook(shareId, { look: { shape: 'list' } }),
    () => bob.engine.leave(shareId),
    async () => ann.engine.removeMember(ann.engine.membersOf(shareId)[0] ?? expect.fail()),
    () => ann.engine.unshare(shareId),
  ];
  for (const act of done) expect([await act().then(() => acting.splice(0)), act]).toEqual([['Trip'], act]);
});

test('when a share ends, tasks stay assigned only to people whom the owner knows from elsewhere', async () => {
  await join('participant');
  const own = ann.store.addAssignee('Plumber');
  for (const [title, assignee] of [
    ['Hers', ann.visitor.id],
    ['His', bob.visitor.id],
    ['Own', `ca:${own}`],
    ['Shared', 'ca:other'],
  ] as const) {
    ann.store.addTask(title, { listId: 'l-trip', assignee });
  }
  await ann.engine.unshare(shareId);
  const assigned = ann.store.data.tasks.filter((task) => task.assignee).map(({ title }) => title);
  expect(assigned.sort()).toEqual(['Hers', 'Own']);
  await bob.engine.run();
  expect([ann.engine.owned(), bob.engine.incoming()]).toEqual([[], []]);
});

test('a backend without sharing is distinguished from one that can’t be reached', async () => {
  standIn.faults.add({ fault: 503, at: 'claim_shares' });
  await ann.engine.run();
  expect([ann.engine.available, ann.engine.lastError]).toEqual([true, expect.stringMatching('503')]);
  standIn.faults.clear();
  standIn.faults.add({ fault: 404, at: 'claim_shares' });
  await ann.engine.run();
  expect([ann.engine.available, ann.engine.tablesMissing]).toEqual([false, true]);
  standIn.faults.clear();
  // Older backends don't have the setting for product news.
  standIn.faults.add({ fault: 400, at: 'email_updates' });
  await ann.engine.run();
  expect([ann.engine.available, ann.engine.productEmails()]).toEqual([true, null]);
});

test('however often a sync is requested while one is running, only one more follows', async () => {
  const { engine, account } = openSharer(ann.visitor);
  const asked = vi.spyOn(account, 'rest');
  const passes = () => asked.mock.calls.filter(([, path]) => path === 'rpc/claim_shares').length;
  await Promise.all([engine.run(), engine.run(), engine.run(), engine.run()]);
  expect(passes()).toBe(1);
  await vi.waitFor(() => expect(passes()).toBe(2));
  await new Promise((done) => setTimeout(done, 700));
  expect(passes()).toBe(2);
});
