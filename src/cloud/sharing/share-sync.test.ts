import { beforeEach, expect, test, vi } from 'vitest';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { setClockCheck } from '#foundation/known-clock.ts';
import { recordById } from '#foundation/records.ts';
import { makeList, makeNote, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import { newSharer, openSharer, passes, type Sharer } from '#kit/sharers.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import { mergeCommentLists } from '#plan/changes/comments.ts';
import { noteHtml } from '#plan/notes/markup.ts';
import type { MemberRole } from '#plan/sharing/rights.ts';
import type { Share, SharedKind, SharedTask } from '#plan/sharing/share-state.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { ShareEngine } from './share-engine.ts';
import { readWhole } from './share-sync.ts';
import { applyToPlan } from './shared-to-plan.ts';

/** Ann shares something from her laptop, and Bob joins. */
let ann: Sharer;
let bob: Sharer;

beforeEach(async () => {
  // Every device syncs only when a test says so, however long the test takes.
  vi.spyOn(ShareEngine.prototype, 'schedule').mockReturnValue();
  const lanes = [
    { id: 'ln-do', name: 'Do', order: 0 },
    { id: 'ln-done', name: 'Done', order: 1, done: true as const },
  ];
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Trip', { lanes })],
    tasks: [makeTask('Tickets', { listId: 'l-trip', laneId: 'ln-do' }), makeTask('Private')],
  });
  [ann, bob] = await Promise.all([newSharer(standIn, 'ann', store), newSharer(standIn, 'bob')]);
});

/** Shares something of Ann's, and lets Bob join. */
async function share(role: MemberRole, kind: SharedKind = 'list', id = 'l-trip'): Promise<Share> {
  const made = (await ann.engine.shareBoard(kind, id, 'Shared')) as Share;
  await ann.engine.invite(made.id, bob.visitor.email, role);
  await passes(ann, bob);
  await bob.engine.respond(made.id, true);
  await passes(ann);
  return made;
}

/** Copies the plan from one of Ann's devices to another, as syncing does. */
function bringPlan(from: Sharer, to: Sharer): void {
  to.store.takeOver(JSON.parse(JSON.stringify(from.store.data)));
}

const taskOf = ({ store }: Sharer, id: string) => recordById(store.data.tasks, id);
const seenBy = ({ engine }: Sharer, { id }: Share) =>
  Object.fromEntries(
    engine.recordsOf(id).map((record) => [record.record_id, record.data as SharedTask['data']]),
  );

test('changes by a member come into the owner’s plan under their name, and are merged with the owner’s changes', async () => {
  const { id } = await share('coowner');
  await bob.engine.setDone(id, 't-tickets', true);
  await bob.engine.editTask(id, 't-tickets', { deadline: '2026-05-01' });
  await bob.engine.addTask(id, 'Visa', 'ln-do');
  ann.store.updateTask('t-tickets', { title: 'Train tickets' });
  await passes(ann, bob);

  expect(taskOf(ann, 't-tickets')).toMatchObject({
    title: 'Train tickets',
    status: 'done',
    laneId: 'ln-do',
    deadline: '2026-05-01',
  });
  expect(taskOf(ann, 't-tickets')?.history?.some(({ by }) => by.uid === bob.visitor.id)).toBe(true);
  const visa = ann.store.data.tasks.find(({ title }) => title === 'Visa');
  expect(visa).toMatchObject({ listId: 'l-trip', laneId: 'ln-do' });
  expect(seenBy(bob, { id } as Share)).toMatchObject({ 't-tickets': { title: 'Train tickets' } });
  expect(seenBy(bob, { id } as Share)).not.toHaveProperty('t-private');
});

test('a task that a member has ticked while the owner was away goes on from the day of the tick', async () => {
  const made = await share('coowner');
  const [record] = bob.engine.recordsOf(made.id) as SharedTask[];
  if (!record) throw new Error('Nothing is shared.');
  const [planned, ticked, next] = [-12, -10, -7].map((days) => addDays(todayKey(), days));
  ann.store.scheduleTask('t-tickets', planned ?? null);
  ann.store.setTaskRepeat('t-tickets', { unit: 'day', n: 3, from: 'completed' });
  const doneAt = `${ticked}T12:00:00.000Z`;
  const data = { ...record.data, status: 'done', doneAt } as const;
  applyToPlan(ann.engine, made, { ...record, data, updated_by: bob.visitor.id }, record.data);
  expect(taskOf(ann, 't-tickets')).toMatchObject({ status: 'done', doneAt });
  expect(ann.store.data.tasks.at(-1)).toMatchObject({ title: 'Tickets', status: 'open', scheduledFor: next });
});

test.each([-1, 3])(
  'a repeating task that a member ticks while the owner moves it by %i days is done for the day that it had',
  async (days) => {
    const [day, next] = [1, 2].map((ahead) => addDays(todayKey(), ahead)) as [DayKey, DayKey];
    ann.store.scheduleTask('t-tickets', day);
    ann.store.setTaskRepeat('t-tickets', { unit: 'day', n: 1, from: 'scheduled' });
    const { id } = await share('coowner');
    ann.store.moveToDay(['t-tickets'], addDays(day, days));
    await bob.engine.setDone(id, 't-tickets', true);
    await passes(ann, bob, ann);
    const tickets = ann.store.data.tasks.filter(({ title }) => title === 'Tickets');
    expect(tickets).toMatchObject([
      { status: 'done', scheduledFor: day },
      { status: 'open', scheduledFor: next },
    ]);
    expect(Object.values(seenBy(bob, { id } as Share)).map((task) => task.scheduledFor)).toEqual([day, next]);
  },
);

test.each<[what: string, press: (store: PlanStore) => void, isTicked: boolean, says: string[]]>([
  [
    'told if it was moved',
    (store) => store.moveToDay(['t-tickets'], addDays(todayKey(), 1)),
    false,
    [expect.stringMatching(/has changed “Tickets” too. It’s now planned for/)],
  ],
  [
    'told if it has no day any more',
    (store) => store.moveToDay(['t-tickets'], null),
    false,
    [expect.stringMatching(/has changed “Tickets” too. It’s now without a day/)],
  ],
  [
    'told nothing if it is done for another day',
    (store) => {
      store.moveToDay(['t-tickets'], addDays(todayKey(), 4));
      store.toggleTaskDone('t-tickets');
    },
    true,
    [],
  ],
])(
  'a member who ticks a repeating task that the owner has changed is %s',
  async (_, press, isTicked, says) => {
    ann.store.scheduleTask('t-tickets', todayKey());
    ann.store.setTaskRepeat('t-tickets', { unit: 'day', n: 1, from: 'scheduled' });
    const { id } = await share('participant');
    press(ann.store);
    await passes(ann);
    const say = vi.fn();
    bob.engine.say = say;
    expect(await bob.engine.setDone(id, 't-tickets', true)).toBe(isTicked);
    expect(say.mock.calls.flat()).toEqual(says);
    // The next tick is for what they see by then.
    await passes(bob);
    expect(await bob.engine.setDone(id, 't-tickets', true)).toBe(true);
  },
);

test('a repeating task that a member ticks and unticks is there once, though the owner moves it to another time', async () => {
  ann.store.scheduleTask('t-tickets', addDays(todayKey(), 1), '08:00');
  ann.store.setTaskRepeat('t-tickets', { unit: 'day', n: 1, from: 'scheduled' });
  const { id } = await share('participant');
  ann.store.scheduleForDay('t-tickets', addDays(todayKey(), 3), '15:00');
  for (const isDone of [true, false]) {
    await bob.engine.setDone(id, 't-tickets', isDone);
    await passes(ann, bob);
  }
  expect(ann.store.data.tasks.filter(({ title }) => title === 'Tickets')).toHaveLength(1);
});

test('a member can take a change back that the owner’s plan has just taken in', async () => {
  const made = await share('coowner');
  await bob.engine.setDone(made.id, 't-tickets', true);
  await passes(ann);
  await bob.engine.setDone(made.id, 't-tickets', false);
  await bob.engine.editTask(made.id, 't-tickets', { starred: false });
  await passes(ann);
  await bob.engine.editTask(made.id, 't-tickets', { starred: true });
  await passes(ann, bob);
  const asBefore = { status: 'open', laneId: 'ln-do', starred: true };
  expect(taskOf(ann, 't-tickets')).toMatchObject(asBefore);
  expect(seenBy(bob, made)['t-tickets']).toMatchObject(asBefore);
});

test('Ctrl+Z takes back what the owner has done last, not what a member has done since', async () => {
  const made = await share('coowner');
  ann.store.toggleTaskDone('t-private');
  await bob.engine.setDone(made.id, 't-tickets', true);
  await passes(ann);
  ann.store.undo();
  expect(taskOf(ann, 't-private')?.status).toBe('open');
  expect(taskOf(ann, 't-tickets')?.status).toBe('done');
});

test('a task that a member has deleted is released, and stays if the owner restores it', async () => {
  const made = await share('coowner');
  await bob.engine.deleteTask(made.id, 't-tickets');
  await passes(ann);
  expect(taskOf(ann, 't-tickets')).toMatchObject({
    status: 'released',
    releasedReason: 'Deleted on a shared list',
  });

  ann.store.updateTask('t-tickets', { status: 'open', releasedAt: null });
  await passes(ann, ann, bob);
  expect(taskOf(ann, 't-tickets')?.status).toBe('open');
  expect(seenBy(bob, made)).toHaveProperty('t-tickets');
});

test('the owner is told who has deleted a task, and the series of a repeating one goes on', async () => {
  const told = vi.fn();
  ann.engine.tellDeleted = told;
  const phone = openSharer(ann.visitor);
  phone.engine.tellDeleted = vi.fn();
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const water = ann.store.addTask('Water', { listId: 'l-trip', scheduledFor: todayKey(), repeat }).id;
  const made = await share('coowner');
  // Ann is offline, and writes in the task that Bob deletes.
  bringPlan(ann, phone);
  await passes(phone);
  await bob.engine.deleteTask(made.id, water);
  await bob.engine.deleteTask(made.id, 't-tickets');
  ann.store.updateTask(water, { note: 'Only the ferns' });
  await passes(ann, ann, bob);
  // Ann may be looking at the device that hears of it later. A new one says nothing of what was deleted before.
  const tablet = openSharer(ann.visitor);
  tablet.engine.tellDeleted = vi.fn();
  for (const device of [phone, tablet]) {
    bringPlan(ann, device);
    await passes(device, device);
  }
  const says = [bob.visitor.email.split('@')[0], [water, 't-tickets']];
  for (const tell of [told, phone.engine.tellDeleted]) expect(tell).toHaveBeenCalledExactlyOnceWith(...says);
  expect(tablet.engine.tellDeleted).not.toHaveBeenCalled();
  const days = () =>
    ann.store.data.tasks
      .filter(({ title }) => title === 'Water')
      .map(({ status, scheduledFor, note }) => [status, scheduledFor, note])
      .sort();
  const [today, tomorrow] = [todayKey(), addDays(todayKey(), 1)];
  const note = 'Only the ferns';
  expect(days()).toEqual([
    ['open', tomorrow, note],
    ['released', today, note],
  ]);
  expect(Object.values(seenBy(bob, made))).toMatchObject([{ title: 'Water', scheduledFor: tomorrow }]);

  ann.store.returnSharedTask(water);
  await passes(ann, bob);
  expect(days()).toEqual([['open', today, note]]);
  expect(Object.values(seenBy(bob, made))).toMatchObject([{ title: 'Water', scheduledFor: today }]);

  await bob.engine.deleteTask(made.id, water);
  await passes(ann, ann, bob);
  const [next = ''] = Object.keys(seenBy(bob, made));
  await bob.engine.editTask(made.id, next, { starred: true });
  await passes(ann);
  ann.store.returnSharedTask(water);
  expect(days().map(([status, day]) => [status, day])).toEqual([
    ['open', today],
    ['open', tomorrow],
  ]);
});

test('a member of one share can’t access records of another by their ids', async () => {
  const trip = await share('coowner');
  await bob.engine.addTask(trip.id, 'Visa', 'ln-do');
  await passes(ann, bob);
  const { id = '' } = ann.store.data.tasks.find(({ title }) => title === 'Visa') ?? {};
  const { id: listId } = ann.store.addList('Garden');
  const garden = await share('coowner', 'list', listId);
  for (const member of ann.engine.membersOf(trip.id)) await ann.engine.removeMember(member);
  ann.store.releaseSharedTask(id);

  const data = { title: 'Mine', status: 'open', laneId: null, order: 1 };
  const record = { share_id: garden.id, record_id: id, kind: 'task', data };
  const path = `/rest/v1/shared_records?share_id=eq.${garden.id}&record_id=eq.${id}`;
  await bob.visitor.ask('POST', '/rest/v1/shared_records', record);
  for (const deleted_at of [new Date().toISOString(), null])
    await bob.visitor.ask('PATCH', path, { deleted_at });
  await passes(ann, ann);
  expect(taskOf(ann, id)).toMatchObject({ title: 'Visa', status: 'released', listId: 'l-trip' });
});

test('text that somebody wrote on a deleted record, or without the right to change it, is returned to them', async () => {
  const { id } = await share('coowner');
  const refused = vi.fn();
  bob.engine.onRefused = refused;
  const given = () => refused.mock.calls.splice(0).map(([{ change }, reason]) => [change.data, reason]);
  ann.store.deleteTask('t-tickets');
  await passes(ann, bob);
  await bob.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  expect(given()).toEqual([
    [{ note: 'Two seats' }, expect.stringMatching(/^ann-\d+ has deleted “Tickets”\.$/)],
  ]);
  ann.store.undo();
  await passes(ann, bob);
  const [member] = ann.engine.membersOf(id);
  if (member) await ann.engine.updateMember(member, { role: 'viewer', perms: {} });
  // Bob doesn't know about that yet.
  await bob.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  expect(given()).toEqual([[{ note: 'Two seats' }, 'You can’t do that here any more.']]);
  await passes(bob);
  await bob.engine.addTask(id, 'Visa', null);
  await bob.engine.addNote(id, 'Hotels', null);
  const reason = 'You can only view this now.';
  expect(given()).toEqual([
    [{ title: 'Visa' }, reason],
    [{ title: 'Hotels' }, reason],
  ]);
});

test('a task that the owner deletes while a member writes on it comes back with the new text, and stays', async () => {
  const made = await share('coowner');
  const refused = vi.fn();
  bob.engine.onRefused = refused;
  await bob.engine.editTask(made.id, 't-tickets', { title: 'Train tickets' });
  ann.store.deleteTask('t-tickets');
  await passes(ann, ann);
  // Bob doesn't know about the deletion yet.
  await bob.engine.editTask(made.id, 't-tickets', { note: 'Two seats' });
  expect(refused).toHaveBeenCalledWith(
    expect.objectContaining({ change: { data: { note: 'Two seats' } } }),
    expect.stringContaining('has deleted “Train tickets”.'),
  );
  ann.store.undo();
  await passes(ann, ann, bob);
  expect(taskOf(ann, 't-tickets')).toMatchObject({ status: 'open', title: 'Train tickets' });
  expect(seenBy(bob, made)['t-tickets']?.title).toBe('Train tickets');
});

test('what a member has written stays in a task or page that the owner has just put elsewhere', async () => {
  const made = await share('coowner');
  const note = 'Two seats';
  await bob.engine.editTask(made.id, 't-tickets', { note, laneId: 'ln-done' });
  ann.store.updateTask('t-tickets', { listId: 'l-inbox', laneId: null });
  await passes(ann, bob);
  expect(taskOf(ann, 't-tickets')).toMatchObject({ note, listId: 'l-inbox', laneId: null });
  expect(seenBy(bob, made)).toEqual({});

  const hotel = ann.store.addTask('Hotel', { listId: 'l-trip' }).id;
  await passes(ann, bob);
  await bob.engine.editTask(made.id, hotel, { note });
  await bob.engine.addTask(made.id, 'Visa', 'ln-do');
  ann.store.deleteList('l-trip', 'l-inbox');
  await passes(ann);
  expect(taskOf(ann, hotel)).toMatchObject({ note, listId: 'l-inbox' });
  expect(ann.store.data.tasks.find(({ title }) => title === 'Visa')?.listId).toBe('l-inbox');

  const [home, other] = ['Home', 'Other'].map((name) => ann.store.addNotepad(name).id);
  const page = ann.store.addNote({ title: 'Plants', body: 'Ficus' }).id;
  ann.store.fileNote(page, home ?? '');
  const book = await share('coowner', 'notebook', home);
  await bob.engine.editNote(book.id, page, { body: 'Ficus and monstera' });
  ann.store.fileNote(page, other ?? '');
  await passes(ann);
  expect(recordById(ann.store.data.notes, page)).toMatchObject({
    body: 'Ficus and monstera',
    notebookId: other,
  });
  await bob.engine.addNote(book.id, 'Seeds', null);
  ann.store.deleteNotepad(home ?? '');
  await passes(ann);
  const seeds = ann.store.data.notes.find(({ title }) => title === 'Seeds');
  expect([seeds !== undefined, seeds?.notebookId]).toEqual([true, undefined]);
});

test('what members have added since a backup is still there for everybody after the owner restores it', async () => {
  const made = await share('coowner');
  const log = ann.store.addNotepad('Log').id;
  const book = await share('coowner', 'notebook', log);
  const backup = structuredClone(ann.store.data);
  await bob.engine.addTask(made.id, 'Visa', 'ln-do');
  await bob.engine.addNote(book.id, 'Seeds', null);
  await passes(ann);
  ann.store.addTask('Own', { listId: 'l-trip' });
  ann.store.restorePlan(backup);
  await passes(ann, bob);
  const titles = (of: Share) => Object.values(seenBy(bob, of)).map(({ title }) => title);
  expect(titles(made).sort()).toEqual(['Tickets', 'Visa']);
  expect(titles(book)).toEqual(['Seeds']);
  expect(ann.store.data.tasks.map(({ title }) => title).sort()).toEqual(['Private', 'Tickets', 'Visa']);
});

test('what a member has written last is in the plan when the owner ends the share', async () => {
  const { id } = await share('coowner');
  await bob.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  await bob.engine.addTask(id, 'Visa', 'ln-do');
  await ann.engine.unshare(id);
  expect(taskOf(ann, 't-tickets')?.note).toBe('Two seats');
  expect(ann.store.data.tasks.map(({ title }) => title)).toContain('Visa');
  expect(ann.engine.owned()).toEqual([]);
});

test('a comment by a member reaches the owner’s other devices', async () => {
  const { id } = await share('coowner');
  const by = {
    uid: bob.visitor.id,
    email: bob.visitor.email,
    name: bob.visitor.email.split('@', 1)[0] ?? '',
  };
  const comment = { id: 'cm-1', at: '2026-03-03T08:00:00.000Z', by, text: 'Which train?' };
  await bob.engine.editTask(id, 't-tickets', { comments: [comment] });
  const noteEdit = vi.fn();
  ann.store.subscribe(noteEdit);
  await passes(ann);
  expect(taskOf(ann, 't-tickets')?.comments).toEqual([comment]);
  // The plan is only synced after edits that are reported.
  expect(noteEdit).toHaveBeenCalled();
});

test('a change on one of the owner’s devices is neither deleted nor reverted by another with an older plan', async () => {
  const made = await share('viewer');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);

  const { id: newId } = ann.store.addTask('Hotel', { listId: 'l-trip' });
  await passes(ann, phone, phone, bob);
  expect(seenBy(bob, made)).toHaveProperty(newId);

  // The phone has the latest title before it reads the share, where it finds the previous one.
  ann.store.updateTask('t-tickets', { title: 'Train tickets' });
  await passes(ann);
  bringPlan(ann, phone);
  phone.store.updateTask('t-tickets', { title: 'Night train' });
  await passes(phone, phone, bob);
  expect(taskOf(phone, 't-tickets')?.title).toBe('Night train');
  expect(seenBy(bob, made)['t-tickets']?.title).toBe('Night train');

  // The laptop releases a task, and the phone continues from that plan.
  bringPlan(phone, ann);
  ann.store.updateTask(newId, { listId: 'l-inbox' });
  await passes(ann, phone);
  expect(taskOf(phone, newId)?.status).toBe('open');
  bringPlan(ann, phone);
  await passes(phone, bob);
  expect(taskOf(phone, newId)).toMatchObject({ status: 'open', listId: 'l-inbox' });
  expect(seenBy(bob, made)).not.toHaveProperty(newId);
});

test('a device that gets a member’s change with the plan doesn’t apply it a second time', async () => {
  const { id } = await share('coowner');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  await bob.engine.editTask(id, 't-tickets', { title: 'Bus tickets' });
  // The laptop takes it in and then loses its connection.
  standIn.faults.add({ fault: 503, at: 'shared_records', method: 'PATCH', times: 1 });
  await passes(ann);
  expect(taskOf(ann, 't-tickets')?.title).toBe('Bus tickets');
  bringPlan(ann, phone);
  phone.store.updateTask('t-tickets', { title: 'Night train' });
  await passes(phone, phone, bob);
  expect(taskOf(phone, 't-tickets')?.title).toBe('Night train');
  expect(seenBy(bob, { id } as Share)['t-tickets']?.title).toBe('Night train');
});

test('a member’s change that two of the owner’s devices take in at the same time is in the history once', async () => {
  const { id } = await share('coowner');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  await bob.engine.editTask(id, 't-tickets', { deadline: '2026-05-01' });
  await passes(ann, phone);
  const [mine, theirs] = [ann, phone].map((device) => taskOf(device, 't-tickets')?.history);
  const told = mergeCommentLists(mine, theirs)?.filter(({ field }) => field === 'deadline');
  expect(told).toMatchObject([{ by: { uid: bob.visitor.id } }]);
});

test('what a member has taken back does not return with a device of the owner that had heard of it before', async () => {
  const { id } = await share('coowner');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  const base = structuredClone(ann.store.data);
  const deadlines = () =>
    [
      mergeFromBase(base, ann.store.data, phone.store.data),
      mergeFromBase(base, phone.store.data, ann.store.data),
    ].map(({ tasks }) => recordById(tasks, 't-tickets')?.deadline ?? null);
  await bob.engine.editTask(id, 't-tickets', { deadline: '2026-05-01' });
  await passes(ann);
  await bob.engine.editTask(id, 't-tickets', { deadline: null });
  await passes(phone);
  expect(deadlines()).toEqual([null, null]);
  // What the owner chooses after that holds.
  ann.store.updateTask('t-tickets', { deadline: '2026-05-02' });
  expect(deadlines()).toEqual(['2026-05-02', '2026-05-02']);
});

test('simultaneous changes by the owner and a member are both kept, even if the device hasn’t read the share yet', async () => {
  const made = await share('coowner');
  const [record] = bob.engine.recordsOf(made.id) as SharedTask[];
  if (!record) throw new Error('Nothing is shared.');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  const hear = (note: string) => {
    const row = { ...record, data: { ...record.data, note }, updated_by: bob.visitor.id };
    applyToPlan(phone.engine, made, row, undefined, (field) => field === 'note');
    return taskOf(phone, 't-tickets')?.note;
  };
  expect(hear('Window seats')).toBe('Window seats');
  // Bob was the last to write there.
  expect(hear('Aisle seats')).toBe('Aisle seats');
  phone.store.updateTask('t-tickets', { note: 'For two' });
  expect(hear('Aisle seats')).toBe('Aisle seats\nFor two');
});

test('if the owner deletes a task on one device and restores it on another, a member’s earlier change is still there', async () => {
  const made = await share('coowner');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  await bob.engine.editTask(made.id, 't-tickets', { title: 'Night train' });
  ann.store.deleteTask('t-tickets');
  await passes(ann, phone, phone);
  expect(taskOf(phone, 't-tickets')?.title).toBe('Night train');
});

test.each(['after', 'before'])(
  'a member’s change to a deleted task is still there when another of the owner’s devices restores it %s others know about the deletion',
  async (when) => {
    const made = await share('coowner');
    const phone = openSharer(ann.visitor);
    bringPlan(ann, phone);
    await bob.engine.editTask(made.id, 't-tickets', { note: 'Window seats' });
    await passes(ann);
    ann.store.deleteTask('t-tickets');
    if (when === 'after') await passes(ann, bob);
    // The phone doesn't know about either yet. Changes that are made after a deletion are kept.
    phone.store.updateTask('t-tickets', { note: 'For two' });
    bringPlan(phone, ann);
    await passes(ann, ann, bob);
    const note = 'For two\nWindow seats';
    expect([taskOf(ann, 't-tickets')?.note, seenBy(bob, made)['t-tickets']?.note]).toEqual([note, note]);
    const writers = taskOf(ann, 't-tickets')?.history?.map(({ by }) => by.uid);
    expect(writers).toContain(bob.visitor.id);
  },
);

test('a member’s words are still there if the owner deletes the task on one device and changes it on another that lacks them', async () => {
  const made = await share('coowner');
  const phone = openSharer(ann.visitor);
  await bob.engine.editTask(made.id, 't-tickets', { note: 'Window seats' });
  ann.store.updateTask('t-tickets', { note: 'For two' });
  bringPlan(ann, phone);
  // The owner's own write now contains what Bob has written.
  await passes(ann);
  ann.store.deleteTask('t-tickets');
  await passes(ann);
  phone.store.updateTask('t-tickets', { deadline: '2026-05-01' });
  await passes(phone, phone, bob);
  const note = 'For two\nWindow seats';
  expect([taskOf(phone, 't-tickets')?.note, seenBy(bob, made)['t-tickets']?.note]).toEqual([note, note]);
});

test('a line stays one if the owner types on in it after a device with an older version has brought the task back', async () => {
  const made = await share('coowner');
  const phone = openSharer(ann.visitor);
  await bob.engine.addTask(made.id, 'Visa', 'ln-do');
  await passes(ann);
  const { id = '' } = ann.store.data.tasks.find(({ title }) => title === 'Visa') ?? {};
  ann.store.updateTask(id, { note: 'Two ph' });
  // The version on the phone doesn't tell that this was written to the share.
  bringPlan(ann, phone);
  await passes(ann, phone, bob);
  await bob.engine.editTask(made.id, id, { note: 'Two ph\nPassport' });
  phone.store.updateTask(id, { note: 'Two photos' });
  await passes(phone);
  expect(taskOf(phone, id)?.note).toBe('Two photos\nPassport');
});

test('what the owner has just typed stays if another device was quicker to write there, and its plan has not kept that', async () => {
  const made = await share('coowner');
  ann.store.updateTask('t-tickets', { note: 'Two ph' });
  await passes(ann);
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  phone.store.updateTask('t-tickets', { note: 'Two pho' });
  ann.store.updateTask('t-tickets', { note: 'Two photos' });
  const noted = () => JSON.stringify(taskOf(ann, 't-tickets')?.sharedTexts);
  const sync = vi.spyOn(ann.account, 'run').mockImplementation(async () => {
    if (noted().includes('Two photos')) await passes(phone);
  });
  await ann.engine.run();
  sync.mockRestore();
  await passes(bob);
  await bob.engine.editTask(made.id, 't-tickets', { note: 'Two pho\nPassport' });
  await passes(ann);
  expect(taskOf(ann, 't-tickets')?.note).toBe('Two photos\nPassport');
});

test('words that the owner has replaced stay away if an earlier state of the task comes back', async () => {
  const made = await share('coowner');
  const phone = openSharer(ann.visitor);
  for (const note of ['Pack the tent', 'Take a bag', 'Bring wood']) {
    bringPlan(ann, phone);
    ann.store.updateTask('t-tickets', { note });
    await passes(ann);
  }
  await passes(bob);
  await bob.engine.editTask(made.id, 't-tickets', { note: 'Bring wood\nTwo photos' });
  bringPlan(phone, ann);
  await passes(ann);
  expect(taskOf(ann, 't-tickets')?.note).toBe('Bring wood\nTwo photos');
});

test('the owner isn’t told of a choice that somebody has replaced knowingly, on a device that had not read it on the share', async () => {
  const made = await share('coowner');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  ann.store.updateTask('t-tickets', { deadline: '2026-05-01' });
  await passes(ann, bob);
  bringPlan(ann, phone);
  await bob.engine.editTask(made.id, 't-tickets', { deadline: '2026-05-02' });
  phone.engine.say = vi.fn();
  await passes(phone);
  expect(taskOf(phone, 't-tickets')?.deadline).toBe('2026-05-02');
  expect(phone.engine.say).not.toHaveBeenCalled();
});

test('a device that only knows a new task from the plan doesn’t overwrite later changes to it', async () => {
  const made = await share('coowner');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  const { rest } = phone.account;
  vi.spyOn(phone.account, 'rest').mockImplementation(async (method, path, ...more) => {
    const answer = await rest(method, path, ...more);
    if (method === 'GET' && path.startsWith('shared_records?')) {
      vi.mocked(phone.account.rest).mockImplementation(rest);
      await bob.engine.addTask(made.id, 'Visa', 'ln-do');
      await passes(ann);
      bringPlan(ann, phone);
      const visa = bob.engine.recordsOf(made.id).find(({ data }) => data.title === 'Visa');
      await bob.engine.editTask(made.id, visa?.record_id ?? '', { title: 'Passports' });
    }
    return answer;
  });
  await passes(phone, phone, bob);
  const titles = Object.values(seenBy(bob, made)).map(({ title }) => title);
  expect(titles.sort()).toEqual(['Passports', 'Tickets']);
});

test('a member’s change to a deleted task is still there if the owner restores it at the same moment', async () => {
  const made = await share('coowner');
  ann.store.deleteTask('t-tickets');
  const step = ann.store.lastUndo;
  await bob.engine.editTask(made.id, 't-tickets', { title: 'Night train' });
  await bob.engine.addTask(made.id, 'Visa', 'ln-do');
  // The plan is synced again after the new changes were taken in.
  vi.spyOn(ann.account, 'run').mockImplementation(async () => {
    if (ann.store.data.tasks.some(({ title }) => title === 'Visa')) ann.store.undoThis(step);
  });
  await passes(ann, ann, bob);
  expect(taskOf(ann, 't-tickets')?.title).toBe('Night train');
  expect(seenBy(bob, made)['t-tickets']?.title).toBe('Night train');
});

test('a title that the owner has changed stays, even on a device that missed the previous title', async () => {
  const made = await share('coowner');
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  await bob.engine.editTask(made.id, 't-tickets', { title: 'Bus tickets' });
  await passes(ann);
  ann.store.updateTask('t-tickets', { title: 'Night train' });
  bringPlan(ann, phone);
  // The shared record still has the older title when another field of it is changed.
  await bob.engine.setDone(made.id, 't-tickets', true);
  await passes(phone, bob);
  expect(taskOf(phone, 't-tickets')).toMatchObject({ title: 'Night train', status: 'done' });
  expect(seenBy(bob, made)['t-tickets']?.title).toBe('Night train');
});

test('a list is considered deleted if its owner has deleted it, but not if this device doesn’t know it yet', async () => {
  const made = await share('viewer');
  await passes(openSharer(ann.visitor));
  await passes(bob);
  expect(bob.engine.share(made.id)?.meta.gone).toBeUndefined();

  ann.store.checkpoint('Deleted');
  ann.store.data.lists = ann.store.data.lists.filter(({ id }) => id !== 'l-trip');
  ann.store.commit();
  await passes(ann, bob);
  expect(bob.engine.share(made.id)?.meta.gone).toBe(true);
  ann.store.undo();
  await passes(ann, bob);
  expect(bob.engine.share(made.id)?.meta.gone).toBeUndefined();
});

test.each<[string, SharedKind, (store: PlanStore) => string, (store: PlanStore, id: string) => unknown]>([
  ['list', 'list', () => 'l-trip', (store, id) => store.deleteList(id)],
  ['goal', 'goal', (store) => store.addGoal({ title: 'Sail' }).id, (store, id) => store.deleteGoal(id)],
  ['notebook', 'notebook', (store) => store.addNotepad('Log').id, (store, id) => store.deleteNotepad(id)],
])('the share of a %s ends once that is no longer in the trash', async (_, kind, make, remove) => {
  const made = await share('coowner', kind, make(ann.store));
  remove(ann.store, made.object_id);
  await passes(ann, ann, bob);
  expect(bob.engine.share(made.id)?.meta.gone).toBe(true);
  ann.store.restoreFromTrash(ann.store.trash[0]?.id ?? '');
  await passes(ann, bob);
  expect(bob.engine.share(made.id)?.meta.gone).toBeUndefined();

  remove(ann.store, made.object_id);
  await passes(ann);
  // Bob doesn't know of the deletion yet.
  await bob.engine.addTask(made.id, 'Visa', null);
  ann.store.emptyTrash();
  const { length } = ann.store.data.tasks;
  await passes(ann, bob);
  expect([ann, bob].map(({ engine }) => engine.share(made.id))).toEqual([undefined, undefined]);
  expect(ann.store.data.tasks).toHaveLength(length);
  const records = `/rest/v1/shared_records?share_id=eq.${made.id}`;
  expect((await bob.visitor.ask('GET', records)).body).toEqual([]);
});

test('what a member has still written in a task is in the plan if it had moved before its list was deleted for good', async () => {
  const made = await share('coowner');
  ann.store.updateTask('t-tickets', { listId: 'l-inbox', laneId: null });
  ann.store.deleteList('l-trip');
  await passes(ann);
  // Bob knows of none of that yet.
  await bob.engine.editTask(made.id, 't-tickets', { note: 'Two seats' });
  ann.store.emptyTrash();
  await passes(ann);
  expect(ann.engine.share(made.id)).toBeUndefined();
  expect(taskOf(ann, 't-tickets')).toMatchObject({ note: 'Two seats', listId: 'l-inbox' });
});

test('the share of a view ends when the application is started a day after the view was deleted, but not before', async () => {
  const view = ann.store.addDashboard('Saturday').id;
  const made = await share('viewer', 'view', view);
  ann.store.deleteDashboard(view);
  await passes(ann, ann);
  expect(ann.engine.share(made.id)?.meta.gone).toBe(true);
  const phone = openSharer(ann.visitor);
  bringPlan(ann, phone);
  await passes(phone);
  ann.store.undo();
  await passes(ann, bob);
  expect(bob.engine.share(made.id)).toMatchObject({ name: 'Saturday', meta: { view: {} } });

  ann.store.deleteDashboard(view);
  await passes(ann, ann);
  const dayBefore = { gone: true, goneAt: `${addDays(todayKey(), -2)}T10:00:00.000Z` };
  await ann.account.rest('PATCH', `shares?id=eq.${made.id}`, { meta: dayBefore });
  // The clock may be a day ahead.
  setClockCheck(() => false);
  const early = openSharer(ann.visitor, ann.store);
  await passes(early).finally(() => setClockCheck(() => true));
  expect(early.engine.share(made.id)).toBeDefined();
  const next = openSharer(ann.visitor, ann.store);
  await passes(next, bob);
  expect([next, bob].map(({ engine }) => engine.share(made.id))).toEqual([undefined, undefined]);
});

test('when a co-owner arranges a list, the owner gets the same arrangement', async () => {
  const { id } = await share('coowner');
  const lanes = [
    { id: 'ln-do', name: 'Now', order: 0 },
    { id: 'ln-new', name: 'Later', order: 1, rule: 'later' },
  ];
  expect(await bob.engine.setLook(id, { lanes, look: { sort: 'title' } })).toBe(true);
  await passes(ann, bob);
  expect(ann.store.lanes('list', 'l-trip').map(({ name }) => name)).toEqual(['Now', 'Later']);
  expect(bob.engine.share(id)?.meta).toMatchObject({ lanes, look: { sort: 'title' } });
  expect(bob.engine.share(id)?.meta.look).not.toHaveProperty('by');
});

test('columns that the owner has added stay when a co-owner who didn’t know them arranges the list', async () => {
  const { id } = await share('coowner');
  const names = () => ann.store.lanes('list', 'l-trip').map(({ name }) => name);
  ann.store.addLane('list', 'l-trip', 'Waiting');
  const [first, done] = bob.engine.share(id)?.meta.lanes ?? [];
  if (!first || !done) throw new Error('The list has no columns.');
  await bob.engine.setLook(id, {
    lanes: [done, { ...first, name: 'Now' }].map((lane, order) => ({ ...lane, order })),
  });
  await passes(ann, bob);
  expect(names()).toEqual(['Done', 'Now', 'Waiting']);

  const lanes = bob.engine.share(id)?.meta.lanes?.filter(({ name }) => name !== 'Now');
  await bob.engine.setLook(id, { ...(lanes && { lanes }) });
  await passes(ann, bob);
  expect(names()).toEqual(['Done', 'Waiting']);
});

test('columns and assignees that two people add at the same time are all kept', async () => {
  const { id } = await share('coowner');
  const { lanes = [] } = bob.engine.share(id)?.meta ?? {};
  ann.store.addLane('list', 'l-trip', 'Waiting');
  await ann.engine.offerAssignee(id, { id: 'as-ann', name: 'Plumber' });
  ann.store.updateTask('t-tickets', { assignee: 'ca:as-ann' });
  await passes(ann);
  // Bob doesn't know about them yet.
  const more = { id: 'ln-later', name: 'Later', order: lanes.length };
  const other = { id: 'ln-never', name: 'Never', order: lanes.length + 1 };
  await Promise.all([
    bob.engine.setLook(id, { lanes: [...lanes, more] }),
    bob.engine.setLook(id, { lanes: [...lanes, more, other] }),
    bob.engine.offerAssignee(id, { id: 'as-bob', name: 'Painter' }),
  ]);
  await passes(ann, bob);
  const namesOf = (named: readonly { name: string }[]) => named.map(({ name }) => name).sort();
  expect(namesOf(ann.store.lanes('list', 'l-trip'))).toEqual(['Do', 'Done', 'Later', 'Never', 'Waiting']);
  expect(namesOf(bob.engine.assigneesOf(id))).toEqual(['Painter', 'Plumber']);
  expect(taskOf(ann, 't-tickets')?.assignee).toBe('ca:as-ann');
});

test('a column that a co-owner adds while the owner saves the arrangement is kept', async () => {
  const { id } = await share('coowner');
  const { lanes = [] } = bob.engine.share(id)?.meta ?? {};
  const { rest } = ann.account;
  vi.spyOn(ann.account, 'rest').mockImplementation(async (method, path, ...more) => {
    if (method === 'PATCH' && path.startsWith('shares?')) {
      vi.mocked(ann.account.rest).mockImplementation(rest);
      await bob.engine.setLook(id, { lanes: [...lanes, { id: 'ln-later', name: 'Later', order: 2 }] });
    }
    return rest(method, path, ...more);
  });
  ann.store.renameList('l-trip', 'Journey');
  await passes(ann, ann, bob);
  expect(ann.store.lanes('list', 'l-trip').map(({ name }) => name)).toEqual(['Do', 'Done', 'Later']);
  expect(bob.engine.share(id)).toMatchObject({ name: 'Journey', meta: { lanes: { length: 3 } } });
});

test.each(['goal', 'project'] as const)('a column that a co-owner adds to a %s is kept', async (kind) => {
  const { id } =
    kind === 'goal' ? ann.store.addGoal({ title: 'Run' }) : ann.store.addProject('Run', 'p-health');
  const made = await share('coowner', kind, id);
  const { lanes = [] } = bob.engine.share(made.id)?.meta ?? {};
  const added = [...lanes, { id: 'ln-new', name: 'Later', order: lanes.length }];
  expect(await bob.engine.setLook(made.id, { lanes: added, look: { sort: 'title' } })).toBe(true);
  await passes(ann, bob);
  expect(ann.store.lanes(kind, id).map(({ name }) => name)).toContain('Later');
  expect(bob.engine.share(made.id)?.meta).toMatchObject({
    lanes: added.map(({ name }) => ({ name })),
    look: { sort: 'title' },
  });
});

test('the share of a goal goes on when the goal becomes a list, and when that is undone', async () => {
  const { id: goalId } = ann.store.addGoal({ title: 'Album' });
  ann.store.updateTask('t-private', { goalId });
  const { id } = await share('coowner', 'goal', goalId);
  const change = () => ann.store.setBoardFeature('goal', goalId, 'goal', false);
  const titles = ['Private'];
  const listOf = (asked: string) => ann.store.data.tasks.find(({ title }) => title === asked)?.listId;
  for (const [kind, press] of [
    ['list', change],
    ['goal', () => ann.store.undo()],
    ['list', change],
  ] as const) {
    press();
    await passes(ann, bob);
    const shared = bob.engine.share(id);
    expect(shared).toMatchObject({ board_kind: kind, name: 'Album' });
    expect(shared?.meta.gone).toBeUndefined();
    const seen = Object.values(seenBy(bob, { id } as Share));
    expect(seen.map(({ title }) => title).sort()).toEqual(titles);
    const song = `Song ${titles.length}`;
    titles.push(song);
    await bob.engine.addTask(id, song, null);
    await passes(ann);
  }
  expect(new Set(titles.map(listOf)).size).toBe(1);
});

test('the others don’t see what lies in a secluded Inbox when a shared goal becomes a list', async () => {
  const { id: goalId } = ann.store.addGoal({ title: 'Album' });
  for (const id of ['t-tickets', 't-private']) ann.store.updateTask(id, { goalId });
  ann.store.setCaptureBoard('l-trip');
  ann.store.setListSecluded('l-inbox', true);
  const made = await share('viewer', 'goal', goalId);
  for (const press of [() => {}, () => ann.store.setBoardFeature('goal', goalId, 'goal', false)]) {
    press();
    await passes(ann, bob);
    expect(Object.keys(seenBy(bob, made))).toEqual(['t-tickets']);
  }
});

test.each<[what: string, press: (store: PlanStore, goalId: string) => void]>([
  ['becomes a list', (store, id) => store.setBoardFeature('goal', id, 'goal', false)],
  ['is deleted', (store, id) => store.deleteGoal(id)],
])(
  'the tasks of a shared goal stay with the others if it %s while the share is being synced',
  async (_, press) => {
    const { id: goalId } = ann.store.addGoal({ title: 'Album' });
    ann.store.updateTask('t-private', { goalId });
    const made = await share('coowner', 'goal', goalId);
    await bob.engine.editTask(made.id, 't-private', { title: 'Song' });
    const sync = vi.spyOn(ann.account, 'run').mockImplementation(async () => {
      if (taskOf(ann, 't-private')?.title === 'Song' && ann.store.data.goals.length) press(ann.store, goalId);
    });
    await ann.engine.run();
    expect(ann.store.data.goals).toEqual([]);
    await bob.engine.run();
    expect(Object.keys(seenBy(bob, made))).toEqual(['t-private']);
    sync.mockRestore();
  },
);

test('a task keeps its column on its own list, whatever is done with it on the page of its goal', async () => {
  const lanes = [
    { id: 'ln-write', name: 'Write', order: 0 },
    { id: 'ln-today', name: 'Today', order: 1, rule: 'today' },
    { id: 'ln-over', name: 'Over', order: 2, done: true as const },
  ];
  const { id: goalId } = ann.store.addGoal({ title: 'Album', lanes });
  for (const id of ['t-tickets', 't-private']) ann.store.updateTask(id, { goalId });
  const { id } = await share('coowner', 'goal', goalId);
  const { engine } = bob;
  const lanesNow = () => ['t-tickets', 't-private'].map((task) => taskOf(ann, task)?.laneId);

  expect(await engine.moveTask(id, 't-tickets', 'ln-write')).toBe(false);
  expect(await engine.moveTask(id, 't-tickets', 'ln-today')).toBe(true);
  await engine.setDone(id, 't-tickets', true);
  await engine.moveTask(id, 't-private', 'ln-write');
  await passes(ann, bob);
  expect(taskOf(ann, 't-tickets')).toMatchObject({ status: 'done', scheduledFor: todayKey() });
  expect(lanesNow()).toEqual(['ln-do', 'ln-write']);

  // An earlier version sends the columns of the goal with a tick.
  for (const [status, laneId] of [
    ['open', 'ln-write'],
    ['done', 'ln-over'],
  ]) {
    for (const task of ['t-tickets', 't-private']) await engine.patchRecord(id, task, { status, laneId });
    await passes(ann, bob);
    expect(lanesNow()).toEqual(['ln-do', 'ln-write']);
  }
  await engine.patchRecord(id, 't-tickets', { status: 'open', laneId: null });
  // A co-owner removes the column in which the other task stands.
  await engine.setLook(id, { lanes: [...lanes.slice(1), { id: 'ln-mix', name: 'Mix', order: 3 }] });
  await passes(ann, bob);
  expect(await engine.moveTask(id, 't-private', 'ln-mix')).toBe(true);
  await passes(ann);
  expect(lanesNow()).toEqual(['ln-do', 'ln-mix']);

  ann.store.setTaskLane('t-tickets', 'ln-mix');
  ann.store.setTaskLane('t-tickets', 'ln-today');
  expect(taskOf(ann, 't-tickets')).toMatchObject({ status: 'open', laneId: 'ln-do' });
});

test('the share of a project stays when the project becomes a list', async () => {
  const hidden = makeList('Attic', { isDefault: true, projectId: 'pr-attic' });
  const sweep = makeTask('Sweep', { listId: 'l-attic' });
  ann.store.replaceAll(makePlan({ projects: [makeProject('Attic')], lists: [hidden], tasks: [sweep] }));
  const { id } = await share('coowner', 'project', 'pr-attic');
  ann.store.takeOver(upgradePlan(structuredClone(ann.store.data)));
  await passes(ann, bob);
  await bob.engine.addTask(id, 'Paint', null);
  await bob.engine.setDone(id, 't-sweep', true);
  await passes(ann, bob);
  expect(bob.engine.share(id)?.meta?.gone).toBeUndefined();
  expect(ann.engine.shareOf('list', 'l-attic')?.id).toBe(id);
  const onList = ann.store.data.tasks.filter(({ listId }) => listId === 'l-attic');
  expect(onList).toMatchObject([{ title: 'Paint' }, { title: 'Sweep', status: 'done' }]);
});

test('pages of a shared notebook come back without harmful markup', async () => {
  const notebook = {
    id: 'nb-1',
    name: 'Recipes',
    sections: [{ id: 's-1', name: 'All' }],
    order: 0,
    createdAt: '2026-01-01',
  };
  const page = { ...makeNote('Soup'), notebookId: 'nb-1', sectionId: 's-1', body: 'Salt' };
  const plan = makePlan({ notepads: [notebook], notes: [page] });
  ann.store.replaceAll(plan);
  const { id } = await share('coowner', 'notebook', 'nb-1');
  const html = '<p>Salt<img src="x" onerror="steal()"></p><script>steal()</script>';
  await bob.engine.editNote(id, page.id, { body: 'Salt', html });
  await bob.engine.addNote(id, 'Bread', 's-1');
  await passes(ann);
  expect(recordById(ann.store.data.notes, page.id)?.html).toMatch(/^<p>Salt/);
  expect(recordById(ann.store.data.notes, page.id)?.html).not.toMatch(/steal/);
  expect(ann.store.notebookPages('nb-1').map(({ title }) => title)).toEqual(['Soup', 'Bread']);

  // A page that was cleared must not get its old text back.
  await passes(bob);
  await bob.engine.editNote(id, page.id, { body: '', html: '' });
  await passes(ann, bob);
  expect(noteHtml(recordById(ann.store.data.notes, page.id) ?? {})).toBe('');
  expect(seenBy(bob, { id } as Share)[page.id]).toMatchObject({ title: 'Soup', body: '' });
});

/** Makes a view that shows the list of the trip, and shares it. */
function shareView(role: MemberRole): Promise<Share> {
  const block = { id: 'b-1', kind: 'items', config: { board: 'list:l-trip' } };
  const rows = [{ id: 'r-1', height: 0, columns: [{ id: 'c-1', blocks: [block] }] }];
  ann.store.data.dashboards = [{ id: 'v-1', name: 'Travel', order: 0, rows }];
  ann.store.commit();
  return share(role, 'view', 'v-1');
}

test('a task on a list and a view that are both shared is assigned once, where it can be marked done', async () => {
  await shareView('viewer');
  const list = await share('participant');
  ann.store.updateTask('t-tickets', { assignee: bob.visitor.id });
  await passes(ann, bob);
  expect(bob.engine.assignedToMe().map((task) => task.share.id)).toEqual([list.id]);
  await bob.engine.setDone(list.id, 't-tickets', true);
  expect(bob.engine.assignedToMe()).toEqual([]);
});

test('tasks can only be added to the boards that a shared view shows', async () => {
  const made = await shareView('participant');
  expect(Object.keys(seenBy(bob, made))).toEqual(['t-tickets']);
  await bob.engine.addTask(made.id, 'Visa', 'ln-do', 'list:l-trip');
  await passes(ann);
  const onTrip = ann.store.data.tasks.filter(({ listId }) => listId === 'l-trip').map(({ title }) => title);
  expect(onTrip.sort()).toEqual(['Tickets', 'Visa']);

  await bob.engine.addTask(made.id, 'Spy', null, 'list:l-inbox');
  expect(Object.values(seenBy(bob, made)).map(({ title }) => title)).not.toContain('Spy');

  // The owner deletes the view before hearing of the next task.
  await bob.engine.addTask(made.id, 'Maps', 'ln-do', 'list:l-trip');
  ann.store.deleteDashboard('v-1');
  await passes(ann);
  expect(ann.store.data.tasks.find(({ title }) => title === 'Maps')?.listId).toBe('l-inbox');
});

test('what is on a secluded list or in a secluded notebook is only shared with that list, and stays with the owner', async () => {
  const { store } = ann;
  const goal = store.addGoal({ title: 'Birthday' }).id;
  const party = store.addList('Party').id;
  store.addTask('Cake', { goalId: goal });
  const band = store.addTask('Surprise band', { listId: party, goalId: goal }).id;
  const diary = store.addNotepad('Diary').id;
  const quarrel = store.addNote({ title: 'Quarrel', attachedToType: 'list', attachedToId: 'l-trip' }).id;
  store.fileNote(quarrel, diary);
  const [ofGoal, ofTrip, ofParty] = [
    await share('coowner', 'goal', goal),
    await share('coowner'),
    await share('coowner', 'list', party),
  ];
  const titles = (made: Share) =>
    Object.values(seenBy(bob, made))
      .map(({ title }) => title)
      .sort();
  expect([ofGoal, ofTrip, ofParty].map(titles)).toEqual([
    ['Cake', 'Surprise band'],
    ['Quarrel', 'Tickets'],
    ['Surprise band'],
  ]);

  store.setListSecluded(party, true);
  store.setNotebookSecluded(diary, true);
  await passes(ann, bob, ann);
  expect([ofGoal, ofTrip, ofParty].map(titles)).toEqual([['Cake'], ['Tickets'], ['Surprise band']]);
  expect(taskOf(ann, band)).toMatchObject({ status: 'open', listId: party, goalId: goal });
  expect(recordById(store.data.notes, quarrel)).toMatchObject({ title: 'Quarrel', notebookId: diary });
});

test('when a custom assignee is removed from a share, only their tasks in that share are unassigned', async () => {
  const [plumber, painter] = ['Plumber', 'Painter'].map((name) => ann.store.addAssignee(name));
  if (!plumber || !painter) throw new Error('Nobody was added.');
  ann.store.updateTask('t-tickets', { assignee: `ca:${plumber}` });
  const { id: other } = ann.store.addTask('Walls', { listId: 'l-trip', assignee: `ca:${painter}` });
  const { id } = await share('coowner');
  await ann.engine.offerAssignee(id, { id: painter, name: 'Painter' });
  await passes(ann);
  const assigned = () => ['t-tickets', other].map((task) => taskOf(ann, task)?.assignee);
  expect(assigned()).toEqual([`ca:${plumber}`, `ca:${painter}`]);
  await passes(bob);
  await bob.engine.setAssignees(id, []);
  await passes(ann);
  expect(assigned()).toEqual([`ca:${plumber}`, null]);
});

test('people who no longer take part in any share are unassigned', async () => {
  const list = await share('participant');
  const other = await share('participant', 'list', 'l-inbox');
  ann.store.updateTask('t-tickets', { assignee: bob.visitor.id });
  await passes(ann, bob);
  expect(bob.engine.assignedToMe().map(({ rec }) => rec.record_id)).toEqual(['t-tickets']);
  await bob.engine.leave(list.id);
  await passes(ann);
  expect(taskOf(ann, 't-tickets')?.assignee).toBe(bob.visitor.id);
  await bob.engine.leave(other.id);
  await passes(ann);
  expect(taskOf(ann, 't-tickets')?.assignee).toBeNull();
});

test('others can only see the history of a task since it was shared, and only in the share itself', async () => {
  ann.store.updateTask('t-private', { title: 'Lawyer' });
  const { id } = await share('viewer');
  ann.store.updateTask('t-private', { listId: 'l-trip' });
  await passes(ann);
  ann.store.updateTask('t-private', { title: 'Phone calls' });
  // Others see nothing of the length itself.
  ann.store.updateTask('t-tickets', { deadline: '2026-05-01', estimateMin: 25 });
  await passes(ann, bob);
  const told = Object.values(seenBy(bob, { id } as Share)).flatMap(({ history = [] }) => history);
  expect(told.map(({ field }) => field).sort()).toEqual(['deadline', 'title']);
  expect(JSON.stringify(told)).not.toMatch(/Private|Lawyer|Inbox/);
  expect(taskOf(ann, 't-private')?.history?.map(({ field }) => field)).toContain('listId');
});

test('the columns of a list that isn’t shared are not named in the history of a task on a shared goal', async () => {
  const { id: goalId } = ann.store.addGoal({ title: 'Summer' });
  ann.store.updateTask('t-tickets', { goalId });
  const shares = [await share('viewer', 'goal', goalId), await share('viewer')];
  ann.store.updateTask('t-tickets', { laneId: 'ln-done' });
  ann.store.updateTask('t-tickets', { title: 'Bus tickets' });
  await passes(ann, bob);
  const told = shares.map((made) => seenBy(bob, made)['t-tickets']?.history?.map(({ field }) => field));
  expect(told).toEqual([['title'], ['laneId', 'title']]);
});

test('sharing goes on from what an earlier build has stored', async () => {
  const made = await share('coowner');
  ann.store.updateTask('t-tickets', { note: 'Train' });
  await passes(ann, bob);
  // Earlier builds didn't know what a write was called, or from which text of the share the plan has gone on.
  for (const known of Object.values(ann.engine.st.pushed[made.id] ?? {})) delete known.write;
  delete ann.store.edit(taskOf(ann, 't-tickets'))?.sharedTexts;
  ann.store.updateTask('t-tickets', { note: 'Two seats\nTrain' });
  await bob.engine.editTask(made.id, 't-tickets', { note: 'Train\nBus' });
  await passes(ann, bob);
  ann.store.updateTask('t-tickets', { note: 'Two seats\nTrain\nBus at 9' });
  await passes(ann, bob);
  const notes = [taskOf(ann, 't-tickets')?.note, seenBy(bob, made)['t-tickets']?.note];
  expect(notes).toEqual(Array(2).fill('Two seats\nTrain\nBus at 9'));
});

test('a long list is shared with few requests, and read completely', async () => {
  const rest = vi.spyOn(ann.account, 'rest');
  ann.store.batch('Added things', () => {
    for (let count = 1; count < 1100; count += 1) ann.store.addTask(`Thing ${count}`, { listId: 'l-trip' });
  });
  const made = await share('viewer');
  await passes(ann, bob);
  expect(Object.keys(seenBy(bob, made))).toHaveLength(1100);
  const writes = rest.mock.calls.filter(
    ([method, path]) => method === 'POST' && /^shared_records/.test(path),
  );
  expect(writes).toHaveLength(6);
});

test('everybody is known, even if very many people take part in shares', async () => {
  const ask = ann.account.rest;
  const lists = Array.from({ length: 6 }, (_, at) => ({ object_id: `l-${at}`, name: 'List' }));
  const shares = (await ask('POST', 'shares', lists, 'return=representation')) as Share[];
  const invited = shares.flatMap(({ id: share_id }) =>
    Array.from({ length: 190 }, (_, at) => ({ share_id, email: `guest${at}@example.com`, role: 'viewer' })),
  );
  await ask('POST', 'share_members', invited);
  const known = await readWhole<{ id: string; created_at: string }>(ask, 'share_members');
  expect(new Set(known.map(({ id }) => id)).size).toBe(invited.length);
});

test('a record that the account refuses blocks neither the rest of its share nor other shares, and its owner is told', async () => {
  ann.store.addTask('Endless', { listId: 'l-trip', note: 'x'.repeat(1_100_000) });
  ann.store.addTask('Long '.repeat(2_001), { listId: 'l-trip' });
  const say = vi.fn();
  ann.engine.say = say;
  const { id: listId } = ann.store.addList('Home');
  const { id } = await share('viewer');
  const home = await share('viewer', 'list', listId);
  ann.store.addTask('Packing', { listId: 'l-trip' });
  ann.store.addTask('Roof', { listId });
  await passes(ann, bob);
  const titles = (made: Share) => Object.values(seenBy(bob, made)).map(({ title }) => title);
  expect([titles({ id } as Share).sort(), titles(home)]).toEqual([['Packing', 'Tickets'], ['Roof']]);
  const says = say.mock.calls.map(([text]) => text).sort();
  expect(says).toEqual([
    expect.stringContaining('Others can’t see “Endless” as it is now.'),
    expect.stringContaining('Others can’t see “Long Long'),
  ]);
});

test('records that were deleted while somebody had left a share disappear from all of their devices', async () => {
  const { id } = await share('participant');
  const phone = openSharer(bob.visitor);
  await passes(phone);
  expect(Object.keys(seenBy(phone, { id } as Share))).toEqual(['t-tickets']);
  await bob.engine.leave(id);
  await passes(ann);
  ann.store.deleteTask('t-tickets');
  await passes(ann);
  await ann.engine.invite(id, bob.visitor.email, 'participant');
  await passes(bob);
  await bob.engine.respond(id, true);
  await passes(phone);
  expect(phone.engine.incoming()).toHaveLength(1);
  expect(seenBy(phone, { id } as Share)).toEqual({});
});

test('a record that can’t be read is skipped, by the owner and by the others', async () => {
  const { id } = await share('coowner');
  await bob.engine.editTask(id, 't-tickets', { title: 'Train tickets' });
  await bob.engine.addTask(id, 'Visa', 'ln-do');
  // Older versions of the backend accepted any data.
  const endless = JSON.parse('['.repeat(4000) + ']'.repeat(4000));
  for (const { account } of [ann, bob]) {
    const { rest } = account;
    account.rest = async (...request) => {
      const answer = await rest(...request);
      const isRead = request[0] === 'GET' && request[1].startsWith('shared_records');
      if (!isRead) return answer;
      const rows = answer as { record_id: string; data: object }[];
      return rows.map((row) =>
        row.record_id === 't-tickets' ? { ...row, data: { ...row.data, title: { a: 1 }, endless } } : row,
      );
    };
  }
  await passes(ann, bob);
  expect([ann.engine.lastError, bob.engine.lastError]).toEqual(['', '']);
  expect(ann.store.data.tasks.map(({ title }) => title)).toContain('Visa');
  expect(Object.values(seenBy(bob, { id } as Share)).map(({ title }) => typeof title)).toEqual([
    'string',
    'string',
  ]);
});
