import { expect, test, vi } from 'vitest';
import { makeNote, makeTask } from '#kit/plans.ts';
import { makeSketch } from '#kit/sketches.ts';
import { makeStore } from '#kit/stores.ts';
import { undoNewest } from './undo.ts';

test('what somebody has written or drawn for a while can be put back after one Ctrl+Z too many', () => {
  const store = makeStore({ tasks: [makeTask('Call')], notes: [makeNote('Plan')] });
  const toast = vi.fn();
  const undo = () => undoNewest({ store, toast, current: 'today', query: '', go: vi.fn() });
  const field = {};
  for (const note of ['Ask for', 'Ask for the key']) {
    store.goOn(field, 'Changed the description', () => store.updateTask('t-call', { note }));
  }
  const sketch = makeSketch({ id: 'sk-map' });
  store.batch('Added a sketch', () => store.updateNote('n-plan', { sketches: [sketch] }));
  store.toggleTaskDone('t-call');
  for (let press = 0; press < 3; press += 1) undo();
  expect(store.data).toMatchObject({ tasks: [{ status: 'open' }], notes: [{ title: 'Plan' }] });
  expect([store.data.tasks[0]?.note, store.data.notes[0]?.sketches]).toEqual([undefined, undefined]);

  const [tick, ...others] = toast.mock.calls;
  expect(tick).toEqual(['Undone — marked done.', undefined, undefined]);
  const other = makeSketch({ id: 'sk-other' });
  store.applying(() => {
    store.updateTask('t-call', { title: 'Call Ann', note: 'Bring it back' });
    store.updateNote('n-plan', { sketches: [other] });
  });
  for (const [, label, putBack] of others) {
    expect(label).toBe('Put it back');
    putBack();
  }
  expect(store.data.tasks[0]).toMatchObject({ title: 'Call Ann', note: 'Ask for the key\nBring it back' });
  expect(store.data.notes[0]?.sketches).toEqual([sketch, other]);
  undo();
  expect(toast).toHaveBeenLastCalledWith(
    'Undone — changed the description.',
    'Put it back',
    expect.anything(),
  );

  // What was taken out comes back by itself.
  store.batch('Removed a sketch', () => store.updateNote('n-plan', { sketches: undefined }));
  undo();
  expect(toast).toHaveBeenLastCalledWith('Undone — removed a sketch.', undefined, undefined);

  // What was saved together with a text comes back with it.
  const saved = { title: 'Interview', description: 'Ask for Dana' };
  const { id } = store.addLocalEvent({ title: 'Visit', date: '2026-03-04' });
  store.batch('Changed the event', () => store.updateLocalEvent(id, saved));
  undo();
  expect(store.data.events).toMatchObject([{ title: 'Visit' }]);
  toast.mock.lastCall?.[2]?.();
  expect(store.data.events).toMatchObject([saved]);
});
