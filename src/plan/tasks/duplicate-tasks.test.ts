/*
 * Checks which tasks count as one task written down several times, and which of them is kept.
 * Tasks linked to the same Google task are grouped first, whatever they contain; the others are
 * compared by title and then by all their contents.
 */
import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import { impliedLaneId } from '#plan/boards/lanes.ts';
import type { Task } from '#plan/document/task-types.ts';
import { findTwinTasks } from './duplicate-tasks.ts';

/**
 * Each group becomes a list of ids with the kept task first, so one assertion covers both the
 * grouping and the choice.
 */
const found = (tasks: Task[]) =>
  findTwinTasks(makePlan({ tasks })).map(({ keep, drop }) => [keep.id, ...drop.map((task) => task.id)]);

test('tasks that read the same are twins, and the older one stays unless only the newer is on Google', () => {
  const old = makeTask('Buy milk', { id: 'old', createdAt: '2024-01-01T08:00:00.000Z' });
  // Folded spaces, the cut-off ending and lower case turn this title into "buy milk", the same as
  // the older one's.
  const young = makeTask('  buy   MILK. ', { id: 'young', createdAt: '2024-01-02T08:00:00.000Z' });
  expect(found([young, old])).toEqual([['old', 'young']]);
  expect(found([old, { ...young, gtaskId: 'g' }])).toEqual([['young', 'old']]);
});

test('a task that was typed into the only column of a list is a twin of one that came there otherwise', () => {
  // The implied column counts as no column at all, so it equals the null of the other task.
  const typed = makeTask('Buy milk', { id: 'typed', listId: 'l-shop', laneId: impliedLaneId('l-shop') });
  expect(found([typed, { ...typed, id: 'other', laneId: null }])).toHaveLength(1);
});

test('what a person could tell apart stays apart', () => {
  const milk = makeTask('Buy milk', { id: 'one' });
  // Most of these change one part of the compared key. `released` and `twinKept` instead keep the
  // task from being compared by contents at all.
  const differences: Partial<Task>[] = [
    { title: 'Buy oat milk' },
    { status: 'done', doneAt: '2024-01-03T08:00:00.000Z' },
    { status: 'released' },
    { scheduledFor: '2024-01-03' },
    { listId: 'l-shop' },
    { laneId: 'ln-kitchen' },
    { doneFromLaneId: 'ln-kitchen' },
    { bandId: 'ln-upstairs' },
    { assignee: 'ca:ben' },
    { note: 'two litres' },
    { impact: 'high' },
    { starred: true },
    { remindAt: '2024-01-03T08:00' },
    { twinKept: true },
  ];
  for (const difference of differences) {
    expect(found([milk, { ...milk, id: 'two', ...difference }]), JSON.stringify(difference)).toEqual([]);
  }
});

test('of several tasks linked to one Google task, the one changed last stays, whatever they contain', () => {
  // "three" has the same contents as "one" but stays out of the result: "one" is already settled
  // by its Google link, which leaves "three" without a partner.
  const one = makeTask('Buy milk', { id: 'one', gtaskId: 'g', updatedAt: '2024-01-02T08:00:00.000Z' });
  const two = makeTask('Buy bread', { id: 'two', gtaskId: 'g', updatedAt: '2024-01-03T08:00:00.000Z' });
  const three = makeTask('Buy milk', { id: 'three' });
  expect(found([one, two, three])).toEqual([['two', 'one']]);
});

test('a title of many dots takes no more time than any other', () => {
  // The dots are not at the end, so none may be cut. A backtracking pattern for trailing dots
  // would start again at each of them and take quadratic time.
  const title = `${'.'.repeat(100_000)}x`;
  const start = performance.now();
  expect(found([makeTask(title, { id: 'one' }), makeTask(`${title}.`, { id: 'two' })])).toHaveLength(1);
  expect(performance.now() - start).toBeLessThan(1000);
});
