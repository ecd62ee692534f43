import { expect, test, vi } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { newSharer, openSharer, type Sharer } from '#kit/sharers.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';

const lanes = ['To do', 'Doing', 'Waiting'].map((name, order) => ({ id: `ln-${order}`, name, order }));

async function passes(...people: Sharer[]): Promise<void> {
  for (const { engine } of people) {
    await vi.waitFor(async () => {
      await engine.run();
      expect(engine.isRunning).toBe(false);
    });
  }
}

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
  const phone = openSharer(ben.visitor);
  await passes(ann, ben, phone, cleo);
  return { ann, ben, phone, cleo, id };
}

test.each([
  ['columns', { laneId: 'ln-1' }, { laneId: 'ln-2' }, 'in Doing'],
  ['days', { scheduledFor: '2026-05-01' }, { scheduledFor: '2026-05-02' }, 'planned for Fri May 1'],
  ['assignees', { assignee: 'ca:as-bob' }, { assignee: 'ca:as-eve' }, 'assigned to Bob'],
])(
  'if people choose different %s for a task at the same time, one choice holds, and the others are told',
  async (_, first, second, state) => {
    const { ann, ben, phone, cleo, id } = await shareList();
    await ann.engine.offerAssignee(id, { id: 'as-bob', name: 'Bob' });
    await passes(cleo);
    const told = [ann, ben, phone, cleo].map(({ engine }) => {
      engine.say = vi.fn();
      return engine.say;
    });
    await ben.engine.editTask(id, 't-milk', first);
    // Nobody else has seen that yet.
    ann.store.updateTask('t-milk', second);
    await Promise.all([phone, cleo].map(({ engine }) => engine.editTask(id, 't-milk', second)));
    await passes(ann, ben, phone, cleo, ann);

    expect(recordById(ann.store.data.tasks, 't-milk')).toMatchObject(first);
    for (const { engine } of [ben, phone, cleo]) {
      expect(engine.recordsOf(id)).toMatchObject([{ data: first }]);
    }
    const says = `${ben.engine.personName(ben.visitor.id)} has changed “Milk” too. It’s now ${state}.`;
    // Ben knows what he has done on another device.
    expect(told.map((say) => vi.mocked(say).mock.calls)).toEqual([[[says]], [], [], [[says]]]);
  },
);
