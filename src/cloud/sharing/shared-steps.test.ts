import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { emptyDeviceStorage } from '#kit/device-storage.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { newSharer, type Sharer } from '#kit/sharers.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import type { ShareRight } from '#plan/sharing/rights.ts';
import type { Share, ShareMember } from '#plan/sharing/share-state.ts';
import { addUndoSource, undoNewest } from '#shell/undo.ts';
import { begunComment } from '#store/comment-drafts.ts';
import { SharedSteps } from './shared-steps.ts';

/** Ann shares a list with Bob, who undoes what he does there. */
let ann: Sharer;
let bob: Sharer;
let steps: SharedSteps;
let id = '';

const tickets = 't-tickets';

async function passes(...people: Sharer[]): Promise<void> {
  for (const { engine } of people) {
    await vi.waitFor(async () => {
      await engine.run();
      expect(engine.isRunning).toBe(false);
    });
  }
}

/** Makes Bob a participant with a certain right. */
async function allowOnly(right: ShareRight): Promise<void> {
  const [member] = ann.engine.membersOf(id);
  if (member) await ann.engine.updateMember(member, { role: 'participant', perms: { [right]: true } });
  await passes(bob);
}

beforeEach(async () => {
  const lanes = [
    { id: 'ln-do', name: 'Do', order: 0 },
    { id: 'ln-done', name: 'Done', order: 1, done: true as const },
  ];
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Trip', { lanes })],
    tasks: [makeTask('Tickets', { listId: 'l-trip', laneId: 'ln-do', note: 'Two' })],
  });
  [ann, bob] = await Promise.all([newSharer(standIn, 'ann', store), newSharer(standIn, 'bob')]);
  id = ((await ann.engine.shareBoard('list', 'l-trip', 'Trip')) as Share).id;
  await ann.engine.invite(id, bob.visitor.email, 'coowner');
  await passes(ann, bob);
  await bob.engine.respond(id, true);
  await passes(ann);
  steps = new SharedSteps(bob.engine);
});

/** Bob, as comments name their writer. */
const writer = ({ id: uid, email } = bob.visitor) => ({ uid, email, name: email.split('@')[0] ?? '' });
const seen = () => bob.engine.task(id, tickets)?.data;
const owned = () => ann.store.data.tasks.find((task) => task.id === tickets);
/** Takes back the newest change, and returns what Bob is told. */
const undo = () => Object.values(steps.takeBack(Number.NEGATIVE_INFINITY) ?? {})[0];

test('everything that a member does is taken back in the opposite order, also in the owner’s plan', async () => {
  const { engine } = bob;
  await engine.setDone(id, tickets, true);
  await engine.editTask(id, tickets, { note: 'Two s' }, { note: 'Two' });
  await engine.editTask(id, tickets, { note: 'Two seats' }, { note: 'Two s' });
  await engine.editTask(id, tickets, { title: 'Train' });
  await engine.setLook(id, { lanes: [{ id: 'ln-do', name: 'To do', order: 0 }] });
  await engine.addTask(id, 'Visa', 'ln-do');
  await engine.deleteTask(id, tickets);
  await passes(ann, ann);
  expect(owned()).toMatchObject({ status: 'released', title: 'Train', note: 'Two seats' });
  const told = [];
  while (steps.newestAt > 0) told.push(undo());
  expect(told).toEqual([
    'Deleted the task',
    'Added a task',
    'Changed the columns',
    'Renamed',
    'Changed the description',
    'Marked done',
  ]);
  await vi.waitFor(async () => {
    await passes(ann, bob);
    expect(owned()).toMatchObject({ status: 'open', title: 'Tickets', note: 'Two', laneId: 'ln-do' });
  });
  expect(engine.recordsOf(id).map(({ data }) => data.title)).toEqual(['Tickets']);
  expect(engine.share(id)?.meta.lanes?.map(({ name }) => name)).toEqual(['Do', 'Done']);
});

test('a comment is taken back beside those of others, and can be sent again', async () => {
  const by = writer();
  const at = new Date().toISOString();
  emptyDeviceStorage();
  await bob.engine.editTask(id, tickets, { comments: [{ id: 'cm-1', at, by, text: 'Which train?' }] });
  await passes(ann);
  ann.store.addComment('task', tickets, 'The early one');
  await passes(ann, bob);
  expect(undo()).toBe('Added a comment');
  await vi.waitFor(async () => {
    await passes(ann, bob);
    expect(owned()?.comments?.map(({ text }) => text)).toEqual(['', 'The early one']);
  });
  expect(begunComment(`shared:${id}:${tickets}`)).toBe('Which train?');
});

test('a comment that was deleted on another device stays deleted', async () => {
  const { engine } = bob;
  const by = writer();
  const at = new Date().toISOString();
  const write = (text: string, deletedAt?: string) =>
    engine.editTask(id, tickets, {
      comments: [{ id: 'cm-1', at, by, text, ...(deletedAt && { deletedAt }) }],
    });
  await write('Which train?');
  await write('Which train, and when?');
  engine.onChanging = undefined;
  await write('', at);
  expect([undo(), undo()]).toEqual([undefined, undefined]);
  expect(seen()?.comments).toMatchObject([{ text: '', deletedAt: at }]);
});

test('what others have written or chosen since stays, and is no reason to undo something older', async () => {
  const { engine } = bob;
  await engine.editTask(id, tickets, { deadline: '2026-05-01' });
  await engine.editTask(id, tickets, { note: 'Two seats' }, { note: 'Two' });
  await passes(ann);
  ann.store.updateTask(tickets, { deadline: '2026-05-09', note: 'Two seats\nBy the window' });
  await passes(ann, bob);
  expect(undo()).toBe('Changed the description');
  await vi.waitFor(() => expect(seen()?.note).toBe('Two\nBy the window'));
  expect(undo()).toContain('has changed “Tickets” too. It’s now due Sat May 9');
  expect([seen()?.deadline, undo()]).toEqual(['2026-05-09', undefined]);
});

test('a change for which the right is missing stays, and so does everything before it', async () => {
  const { engine } = bob;
  await engine.editTask(id, tickets, { starred: true });
  await engine.addTask(id, 'Visa', 'ln-do');
  await allowOnly('edit');
  const stays = '“Visa” stays as it is. Only people who can delete can undo this.';
  expect([undo(), undo()]).toEqual([stays, stays]);
  await allowOnly('delete');
  const taken = steps.takeBack(0);
  const visa = () => engine.recordsOf(id).some(({ data }) => data.title === 'Visa');
  expect([taken, visa()]).toMatchObject([{ undone: 'Added a task' }, false]);
  // With one Ctrl+Z too many, people take back what they still need.
  if (taken && 'putBack' in taken) taken.putBack?.();
  expect([visa(), undo(), visa()]).toEqual([true, 'Added a task', false]);
  expect(undo()).toBe('“Tickets” stays as it is. You can’t do that here any more.');
  expect(seen()?.starred).toBe(true);
});

test.each<[string, by: () => Sharer, part: () => Promise<void>]>([
  [
    'somebody was removed',
    () => ann,
    async () => ann.engine.removeMember(ann.engine.membersOf(id)[0] as ShareMember),
  ],
  ['a list was left', () => bob, () => bob.engine.leave(id)],
  ['sharing was stopped', () => ann, () => ann.engine.unshare(id)],
])('after %s, Ctrl+Z takes back nothing older', async (_, by, part) => {
  const { store, engine } = by();
  onTestFinished(addUndoSource(new SharedSteps(engine)));
  const undo = () => {
    const toast = vi.fn();
    undoNewest({ store, toast, current: 'today', query: '', go: vi.fn() });
    return toast.mock.calls[0]?.[0];
  };
  store.batch('Added a task', () => store.addTask('Pay the rent'));
  await part();
  expect([undo(), store.data.tasks.some(({ title }) => title === 'Pay the rent')]).toEqual([
    'Nothing to undo.',
    true,
  ]);
  store.batch('Added a task', () => store.addTask('Buy nails'));
  expect(undo()).toBe('Undone — added a task.');
});
