import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '#foundation/ui/double-click.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import {
  bindTaskSelection,
  clearTaskSelection,
  selectedTaskIds,
  setSelectionAnchor,
  taskRowSelector,
} from './task-selection.ts';

const main = buildElement('main');
const opened = vi.fn();
const store = makeStore({ tasks: ['A', 'B', 'C', 'D', 'E'].map((title) => makeTask(title)) });

beforeEach(() => {
  document.body.append(main);
  showInParts(main, drawRows);
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  opened.mockClear();
  clearTaskSelection();
  setSelectionAnchor(null);
  main.remove();
});

function drawRows(): HTMLElement {
  return makeDiv(
    '',
    store.data.tasks.map(({ id, title }) => {
      const row = makeDraggable(makeDiv('', makeButton('tick', opened), makeSpan('title', title)), id);
      row.addEventListener('click', opened);
      bindTaskSelection(row, id);
      return row;
    }),
  );
}

const row = (title: string): HTMLElement => {
  const found = [...main.querySelectorAll<HTMLElement>(taskRowSelector)].find(
    (each) => each.textContent === title,
  );
  if (!found) throw new Error(title);
  return found;
};
const click = (title: string, how: MouseEventInit = {}) =>
  row(title).dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ...how }));
const picked = () =>
  selectedTaskIds(store)
    .map((id) => id.slice(2).toUpperCase())
    .join('');
const shown = () => [...main.querySelectorAll('.picked')].map((each) => each.textContent).join('');

test('Ctrl selects one row, Shift all rows from there on, also upwards, and earlier selections stay', () => {
  click('D', { shiftKey: true });
  expect(picked()).toBe('D');
  click('B', { shiftKey: true });
  expect(picked()).toBe('BCD');
  click('C', { ctrlKey: true });
  expect([picked(), shown()]).toEqual(['BD', 'BD']);
  click('E', { shiftKey: true });
  expect(picked()).toBe('BCDE');
  expect(opened).not.toHaveBeenCalled();
  click('A');
  expect([picked(), opened.mock.calls.length]).toEqual(['BCDE', 1]);
});

test('while tasks are selected, a press on the box before a title selects, too', () => {
  const onBox = { detail: 1, clientX: -1 };
  click('A', onBox);
  expect([picked(), opened.mock.calls.length]).toEqual(['', 1]);
  click('B', { ctrlKey: true });
  click('C', onBox);
  click('D', onBox);
  click('C', onBox);
  expect([picked(), opened.mock.calls.length]).toEqual(['BD', 1]);
});

test('a double click on the box selects, too', async () => {
  main.append(buildElement('style', null, '[data-task] { padding-left: 40px } .tick { display: none }'));
  click('A', { ctrlKey: true });
  await userEvent.dblClick(row('B'), { position: { x: 20, y: 8 } });
  expect(picked()).toBe('AB');
});

test('a row stays where it was pressed when others become taller by the selection', () => {
  const style = `
    main { height: 40px; overflow: auto; overflow-anchor: none }
    [data-task] { height: 30px }
    :has(> .picked) > [data-task="t-a"] { height: 90px }`;
  main.append(buildElement('style', null, style));
  main.scrollTop = 50;
  const topOfC = () => row('C').getBoundingClientRect().top;
  const before = topOfC();
  click('C', { ctrlKey: true });
  expect([picked(), topOfC()]).toEqual(['C', before]);
  click('C', { ctrlKey: true });
  expect([picked(), topOfC()]).toEqual(['', before]);
});

test('rows out of sight between two others aren’t selected with them', () => {
  main.append(buildElement('style', null, '[data-task="t-c"] { display: none }'));
  click('B', { ctrlKey: true });
  click('D', { shiftKey: true });
  expect(picked()).toBe('BD');
});

test('a deleted task is no longer selected', () => {
  click('A', { metaKey: true });
  click('E', { metaKey: true });
  const { tasks } = store.data;
  store.data.tasks = tasks.filter(({ title }) => title !== 'A');
  expect(picked()).toBe('E');
  store.data.tasks = tasks;
  expect(picked()).toBe('E');
});

function touch(type: string, target: HTMLElement, x = 0): void {
  const touches = type === 'touchend' ? [] : [new Touch({ identifier: 1, target, clientX: x, clientY: 0 })];
  target.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }));
}

test('a long press selects a task, and the click at its end opens nothing', () => {
  vi.useFakeTimers();
  touch('touchstart', row('A'));
  touch('touchmove', row('A'), 30);
  vi.advanceTimersByTime(600);
  expect(picked()).toBe('');
  touch('touchend', row('A'));

  touch('touchstart', row('B'));
  touch('touchmove', row('B'), 2);
  vi.advanceTimersByTime(500);
  touch('touchend', row('B'));
  click('B');
  expect([picked(), opened.mock.calls.length]).toEqual(['B', 0]);

  touch('touchstart', row('B'));
  vi.advanceTimersByTime(500);
  expect(picked()).toBe('');
  touch('touchend', row('B'));
  click('B');
});

test('a task that a finger has dragged is not selected afterwards, even if nothing took it', async () => {
  // The touch stays with the row on which it began, whatever is drawn in the meantime.
  const target = row('A');
  touch('touchstart', target);
  await vi.waitFor(() => expect(shown()).toBe('A'));
  await new Promise((rested) => setTimeout(rested, 100));
  touch('touchmove', target, 60);
  touch('touchend', target);
  expect([picked(), shown()]).toEqual(['', '']);
  // Until the next press, a click would count as the end of this one.
  target.dispatchEvent(new PointerEvent('pointerdown'));
});

test('while rows are selected, a tap on a phone selects more, and the tick still works', () => {
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  click('A');
  expect([picked(), opened.mock.calls.length]).toEqual(['', 1]);
  click('A', { ctrlKey: true });
  click('C');
  expect(picked()).toBe('AC');
  row('D').querySelector('button')?.click();
  expect([picked(), opened.mock.calls.length]).toEqual(['AC', 3]);
});
