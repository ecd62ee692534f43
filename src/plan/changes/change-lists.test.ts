import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { GtaskGoneEntry } from '#plan/document/task-types.ts';
import { applyChanges, changesStillHold, diffPlan } from './change-lists.ts';

const now = '2026-03-04T10:00:00.000Z';

/** Makes a step on a plan, then another change, and then undoes the step. */
function takeBack(
  plan: PlanDocument,
  step: (plan: PlanDocument) => void,
  since: (plan: PlanDocument) => void = () => {},
): PlanDocument {
  setClock(now);
  const before = structuredClone(plan);
  step(plan);
  const changes = diffPlan(before, structuredClone(plan));
  since(plan);
  applyChanges(plan, changes);
  return plan;
}

test('undoing a step keeps what was edited since in other fields and other steps of the checklist', () => {
  const step = (id: string, text: string) => ({ id, text, done: false, order: 0 });
  const task = makeTask('Old', { tags: ['a'], steps: [step('1', 'one'), step('2', 'two')] });
  const plan = takeBack(
    makePlan({ tasks: [task] }),
    ({ tasks: [each] }) => {
      Object.assign(each ?? {}, {
        title: 'New',
        tags: ['a', 'b'],
        steps: [step('2', 'two'), step('3', 'three')],
      });
    },
    ({ tasks: [each] }) => {
      Object.assign(each ?? {}, { scheduledFor: '2026-03-05', tags: ['a', 'b', 'c'] });
      each?.steps?.push(step('4', 'four'));
    },
  );
  expect(plan.tasks[0]).toMatchObject({
    title: 'Old',
    scheduledFor: '2026-03-05',
    tags: ['a'],
    steps: [{ text: 'one' }, { text: 'two' }, { text: 'four' }],
  });
});

test('undoing a step keeps what was added to the settings since', () => {
  const person = (name: string) => ({ id: name, name });
  const [ann, bob, cleo] = [person('Ann'), person('Bob'), person('Cleo')];
  const plan = takeBack(
    makePlan({ settings: { assignees: [ann, bob], layouts: { today: 'db-1' } } }),
    ({ settings }) => Object.assign(settings, { assignees: [bob], layouts: { today: null } }),
    ({ settings }) =>
      Object.assign(settings, { assignees: [bob, cleo], layouts: { today: null, week: 'db-2' } }),
  );
  expect(plan.settings).toMatchObject({
    assignees: [ann, bob, cleo],
    layouts: { today: 'db-1', week: 'db-2' },
  });
});

test('undoing the first entry of its kind keeps the ones that were added since', () => {
  const person = (name: string) => ({ id: name, name });
  const step = (text: string) => ({ id: text, text, done: false, order: 0 });
  const write = (names: string[]) => (plan: PlanDocument) => {
    plan.settings.assignees = names.map(person);
    plan.settings.viewNames = Object.fromEntries(names.map((name) => [name, name]));
    plan.settings.hiddenViews = names;
    Object.assign(plan.tasks[0] ?? {}, { steps: names.map(step) });
  };
  const start = () => makePlan({ tasks: [makeTask('Task')] });
  const plan = takeBack(start(), write(['Ann']), write(['Ann', 'Bob']));
  expect(plan.settings).toMatchObject({
    assignees: [person('Bob')],
    viewNames: { Bob: 'Bob' },
    hiddenViews: ['Bob'],
  });
  expect(plan.tasks).toMatchObject([{ steps: [step('Bob')] }]);

  const { settings, tasks } = takeBack(start(), write(['Ann']));
  expect({ settings, tasks }).toEqual({ settings: start().settings, tasks: start().tasks });
});

test('what an undo restores or removes is newer than any copy on another device', () => {
  const note = makeNote('Idea', { updatedAt: '2026-01-01T00:00:00.000Z' });
  const mark = {
    habitId: 'hb',
    date: '2026-03-01',
    state: 'done',
    markedAt: '2026-03-01T00:00:00.000Z',
  } as const;
  const own = makeEvent('Own', '2026-03-01', { sourceId: 'orvane-local' });
  const plan = takeBack(makePlan({ notes: [note], habitEntries: [mark], events: [own] }), (each) => {
    each.notes = [{ ...note, body: 'changed' }];
    each.habitEntries = [{ ...mark, date: '2026-03-02' }];
    each.events = [
      makeEvent('Made', '2026-03-01', { sourceId: 'orvane-local' }),
      makeEvent('Fetched', '2026-03-01'),
    ];
    // Marking a day again removes the tomb of its earlier mark.
    each.tombs = {};
  });
  expect(plan.notes).toEqual([{ ...note, updatedAt: now }]);
  expect(plan.habitEntries).toEqual([{ ...mark, markedAt: now }]);
  expect(plan.events).toEqual([{ ...own, syncedAt: now }]);
  expect(plan.tombs).toEqual({ 'hb|2026-03-02': now, [makeEvent('Made', '2026-03-01').id]: now });
});

test('undoing a step leaves alone what Google knows', () => {
  const linked = makeTask('Linked', { gtaskId: 'g1', gtaskList: 'gl' });
  const edited = makeTask('Edited');
  const gone = (id: string, sent?: true): GtaskGoneEntry => ({
    id,
    at: now,
    why: 'deleted',
    ...(sent && { sent }),
  });
  const plan = takeBack(
    makePlan({ tasks: [linked, edited] }),
    (each) => {
      each.tasks = [{ ...edited, title: 'Changed' }];
      each.gtaskGone = [gone('g1'), gone('g2')];
    },
    (each) => {
      Object.assign(each.tasks[0] ?? {}, { gtaskId: 'g3' });
      each.gtaskGone = [gone('g1', true), gone('g2')];
    },
  );
  expect(plan.tasks).toEqual([
    { ...makeTask('Linked'), updatedAt: now },
    { ...edited, gtaskId: 'g3' },
  ]);
  expect(plan.gtaskGone).toEqual([gone('g1', true)]);
});

test('a changed order is undone when nothing else changed in the collection', () => {
  const lists = ['A', 'B', 'C'].map((name) => makeList(name));
  const plan = makePlan({ lists });
  const added = makeList('D');
  takeBack(
    plan,
    (each) => each.lists.reverse(),
    (each) => each.lists.unshift(added),
  );
  expect(plan.lists.map(({ name }) => name)).toEqual(['A', 'B', 'C', 'D']);
});

test('undoing a step in a damaged plan keeps all records that have one id', () => {
  const twins = [makeTask('One', { id: 'twin' }), makeTask('Two', { id: 'twin' })];
  const plan = takeBack(makePlan({ tasks: [...twins, makeTask('Old')] }), ({ tasks }) => {
    Object.assign(tasks[2] ?? {}, { title: 'New' });
  });
  expect(plan.tasks.map(({ title }) => title)).toEqual(['One', 'Two', 'Old']);
});

test('a step can be undone in another plan as long as what it changed is the same there', () => {
  const plan = makePlan({ tasks: [makeTask('A'), makeTask('B')] });
  const before = structuredClone(plan);
  Object.assign(plan.tasks[0] ?? {}, { title: 'Changed' });
  plan.settings.displayName = 'Ann';
  const changes = diffPlan(before, plan);
  expect(changes).toHaveLength(2);

  const other = structuredClone(plan);
  Object.assign(other.tasks[1] ?? {}, { title: 'Elsewhere' });
  expect(changesStillHold(plan, other, changes)).toBe(true);
  other.settings.displayName = 'Bob';
  expect(changesStillHold(plan, other, changes)).toBe(false);
});
