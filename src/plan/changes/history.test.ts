import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { ActorRef, HistoryEntry } from '#plan/document/history-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { addHistoryEntries, fieldChanges, historySentence, setPersonNameResolver } from './history.ts';

// Days in another year would be written with the year.
beforeEach(() => setClock('2026-03-04T12:00:00Z'));

const plan = makePlan({
  lists: [makeList('Work', { lanes: [{ id: 'ln', name: 'Next', order: 0 }] })],
  pillars: [makePillar('Health')],
});
plan.settings.assignees = [{ id: 'bob', name: 'Bob' }];

const ann: ActorRef = { name: 'Ann', email: 'ann@example.com' };

/** The history of a task after some changes, made one after another, minutes apart. */
function historyOf(changes: Partial<Task>[], { apart = 1, actors = [ann] } = {}): HistoryEntry[] {
  let task = makeTask('Milk');
  let history: HistoryEntry[] = [];
  changes.forEach((change, index) => {
    const next = { ...task, ...change };
    const at = new Date(Date.UTC(2026, 2, 4, 10, index * apart)).toISOString();
    const actor = actors[index % actors.length] ?? ann;
    history = addHistoryEntries(history, fieldChanges('task', task, next, plan), actor, at);
    task = next;
  });
  return history;
}

test('a change is described in words that a person understands', () => {
  setPersonNameResolver((id) => (id === 'u1' ? 'cleo' : undefined));
  const told = (change: Partial<Task>) => historyOf([change]).map(historySentence);
  expect(told({ title: 'Bread', scheduledFor: '2026-03-05', scheduledStart: '13:30' })).toEqual([
    'changed Name: Milk → Bread',
    'set Day to Thu Mar 5',
    'set Time to 1:30 PM',
  ]);
  expect(
    told({ remindAt: '2026-03-05T00:00', listId: 'l-work', laneId: 'ln', pillarId: 'p-health' }),
  ).toEqual([
    'changed List: another list → Work',
    'set Column to Next',
    'set Reminder to Thu Mar 5, 12 AM',
    'set Pillar to Health',
  ]);
  expect(told({ status: 'done', estimateMin: 45, starred: true, note: 'x', goalId: 'g' })).toEqual([
    'marked done',
    'edited the description',
    'set Priority Pin to On',
    'changed Length: 30 min → 45 min',
    'edited Goal',
  ]);
  expect(told({ status: 'released', laneId: null, deadline: null })).toEqual([]);
  expect(
    historyOf([{ assignee: 'ca:bob' }, { assignee: 'u1' }, { assignee: null }], { apart: 10 }).map(
      historySentence,
    ),
  ).toEqual(['assigned this to Bob', 'reassigned this: Bob → cleo', 'unassigned this (was cleo)']);
});

test('quick changes of a field by one person are one entry, and none when they cancel out', () => {
  const days = ['2026-03-05', '2026-03-06'].map((scheduledFor) => ({ scheduledFor }));
  const off = { scheduledFor: null };
  expect(historyOf([...days, off])).toEqual([]);
  expect(historyOf(days)).toMatchObject([
    { id: historyOf(days.slice(0, 1))[0]?.id, how: 'set', to: 'Fri Mar 6', at: '2026-03-04T10:01:00.000Z' },
  ]);
  expect(historyOf([...days, off], { apart: 10 })).toHaveLength(3);
  expect(historyOf(days, { actors: [ann, { name: 'Bob' }] })).toHaveLength(2);
  expect(historyOf([{ status: 'done' }, { status: 'open' }, { status: 'done' }])).toHaveLength(3);
});

test('only the newest sixty entries stay', () => {
  const changes = Array.from({ length: 61 }, (_, n) => ({ title: `${n}` }));
  const history = historyOf(changes, { apart: 10 });
  expect([history.length, history[0]?.to]).toEqual([60, '1']);
});
