import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { part } from '#foundation/ui/parts.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeGoal, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, holdAnimations, press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Task } from '#plan/document/task-types.ts';
import { registerOpeners } from '#shell/openers.ts';
import { undoNewest } from '#shell/undo.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { closeTaskWindow, openTaskWindow } from '#tasks/window/task-window.ts';
import { renderTaskRow, type TaskRowOptions } from './task-row.ts';
import { clearTaskSelection, selectedTaskIds } from './task-selection.ts';

registerOpeners({ openTaskWindow });

const main = buildElement('main');
beforeEach(() => document.body.append(main));
afterEach(() => {
  closeTaskWindow();
  clearTaskSelection();
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/** Shows all tasks of a plan as a page does, with a redraw after each change. */
function showRows(store: PlanStore, options: TaskRowOptions = {}): () => HTMLElement[] {
  showInParts(main, () =>
    makeDiv(
      '',
      store.data.tasks.map((task) => renderTaskRow(store, task, { ...options })),
    ),
  );
  return () => [...main.querySelectorAll<HTMLElement>('.task')];
}

/** The rows of the open tasks, as most pages show them. */
const openRows = (store: PlanStore) =>
  store.data.tasks.filter(({ status }) => status === 'open').map((task) => renderTaskRow(store, task));

const statuses = (store: PlanStore) => store.data.tasks.map(({ status }) => status);
const isWindowOpen = () => document.querySelector('.tw') !== null;

describe('the line under the title', () => {
  const chips = (fields: Partial<Task>, options: TaskRowOptions = {}, settings = {}): string[] => {
    setClock('2026-03-04T10:00:00Z');
    const store = makeStore({
      settings: { taskDeadlines: true, ...settings },
      pillars: [makePillar('Body')],
      goals: [makeGoal('Run far', { pillarId: 'p-body' })],
      lists: [makeList('Home', { hue: 40 })],
      events: [makeEvent('Review', '2026-03-04')],
      tasks: [makeTask('Task', { listId: 'l-home', ...fields })],
    });
    showRows(store, options);
    return [...main.querySelectorAll('.meta > *')].map(
      (chip) => `${chip.textContent}${/is-\w+/.exec(chip.className)?.[0] ?? ''}`,
    );
  };
  const waiting = { person: ' Ana ', since: '2026-03-01', nudgeOn: null, ghostAfterDays: 14 };

  test.each<[name: string, fields: Partial<Task>, options: TaskRowOptions, expected: string[]]>([
    ['where it lies', {}, {}, ['Home']],
    ['its goal before its list', { goalId: 'g-run-far' }, {}, ['→ Run far']],
    ['a list that is gone', { listId: 'l-gone' }, {}, ['No listis-none']],
    [
      'nothing that the page says itself',
      { scheduledFor: '2026-03-04' },
      { showWhere: false, showWhen: true, pageDay: '2026-03-04' },
      [],
    ],
    ['a day, or the way to one', {}, { showWhere: false, showWhen: true }, ['+ dayis-none']],
    [
      'time, day, event, repeat and reminder in this order',
      {
        scheduledFor: '2026-03-05',
        scheduledStart: '15:00',
        eventId: 'ev-review',
        repeat: { unit: 'week', n: 2, from: 'scheduled' },
        remindAt: '2026-03-05T14:30',
      },
      { showWhere: false, showWhen: true },
      ['3 PM', 'tomorrow', 'Review', '↻ 2w', '🔔 2:30 PM'],
    ],
    ['an event that is not there', { eventId: 'ev-gone' }, { showWhere: false }, ['event']],
    ['whom it waits for', { kind: 'waiting', waiting }, { showWhere: false }, ['waiting on Ana']],
    [
      'that nobody answers',
      { kind: 'waiting', waiting: { ...waiting, since: '2026-02-10' } },
      { showWhere: false },
      ['no reply · 22dis-ghosted'],
    ],
    [
      'a day that has passed as late',
      { scheduledFor: '2026-03-03' },
      { showWhere: false, showWhen: true },
      ['yesterdayis-late'],
    ],
    ['impact only above the lowest', { impact: 'high' }, { showWhere: false }, ['Highis-high']],
  ])('shows %s', (_name, fields, options, expected) => {
    expect(chips(fields, options)).toEqual(expected);
  });

  test.each([
    ['2026-03-04', '2026-03-04', 'due todayis-tight', 'Due 2026-03-04 — today.'],
    ['2026-03-03', null, 'due yesterdayis-tight', 'Due 2026-03-03 — 1 day ago.'],
    ['2026-03-06', null, 'due in 2 days', 'Due 2026-03-06 — in 2 days. Press to change it.'],
    [
      '2026-03-06',
      '2026-03-07',
      'due in 2 daysis-tight',
      'Due 2026-03-06, but it is on 2026-03-07 — a day later than it is due.',
    ],
  ])('says of a deadline on %s, planned for %s: %s', (deadline, scheduledFor, text, title) => {
    expect(chips({ deadline, scheduledFor }, { showWhere: false })).toEqual([text]);
    expect(main.querySelector('.m-due')?.getAttribute('title')).toBe(title);
  });
});

describe('the tick', () => {
  beforeEach(() => vi.useFakeTimers());

  test.each(['open', 'done'] as const)(
    'of an %s task counts at once, and another press takes it back',
    (status) => {
      const store = makeStore({ tasks: [makeTask('Milk', { status })] });
      const rows = showRows(store);
      const [does, undoes] =
        status === 'open' ? ['Mark done', 'Mark not done'] : ['Mark not done', 'Mark done'];
      press(does);
      expect(statuses(store)).not.toEqual([status]);
      expect(rows()[0]?.classList.contains('done')).toBe(status === 'open');
      press(undoes);
      expect(statuses(store)).toEqual([status]);
      expect(button(does)).toBeTruthy();
    },
  );

  test('can be undone before the rows move, without undoing the change before it', async () => {
    const store = makeStore({ tasks: [makeTask('Milk')] });
    showRows(store);
    press('Add a Priority Pin');
    press('Mark done');
    const shell = { store, current: 'today', query: '', go: vi.fn(), toast: vi.fn() };
    main.append(makeButton('', () => undoNewest(shell), 'Take back'));
    press('Take back');
    expect(store.data.tasks).toMatchObject([{ status: 'open', starred: true }]);
    press('Mark done');
    expect(statuses(store)).toEqual(['done']);
  });

  test('moves rows that are ticked one after the other together, and then leads to the next one', async () => {
    const store = makeStore({
      tasks: ['Milk', 'Bread', 'Eggs', 'Tea', 'Salt'].map((title) => makeTask(title)),
    });
    showInParts(main, () => {
      const open = () => store.data.tasks.filter(({ status }) => status === 'open');
      const names = () => makeDiv('', ...open().map(({ title }) => makeDiv('', title)));
      const rows = () => makeDiv('', ...open().map((task) => renderTaskRow(store, task)));
      return makeDiv('', part('names', names), part('rows', rows));
    });
    const rowOf = (title: string) => main.querySelector<HTMLElement>(`[aria-label="${title}"]`) ?? main;
    const open = () => store.data.tasks.flatMap(({ title, status }) => (status === 'open' ? title : []));
    const { top } = rowOf('Tea').getBoundingClientRect();
    for (const title of ['Milk', 'Bread', 'Eggs']) {
      buttonsNamed('Mark done', rowOf(title))[0]?.focus();
      press('Mark done', rowOf(title));
      expect(open()).not.toContain(title);
      await vi.advanceTimersByTimeAsync(2_900);
      window.dispatchEvent(new PointerEvent('pointermove'));
      expect(rowOf('Tea').getBoundingClientRect().top).toBe(top);
    }
    await vi.advanceTimersByTimeAsync(3_000);
    expect(main.querySelectorAll('.task')).toHaveLength(2);
    expect(rowOf('Tea').contains(document.activeElement)).toBe(true);
    store.undo();
    expect(open()).toEqual(['Eggs', 'Tea', 'Salt']);
  });

  describe('is not pressed by a hand that was on its way to another row', () => {
    /** Presses the first tick of those that are there, at the place of the first row. */
    const tap = () => {
      const { x, y } = main.getBoundingClientRect();
      const press = { bubbles: true, cancelable: true, detail: 1, clientX: x + 9, clientY: y + 9 };
      for (const type of ['pointerdown', 'pointerup', 'click']) {
        buttonsNamed('Mark done')[0]?.dispatchEvent(new PointerEvent(type, press));
      }
    };

    test.each([
      ['the ticked rows moved', tap, 3_200],
      ['another device had ticked one', (store: PlanStore) => store.toggleTaskDone('t-milk'), 100],
    ])('when %s', async (_, tickMilk, untilMovedMs) => {
      const store = makeStore({ tasks: ['Milk', 'Bread', 'Eggs'].map((title) => makeTask(title)) });
      showInParts(main, () => makeDiv('', ...openRows(store)));
      tickMilk(store);
      await vi.advanceTimersByTimeAsync(untilMovedMs);
      tap();
      expect(statuses(store)).toEqual(['done', 'open', 'open']);
      await vi.advanceTimersByTimeAsync(500);
      tap();
      expect(statuses(store)).toEqual(['done', 'done', 'open']);
    });
  });

  test('keeps nobody from searching the list', async () => {
    const store = makeStore({ tasks: ['Milk', 'Bread', 'Tea'].map((title) => makeTask(title)) });
    const sought = new Signal('');
    const search = buildElement('input', {
      'aria-label': 'Find',
      onInput: () => (sought.value = search.value),
    });
    main.before(search);
    showInParts(main, () => {
      const found = store.data.tasks.filter(({ title }) => title.includes(sought.value));
      return makeDiv('', ...found.map((task) => renderTaskRow(store, task)));
    });
    press('Mark done');
    write('Find', 'Bread');
    await vi.advanceTimersByTimeAsync(0);
    expect([...main.querySelectorAll('.task')].map(({ ariaLabel }) => ariaLabel)).toEqual(['Bread']);
  });

  test('stays as it is while the person writes in the same list', async () => {
    const store = makeStore({ tasks: [makeTask('Milk')] });
    const name = buildElement('input', { 'aria-label': 'Name' });
    showInParts(main, () =>
      part('list', () => {
        const open = store.data.tasks.filter(({ status }) => status === 'open');
        return makeDiv('', name, ...open.map((task) => renderTaskRow(store, task)));
      }),
    );
    press('Mark done');
    write('Name', 'Sho');
    await vi.advanceTimersByTimeAsync(4_000);
    expect(button('Mark not done')).toBeTruthy();
    name.blur();
    await vi.advanceTimersByTimeAsync(100);
    expect(main.querySelector('.task')).toBeNull();
  });

  test('stays also if the person then ticks another row', async () => {
    const store = makeStore({ tasks: ['Milk', 'Bread'].map((title) => makeTask(title)) });
    const name = buildElement('input', { 'aria-label': 'Name' });
    showInParts(main, () => makeDiv('', name, ...openRows(store)));
    press('Mark done');
    write('Name', 'Sho');
    await vi.advanceTimersByTimeAsync(4_000);
    name.blur();
    press('Mark done');
    await vi.advanceTimersByTimeAsync(100);
    expect(buttonsNamed('Mark not done')).toHaveLength(2);
    await vi.advanceTimersByTimeAsync(3_000);
    expect(main.querySelector('.task')).toBeNull();
  });

  test('moves no rows away from a menu that is open beside one of them', async () => {
    const store = makeStore({ tasks: ['Milk', 'Bread'].map((title) => makeTask(title)) });
    showInParts(main, () => makeDiv('', ...openRows(store)));
    press('Mark done');
    const close = openFloating({ element: makeDiv(''), anchor: button('Mark done') });
    await vi.advanceTimersByTimeAsync(10_000);
    expect(main.querySelectorAll('.task')).toHaveLength(2);
    close();
    await vi.advanceTimersByTimeAsync(3_000);
    expect(main.querySelectorAll('.task')).toHaveLength(1);
  });

  test('leaves a task out of the range that is then selected around it', () => {
    const titles = ['Milk', 'Bread', 'Eggs', 'Tea', 'Salt'];
    const store = makeStore({ tasks: titles.map((title) => makeTask(title)) });
    showInParts(main, () => makeDiv('', ...openRows(store)));
    const click = (at: number, how: MouseEventInit) =>
      main.querySelectorAll('.task')[at]?.dispatchEvent(new MouseEvent('click', { bubbles: true, ...how }));
    click(0, { ctrlKey: true });
    buttonsNamed('Mark done')[2]?.click();
    click(4, { shiftKey: true });
    expect(selectedTaskIds(store)).toEqual(['t-milk', 't-bread', 't-tea', 't-salt']);
  });
});

test('selecting tasks by keyboard is read out, and a selected one says so', async () => {
  const store = makeStore({ tasks: ['Milk', 'Bread'].map((title) => makeTask(title)) });
  showInParts(main, () => makeDiv('', ...openRows(store)));
  const select = async (title: string) => {
    button(title).focus();
    await userEvent.keyboard('{Control>} {/Control}');
  };
  const said = () => document.querySelector('.spoken')?.textContent;
  const states = () => [...main.querySelectorAll('.task')].map(({ ariaDescription }) => ariaDescription);
  await select('Milk');
  await expect.poll(said).toBe('Milk selected, 1 selected');
  await select('Bread');
  await expect.poll(said).toBe('Bread selected, 2 selected');
  await expect.poll(states).toEqual(['Selected', 'Selected']);
  await select('Milk');
  await expect.poll(said).toBe('Milk not selected, 1 selected');
  await expect.poll(states).toEqual([null, 'Selected']);
});

test('the Priority Pin changes nothing but the pin', () => {
  const store = makeStore({ tasks: [makeTask('Milk')] });
  const rows = showRows(store);
  button('Add a Priority Pin').dispatchEvent(new MouseEvent('click', { bubbles: true, ctrlKey: true }));
  expect(store.data.tasks[0]?.starred).toBe(true);
  expect([isWindowOpen(), rows()[0]?.className.includes('picked')]).toEqual([false, false]);
  const drag = new DragEvent('dragstart', { bubbles: true, cancelable: true });
  button('Priority Pin. Press to remove it.').dispatchEvent(drag);
  expect(document.body.classList.contains('is-dragging')).toBe(false);
});

test('a press outside the controls opens the task, unless text is selected', () => {
  const store = makeStore({ tasks: [makeTask('Milk', { note: 'Two litres' })] });
  const [row] = showRows(store, { drag: false })();
  getSelection()?.selectAllChildren(main);
  row?.click();
  expect(isWindowOpen()).toBe(false);
  getSelection()?.removeAllRanges();
  row?.click();
  expect(isWindowOpen()).toBe(true);
});

test('a press on the end of a title opens the task, although the tools of the row have just come over it', async () => {
  const title = 'Ask Dana which mock exams she liked the most';
  holdAnimations();
  const rows = makeDiv('task-rows', openRows(makeStore({ tasks: [makeTask(title)] })));
  rows.style.width = '245px';
  main.append(rows);
  const tool = button(`Delete: ${title}`).getBoundingClientRect();
  const { left, top } = rows.getBoundingClientRect();
  const position = { x: tool.left + tool.width / 2 - left, y: tool.top + tool.height / 2 - top };
  await userEvent.click(rows, { position, force: true, delay: 60 });
  expect(isWindowOpen()).toBe(true);
});

test('a press on a detail that only informs does nothing', () => {
  const store = makeStore({
    tasks: [makeTask('Milk', { scheduledFor: '2026-03-04', scheduledStart: '17:00', kind: 'waiting' })],
  });
  showRows(store);
  for (const chip of ['.m-time', '.kind-waiting']) main.querySelector<HTMLElement>(chip)?.click();
  expect([isWindowOpen(), document.querySelector('.floating')]).toEqual([false, null]);
});

describe('deleting', () => {
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;

  test('is one step to undo', () => {
    const store = makeStore({ tasks: [makeTask('Milk')] });
    showRows(store);
    press('Delete: Milk');
    expect([store.data.tasks.length, toastText()]).toEqual([0, 'Deleted']);
    press('Undo');
    expect(buttonsNamed('Delete: Milk')).toHaveLength(1);
  });

  test.each([
    ['Cancel', ['open'], undefined],
    ['This task', ['released', 'open'], 'Deleted'],
    ['All tasks', [], 'Deleted'],
  ])('a repeating task, answered with “%s”', async (answer, left, toast) => {
    const store = makeStore({ tasks: [makeTask('Stretch', { repeat, scheduledFor: '2026-03-04' })] });
    const rows = showRows(store);
    press('Delete: Stretch');
    await vi.waitFor(() => press(answer));
    await vi.waitFor(() => expect(document.querySelector('.key-sheet')).toBeNull());
    expect(statuses(store).sort()).toEqual([...left].sort());
    expect([rows().length, toastText()]).toEqual([left.length, toast]);
  });
});

test('moving to another list is one step, and the toast can undo it', async () => {
  const store = makeStore({
    lists: [makeList('Home'), makeList('Work')],
    tasks: [makeTask('Milk', { listId: 'l-home' })],
  });
  showRows(store);
  press('Home', main);
  press('Work');
  expect([store.data.tasks[0]?.listId, toastText(), store.undoLabel]).toEqual([
    'l-work',
    'Moved to Work',
    'Moved to Work',
  ]);
  press('Undo');
  expect(store.data.tasks[0]?.listId).toBe('l-home');
});

test('a task can be taken out of its goal into the list on which it is', () => {
  const store = makeStore({
    lists: [makeList('Home')],
    goals: [makeGoal('Run')],
    tasks: [makeTask('Milk', { listId: 'l-home', goalId: 'g-run' })],
  });
  showRows(store);
  press('→ Run', main);
  press('Home');
  expect([store.data.tasks[0]?.goalId, main.querySelector('.m-where')?.textContent]).toEqual([null, 'Home']);
});

test('the day can be chosen from a menu', () => {
  setClock('2026-03-04T10:00:00Z');
  const store = makeStore({
    tasks: [makeTask('Milk', { scheduledFor: '2026-03-04', scheduledStart: '09:00' })],
  });
  showRows(store, { showWhen: true });
  press('today', main);
  press('Tomorrow');
  expect(store.data.tasks[0]).toMatchObject({ scheduledFor: '2026-03-05', scheduledStart: '09:00' });
  expect(document.querySelector('.row-menu')).toBeNull();
});
