import { afterEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeTask } from '#kit/plans.ts';
import { button, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { deadlineField, durationSelect, impactSegments } from './task-controls.ts';
import { taskPeekCard } from './window/task-peek-card.ts';

afterEach(() => document.body.replaceChildren());

test('a duration that is not among the choices comes first', () => {
  const store = makeStore({ tasks: [makeTask('Milk', { estimateMin: 25 })] });
  const [task] = store.data.tasks;
  const select = task && durationSelect(store, task);
  expect([select?.options.length, select?.options[0]?.text, select?.value]).toEqual([12, '25m', '25']);
});

test('the chosen impact is highlighted at once and reported once', () => {
  const told: string[] = [];
  const group = impactSegments('low', (impact) => told.push(impact));
  press('High', group);
  press('High', group);
  expect([told, button('High', group).ariaChecked, button('Low', group).ariaChecked]).toEqual([
    ['high'],
    'true',
    'false',
  ]);
});

test('the arrow keys choose an impact, and wrap around at the end', () => {
  const told: string[] = [];
  const group = impactSegments('low', (impact) => told.push(impact));
  document.body.append(group);
  button('Low').focus();
  for (const key of ['ArrowRight', 'ArrowLeft', 'ArrowLeft']) pressKey(key);
  expect(told).toEqual(['medium', 'low', 'high']);
  expect(document.activeElement).toBe(button('High'));
});

test('a deadline can be set, typed without a redraw at every digit, and removed with its time', () => {
  setClock('2026-03-04T10:00:00Z');
  const store = makeStore({ tasks: [makeTask('Milk')] });
  const task = () => store.data.tasks[0] ?? makeTask('');
  showInParts(document.body, () => deadlineField(store, task()));
  press('+ Deadline');
  expect(task().deadline).toBe('2026-03-04');
  expect(document.activeElement?.ariaLabel).toBe('Deadline date');

  const field = write('Deadline date', '0002-03-04');
  field.dispatchEvent(new KeyboardEvent('keydown', { key: '2', bubbles: true }));
  field.dispatchEvent(new Event('change'));
  expect([task().deadline, field.isConnected]).toEqual(['2026-03-04', true]);
  field.value = '2027-03-04';
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(task().deadline).toBe('2027-03-04');

  write('Deadline time (optional)', '17:00').dispatchEvent(new Event('change'));
  expect(task().deadlineTime).toBe('17:00');
  press('Remove the deadline');
  expect([task().deadline, task().deadlineTime]).toEqual([null, null]);
});

test('the peek card highlights a missed day, unless the task waits for somebody, and shortens a long note', () => {
  setClock('2026-03-04T10:00:00Z');
  const store = makeStore();
  const card = (fields: object) =>
    taskPeekCard(store, makeTask('Milk', { scheduledFor: '2026-03-03', ...fields }));
  expect(card({}).querySelector('.is-late')?.textContent).toBe('ScheduledYesterday');
  expect(card({ status: 'done' }).querySelector('.is-late')).toBeNull();
  expect(card({ kind: 'waiting' }).querySelector('.is-late')).toBeNull();
  const note = (length: number) =>
    card({ note: 'x'.repeat(length) }).querySelector('.peek-note')?.textContent;
  expect([note(160)?.length, note(161)?.slice(157)]).toEqual([160, 'xx…']);
});
