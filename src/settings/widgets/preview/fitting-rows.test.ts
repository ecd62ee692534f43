import { expect, test } from 'vitest';
import type { WidgetRow } from '#plan/widgets/content-types.ts';
import { fittingRows } from './fitting-rows.ts';

const group: WidgetRow = { t: 'group', label: 'Today', tone: 'quiet' };
const task: WidgetRow = {
  ...{ t: 'task', kind: 'task', id: 't', title: 'Call', meta: '', metaTone: 'quiet' },
  ...{ ring: 'low', done: false, pinned: false, url: '' },
};

test.each([
  ['all that fit in half the room', [task, task], 160, [2, 0, 80]],
  ['the first one even without room', [task], 20, [1, 0, 42]],
  ['the rest in a line', [task, task, task, task], 240, [2, 2, 108]],
  ['no heading without a task under it', [group, task, group, task], 260, [2, 1, 98]],
])('the rows beside a grid: %s', (_, rows, room, [shown, more, height]) => {
  const fitting = fittingRows(rows, room as number);
  expect([fitting.rows.length, fitting.more, fitting.height]).toEqual([shown, more, height]);
});
