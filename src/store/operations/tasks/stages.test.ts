import { expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('statuses can be added before the done one, moved and deleted', () => {
  const store = makeStore();
  const labels = () => store.stages.map((stage) => stage.label);
  expect(store.addStage('  ', 10)).toBeNull();
  const added = store.addStage(' Testing ', 10)?.id ?? '';
  expect(labels()).toEqual(['Inbox', 'Waiting', 'Active', 'In review', 'Testing', 'Done']);
  store.moveStage(added, 99);
  store.updateStage('stage-inbox', { label: 'New' });
  expect(labels()).toEqual(['New', 'Waiting', 'Active', 'In review', 'Done', 'Testing']);
  store.deleteStage('stage-waiting');
  expect(store.stages.map((stage) => stage.order)).toEqual([0, 1, 2, 3, 4]);
  expect(store.undo()).toBe('Removed the status');
  expect(labels()).toHaveLength(6);
});

test('undo brings back a removed default status, and keeps the statuses added since', async () => {
  const store = makeStore();
  store.deleteStage('stage-review');
  await Promise.resolve();
  store.addStage('Blocked', 10);
  store.undo();
  expect(store.stages.map(({ label }) => label).sort()).toEqual([
    ...['Active', 'Blocked', 'Done'],
    ...['In review', 'Inbox', 'Waiting'],
  ]);
});

test('a status makes its task done, open or waiting, and undo takes the status back as well', () => {
  const store = makeStore({ tasks: [makeTask('Write', { stageId: 'stage-active' })] });
  const set = (stageId: string | null) => {
    store.setTaskStage('t-write', stageId);
    const [write] = store.data.tasks;
    return [write?.status, write?.kind, write?.stageId];
  };
  expect(set('stage-done')).toEqual(['done', 'action', 'stage-done']);
  expect(set('stage-review')).toEqual(['open', 'action', 'stage-review']);
  expect(set('stage-done')).toEqual(['done', 'action', 'stage-done']);
  expect(set('stage-waiting')).toEqual(['open', 'waiting', 'stage-waiting']);
  expect(set('no such status')).toEqual(['open', 'waiting', null]);

  set('stage-done');
  store.undo();
  expect(store.data.tasks[0]).toMatchObject({ status: 'open', stageId: null });
  store.toggleTaskDone('t-write');
  expect(store.data.tasks[0]?.stageId).toBe('stage-done');
  store.toggleTaskDone('t-write');
  expect(store.data.tasks[0]?.stageId).toBeNull();
});
