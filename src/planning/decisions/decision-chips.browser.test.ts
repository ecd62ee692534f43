import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeTask } from '#kit/plans.ts';
import { buttonsNamed, field, press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type DecisionOptions, renderDecisionChips } from './decision-chips.ts';

// A Thursday.
beforeEach(() => setClock('2026-04-16T12:00:00Z'));

const taskOf = ({ data }: PlanStore) => data.tasks.find(({ id }) => id === 't-call');

/** Shows the buttons for a task. They are drawn again after each decision. */
function show(fields: Partial<Task> = {}, options: DecisionOptions = {}): PlanStore {
  const store = makeStore({ tasks: [makeTask('Call', fields), makeTask('Other')] });
  const page = document.createElement('main');
  document.body.append(page);
  const nothing = () => document.createElement('i');
  showInParts(page, () => {
    const task = taskOf(store);
    return task ? renderDecisionChips(store, task, options) : nothing();
  });
  onTestFinished(() => document.body.replaceChildren());
  return store;
}

const planned = { scheduledFor: '2026-04-14', scheduledStart: '09:00', shortlisted: true };

test.each<[string, DecisionOptions, says: string, becomes: Partial<Task> | undefined]>([
  ['Today', {}, 'On today', { scheduledFor: '2026-04-16', scheduledStart: '09:00' }],
  ['Sat', { day: '2026-04-18' }, 'Moved to Sat Apr 18', { scheduledFor: '2026-04-18' }],
  ['Tomorrow', {}, 'Moved to tomorrow', { scheduledFor: '2026-04-17' }],
  ['Next week', { onToday: true }, 'Moved to Mon Apr 20', { scheduledFor: '2026-04-20' }],
  // While another day is being planned, these count from that day.
  ['Sat', { onToday: true, day: '2026-04-17' }, 'Moved to Sat Apr 18', { scheduledFor: '2026-04-18' }],
  ['Next week', { onToday: true, day: '2026-04-24' }, 'Moved to Mon Apr 27', { scheduledFor: '2026-04-27' }],
  ['Next month', { suggest: true }, 'Moved to Fri May 1', { scheduledFor: '2026-05-01' }],
  ['Someday', { onToday: true }, 'Moved to Someday', { scheduledFor: null, reviewOff: true }],
  ['Someday', { stale: true }, 'Moved to Someday', { scheduledStart: null, shortlisted: false }],
  ['No date', { suggest: true }, 'Date removed', { scheduledFor: null, scheduledStart: null }],
  ['Yes, keep it', { stale: true }, 'Kept. Not asking again for 90 days', { keptOn: '2026-04-16' }],
  ['Mark done', {}, 'Marked done', { status: 'done' }],
  ['Delete', {}, 'Deleted', undefined],
])('“%s” with %o changes the task, and its Undo takes back only that', (name, options, says, becomes) => {
  const calls: string[] = [];
  const store = show(planned, {
    ...options,
    after: () => calls.push('after'),
  });
  press(name);
  expect(toastText()).toBe(says);
  if (becomes) expect(taskOf(store)).toMatchObject(becomes);
  else expect(taskOf(store)).toBeUndefined();

  store.batch('Renamed', () => store.updateTask('t-other', { title: 'Renamed' }));
  press('Undo');
  expect(taskOf(store)).toMatchObject({ ...planned, status: 'open' });
  expect(store.undoLabel).toBe('Renamed');
  expect(calls).toEqual(['after']);
});

test('a task that was marked done elsewhere stays done, and Undo takes back nothing older', () => {
  const store = show(planned);
  store.toggleTaskDone('t-call');
  press('Today');
  expect(taskOf(store)).toMatchObject({ status: 'done', ...planned });
  press('Mark done');
  expect(taskOf(store)?.status).toBe('done');
  expect(toastText()).toBe('Marked done');
  expect(buttonsNamed('Undo')).toEqual([]);
});

test('“Later” opens the other days, and the field for a date can be used or left', () => {
  const store = show({}, { undated: true });
  expect(buttonsNamed('Pick a date')).toEqual([]);
  press('Later ▾');
  expect(buttonsNamed('No date')).toEqual([]);
  press('Pick a date');
  field('Pick a date').blur();
  drawNow();
  expect(buttonsNamed('Pick a date')).toHaveLength(1);
  press('Pick a date');
  write('Pick a date', '2026-04-30').blur();
  drawNow();
  expect(taskOf(store)?.scheduledFor).toBe('2026-04-30');
  expect(buttonsNamed('Pick a date')).toEqual([]);
});
