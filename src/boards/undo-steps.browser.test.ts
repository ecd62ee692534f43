import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { drag } from '#kit/drag.ts';
import { openFrame } from '#kit/frame.ts';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { button, field } from '#kit/screen.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { deadlinePanel } from './features/feature-panels.ts';

const run = makeGoal('Run');
const home = makeList('Home');

beforeEach(() => page.viewport(1100, 900));
afterEach(() => document.body.replaceChildren());

const presses: [string, (store: PlanStore) => void][] = [
  [
    'Changed the deadline',
    (store) => {
      document.body.append(deadlinePanel({ store, kind: 'goal', id: run.id }) ?? '');
      field('Deadline').value = '2026-04-01';
      field('Deadline').dispatchEvent(new Event('change'));
    },
  ],
  [
    'Moved to Home',
    () => {
      const row = makeDraggable(document.createElement('p'), 't-paint', 'task');
      document.body.append(row);
      drag(row, button('Home'));
    },
  ],
  ['Renamed the goal', (store) => store.renameBoard('goal', run.id, 'Walk')],
  ['Renamed the list', (store) => store.renameBoard('list', home.id, 'House')],
];

test.each(presses)('"%s" is a separate step, so that undo takes back nothing older', (step, act) => {
  const { store } = openFrame({
    goals: [run],
    lists: [home, makeList('Work')],
    tasks: [makeTask('Paint', { listId: 'l-work' }), makeTask('Sweep', { listId: home.id })],
  });
  act(store);
  expect(store.undo()).toBe(step);
});
