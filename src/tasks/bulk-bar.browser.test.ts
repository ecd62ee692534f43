import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { showLayers } from '#kit/layers.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import '#foundation/theme.css';
import { Signal } from '#foundation/signals.ts';
import { bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import '#shell/shell.css';
import type { PlanStore } from '#store/plan-store.ts';
import './bulk-bar.ts';
import { drawStretches } from './row/long-lists.ts';
import {
  bindTaskSelection,
  clearTaskSelection,
  selectedTaskIds,
  toggleTaskPicked,
} from './row/task-selection.ts';

const today = '2026-03-02';

afterEach(() => {
  vi.restoreAllMocks();
  clearTaskSelection();
  setChildren(document.body);
  document.documentElement.classList.remove('is-selecting');
});

const rowsOf = (tasks: readonly Task[]) =>
  tasks.map(({ id: task }) => buildElement('p', { dataset: { task } }, task));

/** Selects tasks and shows the bar for them, on a page with their rows if there is none. */
function pick(...tasks: Task[]) {
  if (!document.querySelector('main')) document.body.append(buildElement('main', null, rowsOf(tasks)));
  setClock(`${today}T10:00:00Z`);
  const lists = [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Home')];
  const store = makeStore({ tasks, lists });
  for (const { id } of tasks) toggleTaskPicked(id);
  showLayers(store);
  letBarRise();
  return store;
}

/** Ends the movement with which the bar appears. */
function letBarRise(): void {
  for (const rise of document.getAnimations()) rise.finish();
}

const bar = () => document.querySelector<HTMLElement>('.bulk-bar');
const button = (name: string) =>
  [...(bar()?.querySelectorAll('button') ?? [])].find((each) => each.textContent?.startsWith(name));
const fields = (tasks: readonly Task[]) =>
  tasks.map(({ scheduledFor, scheduledStart, shortlisted, status }) =>
    [scheduledFor?.slice(8), scheduledStart, shortlisted && 'listed', status].filter(Boolean).join(' '),
  );

const timed = { scheduledFor: '2026-03-09', scheduledStart: '15:00' };

test.for([
  ['Today', '02 15:00 listed open, 02 listed open'],
  ['In a couple of days', '04 15:00 open, 04 open'],
  ['No date', 'open, open'],
  ['Shortlist', '09 15:00 listed open, 02 listed open'],
  ['Done', '09 15:00 done, done'],
  ['Delete', ''],
])('“%s” changes all picked tasks in one step', async ([name = '', after = '']) => {
  const store = pick(makeTask('Call', timed), makeTask('Write'));
  const before = fields(store.data.tasks);
  await userEvent.click(button(name) ?? document.body);
  expect(fields(store.data.tasks).join(', ')).toBe(after);
  expect(Boolean(bar())).toBe(name !== 'Delete');
  store.undo();
  expect(fields(store.data.tasks)).toEqual(before);
});

const pressUndo = () => document.querySelector<HTMLElement>('.toast-act')?.click();

test('a toast offers to undo a bulk action, and on touch screens nothing speaks of Ctrl+Z', async () => {
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  const store = pick(makeTask('Call', timed), makeTask('Write'));
  const lists = () => store.data.tasks.map(({ listId }) => listId);
  const before = lists();
  await userEvent.click(button('Move to a list') ?? document.body);
  await userEvent.click(page.getByText('Home'));
  expect(lists()).toEqual(['l-home', 'l-home']);
  pressUndo();
  expect(lists()).toEqual(before);

  expect(button('Delete')?.textContent).toBe('Delete');
  await userEvent.click(button('Delete') ?? document.body);
  expect(store.data.tasks).toEqual([]);
  pressUndo();
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['Call', 'Write']);
});

test('an action that is pressed twice can be undone, where the second press changes nothing', async () => {
  const store = pick(makeTask('Call'), makeTask('Write'));
  for (let press = 0; press < 2; press++)
    await userEvent.click(button('In a couple of days') ?? document.body);
  pressUndo();
  expect(fields(store.data.tasks)).toEqual(['open', 'open']);
});

test('a press that was on its way when the bar came reaches the row below it', () => {
  const store = pick(makeTask('Call'));
  const { x = 0, y = 0, width = 0, height = 0 } = bar()?.getBoundingClientRect() ?? {};
  const isOnBar = () => bar()?.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  for (let time = 0; time < 2; time++) {
    toggleTaskPicked('t-call');
    showLayers(store);
  }
  expect(isOnBar()).toBe(false);
  letBarRise();
  expect(isOnBar()).toBe(true);
});

test('deleting a single repeating task asks whether its series goes, too', async () => {
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const store = pick(makeTask('Heart pill', { scheduledFor: '2026-03-02', repeat }));
  await userEvent.click(button('Delete') ?? document.body);
  expect(store.data.tasks).toHaveLength(1);
  await userEvent.click(page.getByRole('button', { name: 'This task' }));
  const open = () => store.data.tasks.filter(({ status }) => status === 'open');
  await expect.poll(() => open().map(({ scheduledFor }) => scheduledFor)).toEqual(['2026-03-03']);
});

test('the bar says beforehand what an action will change, and disables those that change nothing', () => {
  pick(
    makeTask('Call', { ...timed, status: 'done', shortlisted: true }),
    makeTask('Ask', { status: 'done', shortlisted: true, kind: 'waiting' }),
  );
  expect(bar()?.querySelector('.bulk-head')?.textContent).toContain('2 selectedaction · waiting');
  expect(button('No date')?.textContent).toBe('No date1 loses a day you had chosen');
  const dead = [...(bar()?.querySelectorAll<HTMLButtonElement>('button:disabled') ?? [])];
  expect(dead.map(({ title }) => title)).toEqual([
    'Nothing to do — all of these are already on the shortlist',
    'Nothing to do — 2 of these are already done',
  ]);
});

test('all selected tasks move to another list, and clearing the selection removes the bar', async () => {
  const store = pick(makeTask('Call'), makeTask('Write'));
  await userEvent.click(button('Move to a list') ?? document.body);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(store.data.tasks.map(({ listId }) => listId)).toEqual(['l-home', 'l-home']);
  expect(store.undoLabel).toBe('Moved 2 into a list');
  await userEvent.click(button('Clear') ?? document.body);
  expect([bar(), document.documentElement.classList.contains('is-selecting')]).toEqual([null, false]);
});

describe('what the page doesn’t show any more isn’t selected any more', () => {
  const look = new Signal('');
  const show = (next: string) => () => {
    look.value = next;
  };

  /** Shows a long list of open tasks, whose rows are only drawn near the visible part, and selects two of them. */
  function pickInList(): PlanStore {
    const store = makeStore({ tasks: Array.from({ length: 90 }, (_, at) => makeTask(`Task ${at}`)) });
    const main = buildElement('main');
    main.style.cssText = 'height: 400px; overflow: auto';
    document.body.append(main);
    showInParts(main, () => {
      const open = store.data.tasks.filter(({ status }) => status === 'open');
      if (look.value === 'turned') open.reverse();
      const shown = look.value === 'sought' ? open.filter(({ title }) => title.endsWith('2')) : open;
      const list = makeDiv('', drawStretches('rows', shown, rowsOf));
      list.hidden = look.value === 'folded';
      return list;
    });
    for (const id of ['t-task-1', 't-task-2']) toggleTaskPicked(id);
    showLayers(store);
    return store;
  }

  test.each<[string, (store: PlanStore) => void, string[]]>([
    ['after an action', () => button('Done')?.click(), []],
    ['after somebody else has changed it', (store) => store.toggleTaskDone('t-task-1'), ['t-task-2']],
    ['in a search', show('sought'), ['t-task-2']],
    ['in a folded part', show('folded'), []],
    ['but it is where rows wait to be drawn', show('turned'), ['t-task-1', 't-task-2']],
  ])('%s', (_, change, left) => {
    onTestFinished(show(''));
    const store = pickInList();
    expect(selectedTaskIds(store)).toEqual(['t-task-1', 't-task-2']);
    change(store);
    drawNow();
    expect(selectedTaskIds(store)).toEqual(left);
  });
});

test('Tab leads from a selected task to the bar and back, and clearing the selection returns to the task', async () => {
  const main = buildElement('main', { tabIndex: -1 });
  const rows = ['Call', 'Write'].map((title) =>
    buildElement(
      'div',
      { dataset: { task: `t-${title.toLowerCase()}`, record: title } },
      buildElement('button', null, title),
    ),
  );
  main.append(...rows);
  document.body.append(main);
  pick(makeTask('Call'));
  const focused = () => document.activeElement?.textContent;
  rows[0]?.querySelector('button')?.focus();
  await userEvent.tab();
  expect(focused()).toBe('Clear');
  await userEvent.tab({ shift: true });
  expect(focused()).toBe('Call');
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  expect([bar(), focused()]).toEqual([null, 'Call']);
  await userEvent.tab();
  expect(focused()).toBe('Write');
});

test('on a phone a single task moves within its list by buttons, which leave the others in their places', async () => {
  const tasks = [makeTask('First'), makeTask('Second')];
  const rows = tasks.map(({ id }) => buildElement('div', { class: 'row', dataset: { task: id } }, id));
  const list = makeDiv('', rows);
  const drop = vi.fn();
  bindSortableDrop(list, '.row', { kind: 'task', drop });
  document.body.append(buildElement('main', null, list));
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  const store = makeStore({ tasks });
  toggleTaskPicked('t-first');
  showLayers(store);
  vi.restoreAllMocks();
  expect([button('Move up')?.disabled, button('Move down')?.disabled]).toEqual([true, false]);
  button('Move down')?.click();
  expect(drop.mock.calls).toEqual([[{ kind: 'task', id: 't-first' }, 2]]);
  letBarRise();
  const placeOfDone = () => button('Done')?.getBoundingClientRect().bottom;
  const before = placeOfDone();
  toggleTaskPicked('t-second');
  drawNow();
  expect([button('Move down'), placeOfDone()]).toEqual([undefined, before]);
});

test('on a phone, the task that buttons move down its list stays in sight above the bar', async () => {
  await page.viewport(390, 800);
  const tasks = Array.from({ length: 20 }, (_, at) => makeTask(`Task ${at}`));
  const rows = tasks.map(({ id }) =>
    buildElement('div', { class: 'task', style: { height: '60px' }, dataset: { task: id } }, id),
  );
  const list = makeDiv('', rows);
  const [, moved] = rows;
  const drop = (_: unknown, index: number) => list.children[index]?.before(moved ?? '');
  bindSortableDrop(list, '.task', { kind: 'task', drop });
  document.body.append(buildElement('main', { class: 'main' }, list));
  toggleTaskPicked('t-task-1');
  showLayers(makeStore({ tasks }));
  letBarRise();
  for (let press = 0; press < 15; press++) button('Move down')?.click();
  expect(list.children[16]).toBe(moved);
  const { top = 0 } = bar()?.getBoundingClientRect() ?? {};
  expect(moved?.getBoundingClientRect().bottom).toBeLessThanOrEqual(top);
});

test('on a phone, a task that a finger has held stays in sight above the bar, and so does the next one', async () => {
  await page.viewport(390, 800);
  const tasks = Array.from({ length: 20 }, (_, at) => makeTask(`Task ${at}`));
  const rows = tasks.map(({ id }) => {
    const row = buildElement('div', { class: 'task', dataset: { record: id } }, id);
    row.style.height = '60px';
    bindTaskSelection(row, id);
    return row;
  });
  document.body.append(buildElement('main', { class: 'main' }, rows));
  showLayers(makeStore({ tasks }));
  const [held, next] = rows.slice(10);
  if (!held) throw new Error('There is no such row.');
  const touches = [new Touch({ identifier: 1, target: held })];
  held.dispatchEvent(new TouchEvent('touchstart', { touches }));
  await expect.poll(bar).not.toBeNull();
  letBarRise();
  const { top = 0 } = bar()?.getBoundingClientRect() ?? {};
  expect(next?.getBoundingClientRect().bottom).toBeLessThanOrEqual(top);
});

test.each([1280, 390])('toasts appear above the bar in a window %d pixels wide', async (width) => {
  await page.viewport(width, 800);
  pick(makeTask('Call'), makeTask('Write'));
  showLightToast('Marked done', Number.POSITIVE_INFINITY);
  const edgeOf = (selector: string, edge: 'top' | 'bottom') =>
    document.querySelector(selector)?.getBoundingClientRect()[edge] ?? 0;
  await expect.poll(() => edgeOf('.bulk-bar', 'top') - edgeOf('.toast', 'bottom')).toBeGreaterThan(0);
});
