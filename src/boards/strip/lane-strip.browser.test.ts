import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { removeToasts } from '#foundation/ui/toasts.ts';
import { setClock } from '#kit/clock.ts';
import { drag, isPlaceLit } from '#kit/drag.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { showLayers } from '#kit/layers.ts';
import { makeGoal, makeHabit, makeList, makeNote, makePillar, makeTask } from '#kit/plans.ts';
import { holdPointer } from '#kit/pointer.ts';
import { button, buttonsNamed, holdAnimations, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { itemBoxShapeOf } from '#plan/pages/item-box-shapes.ts';
import type { PlanStore } from '#store/plan-store.ts';
import '#tasks/bulk-bar.ts';
import { setQuickAddHost } from '#tasks/capture/quick-add.ts';
import {
  clearTaskSelection,
  extendTaskSelection,
  selectedTaskIds,
  setSelectionAnchor,
  toggleTaskPicked,
} from '#tasks/row/task-selection.ts';
import { renderLaneStrip } from './lane-strip.ts';

const main = document.createElement('main');
beforeEach(async () => {
  await page.viewport(1200, 800);
  // A Wednesday.
  setClock('2026-03-04T10:00:00Z');
  document.body.append(main);
});
afterEach(() => document.body.replaceChildren());

const lane = (name: string, fields: Partial<Lane> = {}): Lane => ({
  id: name.toLowerCase(),
  name,
  order: 0,
  ...fields,
});

/** Draws a board like its page does, with a redraw after every change. */
function show(
  store: PlanStore,
  {
    kind = 'list',
    id = 'l-home',
    config = {},
    shape = 'kanban',
  }: { kind?: 'list' | 'goal'; id?: string; config?: BlockConfig; shape?: string } = {},
) {
  const view = new Signal(config);
  showInParts(main, () =>
    renderLaneStrip({
      store,
      board: { kind, id },
      shape: itemBoxShapeOf({ shape }),
      config: view.value,
      setView: (changes) => {
        view.value = { ...view.value, ...changes };
      },
    }),
  );
}

const column = (label: string): HTMLElement => {
  const found = main.querySelector<HTMLElement>(`.bcol[aria-label="${label}"]`);
  if (!found) throw new Error(`no column ${label}`);
  return found;
};
const titlesIn = (root: Element) =>
  [...root.querySelectorAll('.task .title')].map((each) => each.textContent);
const labels = () => [...main.querySelectorAll('.bcol')].map((each) => each.getAttribute('aria-label'));
/** The titles of all tasks, by their column. */
const columns = () =>
  Object.fromEntries([...main.querySelectorAll('.bcol')].map((each) => [each.ariaLabel, titlesIn(each)]));
const row = (title: string): HTMLElement => {
  const found = [...main.querySelectorAll<HTMLElement>('.task')].find((each) =>
    each.querySelector('.title')?.textContent?.includes(title),
  );
  if (!found) throw new Error(`no task ${title}`);
  return found;
};
const rowsOf = (label: string): Element => column(label).querySelector('.bcol-rows') ?? column(label);

describe('a list with columns', () => {
  const home = () =>
    makeStore({
      lists: [
        makeList('Inbox', { isInbox: true, isDefault: true }),
        makeList('Home', {
          lanes: [
            lane('Ideas'),
            lane('Doing', { order: 1 }),
            lane('Overdue', { order: 2, rule: 'overdue' }),
            lane('Done', { order: 3, done: true }),
          ],
        }),
      ],
      tasks: [
        makeTask('Paint', { listId: 'l-home', laneId: 'ideas', order: 1 }),
        makeTask('Sweep', { listId: 'l-home', laneId: 'doing', order: 2 }),
        makeTask('Mop', { listId: 'l-home', laneId: 'doing', order: 3 }),
        makeTask('Call', { order: 4 }),
      ],
    });

  test('a drop puts a task into the column at that position, as one step to undo', () => {
    const store = home();
    show(store);
    expect(drag(row('Paint'), row('Mop'), { y: 0.1 })).toBe(true);
    expect(columns()).toEqual({ Ideas: [], Doing: ['Sweep', 'Paint', 'Mop'], Overdue: [], Done: [] });
    expect(isPlaceLit(), 'nothing stays marked').toBe(false);
    store.undo();
    show(store);
    expect(columns()).toMatchObject({ Ideas: ['Paint'], Doing: ['Sweep', 'Mop'] });
  });

  test('a column also takes what is dropped on its head, even while it is folded', () => {
    const store = home();
    show(store);
    const head = () => column('Doing').querySelector('.bcol-head') ?? main;
    drag(row('Paint'), head());
    expect(columns().Doing).toEqual(['Paint', 'Sweep', 'Mop']);
    store.undo();
    store.setLaneFolded('doing', true);
    show(store);
    drag(row('Paint'), head());
    expect(columns().Doing).toHaveLength(3);
  });

  test('where a drop would change nothing, no place is marked and there is no step to undo', () => {
    const store = home();
    show(store);
    expect(drag(row('Mop'), row('Sweep'), { y: 0.9 })).toBe(false);
    show(store, { config: { sort: 'title' } });
    expect(drag(row('Sweep'), row('Mop'), { y: 0.1 }), 'sorted by name').toBe(false);
    show(store, { id: 'l-inbox' });
    expect(drag(row('Call'), row('Call'))).toBe(false);
    expect(store.undoLabel).toBeUndefined();

    store.setStarred('task', 't-mop', true);
    const label = store.undoLabel;
    show(store);
    expect(columns().Doing).toEqual(['Mop', 'Sweep']);
    expect(drag(row('Mop'), row('Sweep'), { y: 0.9 }), 'pinned tasks stay on top').toBe(false);
    expect(store.undoLabel).toBe(label);
  });

  test('a phone only offers to move a task where the order would change, and says its true place', async () => {
    const store = home();
    const dust = store.addTask('Dust', { listId: 'l-home', laneId: 'doing' });
    store.setStarred('task', 't-sweep', true);
    await page.viewport(390, 800);
    onTestFinished(clearTaskSelection);
    showLayers(store);
    const offers = (id: string, config: BlockConfig = {}) => {
      show(store, { config });
      clearTaskSelection();
      toggleTaskPicked(id);
      drawNow();
      const buttons = [...document.querySelectorAll<HTMLButtonElement>('.bulk-bar button:enabled')];
      return buttons.flatMap(({ textContent }) => /^Move (?!to a)(.+)/.exec(textContent)?.[1] ?? []);
    };
    expect(offers('t-sweep')).toEqual([]);
    expect(columns().Doing).toEqual(['Sweep', 'Mop', 'Dust']);
    expect(offers('t-mop')).toEqual(['down']);
    expect(offers('t-mop', { sort: 'title' })).toEqual([]);
    expect(offers(dust.id)).toEqual(['to top', 'up']);
    press('Move to top');
    expect(columns().Doing).toEqual(['Sweep', 'Dust', 'Mop']);
    await expect.poll(() => document.querySelector('.spoken')?.textContent).toBe('2 of 3');
  });

  test('an empty column explains how it is filled', () => {
    const store = home();
    store.moveTaskToList('t-paint', 'l-inbox');
    show(store);
    const hint = (name: string) => column(name).querySelector('.bcol-hint')?.textContent;
    expect(['Ideas', 'Doing', 'Overdue', 'Done'].map(hint)).toEqual([
      'Add a task, or drag one here.',
      undefined,
      'Fills by itself: Overdue.',
      'What you finish comes here.',
    ]);
  });

  test('a drop on the done column marks the task done, even if the task serves a goal with its own columns', () => {
    const store = home();
    store.data.goals.push(makeGoal('Clean life', { lanes: [lane('First'), lane('Second')] }));
    store.updateTask('t-paint', { goalId: 'g-clean-life' });
    show(store);
    drag(row('Paint'), rowsOf('Done'));
    expect(store.data.tasks[0]?.status).toBe('done');
  });

  test('on the page of its goal, a task keeps its column, and the person reads why', () => {
    const store = home();
    store.data.goals.push(makeGoal('Clean life', { lanes: [lane('First'), lane('Second', { order: 1 })] }));
    for (const id of ['t-paint', 't-call']) store.updateTask(id, { goalId: 'g-clean-life' });
    show(store, { kind: 'goal', id: 'g-clean-life' });
    drag(row('Call'), rowsOf('Second'));
    expect(toastText()).toBeUndefined();
    const byKey = () => {
      row('Paint').querySelector<HTMLElement>('.title')?.focus();
      pressKey('ArrowRight', { altKey: true });
    };
    for (const move of [byKey, () => drag(row('Paint'), rowsOf('Second'))]) {
      removeToasts();
      move();
      expect(toastText()).toContain('It has a column on its own list, and stays there.');
    }
    expect(columns()).toMatchObject({ 'No column': ['Paint'], Second: ['Call'] });
    expect(store.data.tasks[0]?.laneId).toBe('ideas');
  });

  test('a task from another list moves to this list, unless the column can’t be filled by hand', () => {
    const store = home();
    show(store);
    const other = document.createElement('div');
    main.append(other);
    const call = () => store.data.tasks[3];
    show(store, { id: 'l-inbox' });
    const held = row('Call');
    document.body.append(held);
    show(store);

    expect(drag(held, rowsOf('Overdue')), 'being overdue cannot be set').toBe(false);
    expect(call()?.listId).toBe('l-inbox');
    expect(column('Overdue').title).toMatch(/something that happens/);
    drag(held, rowsOf('Doing'), { y: 0.99 });
    expect(call()).toMatchObject({ listId: 'l-home', laneId: 'doing' });
    expect(columns().Doing).toEqual(['Sweep', 'Mop', 'Call']);
  });

  test('keys move a task within its column and to the next one that accepts it, and the task keeps the focus', async () => {
    const store = home();
    store.updateTask('t-mop', { laneId: 'ideas' });
    show(store);
    // The browser shows the focus only after a key.
    await userEvent.keyboard('{Shift}');
    const focused = () => document.activeElement?.textContent;
    row('Paint').querySelector<HTMLElement>('.title')?.focus();
    pressKey('ArrowDown', { altKey: true });
    expect(columns().Ideas).toEqual(['Mop', 'Paint']);
    await expect.poll(focused).toBe('Paint');
    pressKey('ArrowRight', { altKey: true });
    expect(columns().Doing).toEqual(['Paint', 'Sweep']);
    await expect.poll(focused).toBe('Paint');
    const spoken = () => document.querySelector('.spoken')?.textContent;
    await expect.poll(spoken).toBe('Doing, 1 of 2');
    pressKey('ArrowRight', { altKey: true });
    expect(store.data.tasks[0]?.status, 'skips the column that accepts no tasks').toBe('done');
    // Done tasks are out of sight, so the focus goes on to the next one. A held key doesn't move that as well.
    await expect.poll(focused).toBe('Sweep');
    await expect.poll(spoken).toBe('Done');
    pressKey('ArrowRight', { altKey: true, repeat: true });
    expect(store.data.tasks[1]?.status).toBe('open');
  });

  test('the arrow keys alone move the focus from task to task', () => {
    const store = home();
    store.updateTask('t-mop', { laneId: 'ideas' });
    show(store);
    const focused = () => document.activeElement?.textContent;
    row('Mop').querySelector<HTMLElement>('.title')?.focus();
    const before = columns();
    const steps = ['ArrowUp', 'ArrowUp', 'ArrowRight', 'ArrowRight', 'ArrowLeft', 'ArrowDown'];
    const visited = steps.map((key) => {
      pressKey(key);
      return focused();
    });
    expect(visited).toEqual(['Paint', 'Paint', 'Sweep', 'Sweep', 'Paint', 'Mop']);
    expect(columns()).toEqual(before);
  });

  test('selected tasks in a column that is folded aren’t selected any more', () => {
    onTestFinished(clearTaskSelection);
    const store = home();
    show(store);
    for (const id of ['t-paint', 't-mop']) toggleTaskPicked(id);
    showLayers(store);
    press('Fold Ideas');
    expect(selectedTaskIds(store)).toEqual(['t-mop']);
  });

  test('done tasks are behind a switch, and a column can be folded, and moved by its head', () => {
    const store = home();
    store.setDoneLane('list', 'l-home', null);
    store.toggleTaskDone('t-mop');
    show(store, { config: { done: 'hide' } });
    expect(columns().Doing).toEqual(['Sweep']);
    press('Show 1 done');
    expect(columns().Doing).toEqual(['Sweep', 'Mop']);

    press('Fold Ideas');
    expect(rowsOf('Ideas').checkVisibility()).toBe(false);
    const head = column('Ideas').querySelector('.bcol-head') ?? main;
    drag(head, column('Doing'), { x: 0.9 });
    expect(labels()).toEqual(['Doing', 'Ideas', 'Overdue', 'Done']);
    drag(column('Overdue').querySelector('.bcol-head') ?? main, column('Doing'), { x: 0.1 });
    expect(labels()).toEqual(['Overdue', 'Doing', 'Ideas', 'Done']);
  });

  test.each([900, 1500])(
    'in a window of %d pixels, a double click anywhere on a name opens it',
    async (width) => {
      await page.viewport(width, 800);
      holdAnimations();
      main.className = 'is-list-page';
      onTestFinished(() => main.removeAttribute('class'));
      const store = home();
      const name = 'Ideas for the summer, and for the winter at the lake';
      store.renameLane('list', 'l-home', 'ideas', name);
      show(store);
      const before = labels();
      const field = column(name).querySelector('input') ?? main;
      for (const part of [0.2, 0.5, 0.8, 0.95]) {
        await userEvent.hover(column(name).querySelector('.bcol-body') ?? main);
        const { width, height } = field.getBoundingClientRect();
        await userEvent.dblClick(field, {
          position: { x: width * part, y: height / 2 },
          delay: 60,
          force: true,
        });
        expect(document.activeElement).toMatchObject({ readOnly: false, value: name });
        await userEvent.keyboard('{Escape}');
      }
      expect(labels()).toEqual(before);
    },
  );

  test('in narrow columns, pressing the name shows the buttons that move the column', async () => {
    await page.viewport(900, 800);
    main.className = 'is-list-page';
    onTestFinished(() => main.removeAttribute('class'));
    show(home());
    const move = () => column('Ideas').querySelector('.bcol-move + .bcol-move') ?? main;
    const isSeen = () => getComputedStyle(move().parentElement ?? main).clipPath === 'none';
    expect(isSeen()).toBe(false);
    await userEvent.click(column('Ideas').querySelector('input') ?? main);
    expect(isSeen()).toBe(true);
    await userEvent.click(move());
    expect(labels()).toEqual(['Doing', 'Ideas', 'Overdue', 'Done']);
  });

  test('a column that is moved by its arrow stays under the pointer, where the next press moves it on', async () => {
    await page.viewport(800, 800);
    const store = home();
    store.setListLook('l-home', { width: 'scroll' });
    show(store);
    const arrow = () => column('Ideas').querySelector('.bcol-move + .bcol-move') ?? main;
    const { x, y } = arrow().getBoundingClientRect();
    await userEvent.click(arrow());
    expect(labels()).toEqual(['Doing', 'Ideas', 'Overdue', 'Done']);
    expect(arrow().contains(document.elementFromPoint(x + 5, y + 5))).toBe(true);
  });

  test('on a phone, columns below one another are as wide as the page, whatever their width side by side', async () => {
    await page.viewport(390, 800);
    const store = home();
    store.setListLook('l-home', { width: 'scroll' });
    show(store);
    expect(column('Ideas').offsetWidth).toBe(main.offsetWidth);
  });

  test('a column can be renamed in place, and deleting it asks what should happen to its tasks', async () => {
    const store = home();
    show(store);
    const name = column('Doing').querySelector('input') ?? document.createElement('input');
    name.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
    expect(
      column('Doing').querySelector('.bcol-acts')?.checkVisibility(),
      'the name uses the place of the buttons',
    ).toBe(false);
    name.value = ' Now ';
    pressKey('Enter');
    expect(labels()).toEqual(['Ideas', 'Now', 'Overdue', 'Done']);

    await userEvent.dblClick(column('Ideas').querySelector('input') ?? document.body);
    await userEvent.keyboard('Soon');
    // The press that leaves the name field also folds the column, although the column is redrawn.
    const fold = button('Fold Now');
    const held = holdPointer(fold, 'mouse', [[5, 5]]);
    fold.focus();
    await expect.poll(() => store.data.lists[1]?.lanes?.[0]?.name).toBe('Soon');
    expect(fold.isConnected).toBe(true);
    held.lift();
    fold.click();
    await expect.poll(labels).toContain('Soon');
    expect(rowsOf('Now').checkVisibility()).toBe(false);

    press('Remove Now. Nothing in it is deleted.');
    expect(document.querySelector('.key-sheet')?.textContent).toContain('It has 2 tasks.');
    press('Delete column');
    expect(columns()).toEqual({ Soon: ['Paint', 'Sweep', 'Mop'], Overdue: [], Done: [] });
    await userEvent.keyboard('{Shift}');
    press('Remove Done. Nothing in it is deleted.');
    expect(labels(), 'an empty column is deleted without a question').toEqual(['Soon', 'Overdue']);
    press('Undo');
    expect(labels()).toEqual(['Soon', 'Overdue', 'Done']);
  });
});

test('tasks without a column are in one of their own, as long as there are any', () => {
  const store = makeStore({
    goals: [makeGoal('Tidy', { lanes: [lane('Ideas'), lane('Doing')] })],
    tasks: [makeTask('Paint', { goalId: 'g-tidy' })],
  });
  show(store, { kind: 'goal', id: 'g-tidy' });
  expect(columns()).toEqual({ 'No column': ['Paint'], Ideas: [], Doing: [] });
  drag(row('Paint'), rowsOf('Doing'));
  expect(columns()).toEqual({ Ideas: [], Doing: ['Paint'] });
});

test('grouped by date, columns accept tasks if they stand for a day, and others say why not', () => {
  const store = makeStore({
    lists: [makeList('Home')],
    tasks: [
      makeTask('Paint', { listId: 'l-home', scheduledFor: '2026-03-02' }),
      makeTask('Sweep', { listId: 'l-home' }),
    ],
  });
  show(store, { config: { group: 'due' } });
  expect(columns()).toMatchObject({ Overdue: ['Paint'], Today: [], 'No date': ['Sweep'] });
  expect(drag(row('Sweep'), column('Overdue'))).toBe(false);
  expect(columns().Overdue).toEqual(['Paint']);
  expect(column('Overdue').title).toMatch(/something that happens/);
  drag(row('Paint'), column('Today'));
  expect(columns().Today).toEqual(['Paint']);
  expect(column('Today').title).toBe('Schedule it for today');
  setQuickAddHost(store, ({ onAdd }) => onAdd('Rake'));
  onTestFinished(() => setQuickAddHost(store));
  button('Add task to Today', column('Today')).click();
  expect(columns().Today).toContain('Rake');
  expect(buttonsNamed('Add task to Overdue')).toEqual([]);

  const head = (label: string) => column(label).querySelector('.bcol-head') ?? main;
  drag(head('Overdue'), column('Today'));
  expect(labels()).toEqual(['Today', 'Overdue', 'This week', 'Later', 'No date']);
  head('Overdue').querySelector('h2')?.focus();
  pressKey('ArrowRight', { altKey: true });
  expect(labels()).toEqual(['Today', 'This week', 'Overdue', 'Later', 'No date']);
  expect(document.activeElement?.textContent).toBe('Overdue');
});

test('dropping an item on its own column changes nothing, whatever the columns stand for', () => {
  const store = makeStore({
    goals: [makeGoal('Run', { lanes: [lane('Ideas')] })],
    tasks: [makeTask('Paint', { goalId: 'g-run', scheduledFor: '2026-03-04', scheduledStart: '10:30' })],
    notes: [makeNote('Plans', { attachedToType: 'goal', attachedToId: 'g-run', laneId: 'ideas' })],
    habits: [makeHabit('Stretch', { goalId: 'g-run' })],
  });
  const goal = { kind: 'goal', id: 'g-run' } as const;
  show(store, { ...goal, config: { group: 'time' } });
  const lit = [drag(row('Paint'), column('Morning'))];
  show(store, { ...goal, config: { split: 'time', holdsHabits: true } });
  lit.push(drag(row('Paint'), column('Ideas').querySelector('.bcol-split[aria-label="Morning"]') ?? main));
  for (const card of ['note:n-plans', 'habit:hb-stretch']) {
    const held = column('Ideas').querySelector(`[data-record="${card}"]`) ?? expect.fail(card);
    lit.push(drag(held, rowsOf('Ideas')));
  }
  expect(lit).toEqual([false, false, false, false]);
  expect(store.data.tasks[0]?.scheduledStart).toBe('10:30');
  expect(store.undoLabel).toBeUndefined();
});

test('in a split column, a task changes places only with those of its section', () => {
  const at = (title: string, scheduledStart: string, order: number) =>
    makeTask(title, { listId: 'l-home', scheduledFor: '2026-03-04', scheduledStart, order });
  const store = makeStore({
    lists: [makeList('Home')],
    tasks: [at('Paint', '09:00', 0), at('Dine', '19:00', 1), at('Sweep', '10:00', 2)],
  });
  show(store, { config: { split: 'time' } });
  expect(titlesIn(main)).toEqual(['Paint', 'Sweep', 'Dine']);
  expect(drag(row('Sweep'), row('Paint'), { y: 0.1 })).toBe(true);
  expect(titlesIn(main)).toEqual(['Sweep', 'Paint', 'Dine']);
  row('Dine').querySelector<HTMLElement>('.title')?.focus();
  pressKey('ArrowUp', { altKey: true });
  expect(titlesIn(main)).toEqual(['Sweep', 'Paint', 'Dine']);
  expect(store.data.tasks.find(({ title }) => title === 'Dine')?.scheduledStart).toBe('19:00');
});

test('a task keeps its time in the same part of the day of another column', () => {
  const at = (title: string, laneId: string, scheduledStart: string) =>
    makeTask(title, { listId: 'l-home', laneId, scheduledFor: '2026-03-04', scheduledStart });
  const store = makeStore({
    lists: [makeList('Home', { lanes: [lane('Ideas'), lane('Doing', { order: 1 })] })],
    tasks: [at('Paint', 'ideas', '10:30'), at('Mop', 'doing', '08:00')],
  });
  show(store, { config: { split: 'time' } });
  const [morning] = column('Doing').querySelectorAll('.bcol-split[aria-label="Morning"]');
  drag(row('Paint'), morning ?? main);
  expect(store.data.tasks[0]).toMatchObject({ laneId: 'doing', scheduledStart: '10:30' });
});

test('a task from another list comes to the pillar of the section, and one without a day stays without it', () => {
  const store = makeStore({
    lists: [makeList('Home', { pillarId: 'p-home', lanes: [lane('Ideas')] }), makeList('Work')],
    pillars: [makePillar('Home'), makePillar('Job')],
    tasks: [
      makeTask('Paint', { listId: 'l-home', scheduledFor: '2026-03-04', scheduledStart: '08:00' }),
      makeTask('Mop', { listId: 'l-home', pillarId: 'p-job', pillarIds: ['p-job'] }),
      makeTask('Write', { listId: 'l-work' }),
    ],
  });
  const dragged = makeDraggable(makeDiv(''), 't-write', 'task');
  main.before(dragged);
  const dropIn = (name: string, section: string) => {
    const target = column(name).querySelector(`.bcol-split[aria-label="${section}"]`);
    drag(dragged, target ?? expect.fail(section));
  };
  show(store, { config: { split: 'pillar' } });
  dropIn('Ideas', 'Job');
  expect(store.data.tasks[2]).toMatchObject({ listId: 'l-home', pillarId: 'p-job' });
  show(store, { config: { group: 'due', split: 'time' } });
  dropIn('No date', 'Morning');
  expect(store.data.tasks[2]?.scheduledFor).toBeNull();
  dragged.remove();
});

test('a task arrives in the gap of its section, also beside one that is in another section, too', () => {
  const of = (title: string, order: number, ...pillarIds: string[]) =>
    makeTask(title, { listId: 'l-home', order, pillarId: pillarIds[0] ?? null, pillarIds });
  const store = makeStore({
    pillars: [makePillar('Body'), makePillar('Mind')],
    lists: [makeList('Home')],
    tasks: [of('Read', 0, 'p-mind'), of('Dance', 1, 'p-body', 'p-mind'), of('Write', 2, 'p-mind')],
  });
  show(store, { config: { split: 'pillar' } });
  const mind = () => main.querySelector('.bcol-split[aria-label="Mind"]') ?? expect.fail('no section');
  expect(titlesIn(mind())).toEqual(['Read', 'Dance', 'Write']);
  expect(drag(row('Write'), mind().querySelectorAll('.task')[1] ?? main, { y: 0.1 })).toBe(true);
  expect(titlesIn(mind())).toEqual(['Read', 'Write', 'Dance']);
});

test('a task that is put into a column, but stands in an earlier one, says so', () => {
  const store = makeStore({
    lists: [
      makeList('Home', {
        lanes: [
          lane('Today', { rule: 'today' }),
          lane('Pinned', { order: 1, rule: 'pinned' }),
          lane('Planned', { order: 2, rule: 'scheduled' }),
          lane('Open', { order: 3 }),
        ],
      }),
    ],
    tasks: [
      makeTask('Paint', { listId: 'l-home', scheduledFor: '2026-03-04' }),
      makeTask('Sweep', { listId: 'l-home', laneId: 'open' }),
    ],
  });
  show(store);
  drag(row('Paint'), rowsOf('Pinned'));
  expect(store.data.tasks[0]).toMatchObject({ starred: true });
  expect(columns()).toMatchObject({ Today: ['Paint'], Open: ['Sweep'] });
  expect(toastText()).toBe('Pinned. It stays in Today, which comes first.');
  drag(row('Sweep'), rowsOf('Planned'));
  expect(toastText()).toBe('Scheduled. It goes to Today, which comes first.');

  // By keys, it passes the columns that it can't get into, though it fits them.
  row('Paint').querySelector<HTMLElement>('.title')?.focus();
  pressKey('ArrowRight', { altKey: true });
  expect(columns()).toMatchObject({ Today: ['Sweep'], Open: ['Paint'] });

  show(store, { config: { split: 'impact' } });
  drag(row('Sweep'), column('Pinned').querySelector('.bcol-split[aria-label="High"]') ?? main);
  expect(store.data.tasks[1]).toMatchObject({ starred: true, impact: 'high' });
  expect(toastText()).toBe('Pinned. It stays in Today, which comes first.');
});

test('the board’s own columns beside the groups keep their rules and an order of their own', async () => {
  const store = makeStore({
    lists: [
      makeList('Home', {
        lanes: [
          lane('Waiting', { beside: true }),
          lane('Habits', { order: 1, rule: 'habits', beside: true }),
          lane('Scheduled', { order: 2, rule: 'scheduled', beside: true }),
          lane('Today', { order: 3, rule: 'today', beside: true }),
        ],
      }),
    ],
    tasks: [makeTask('Paint', { listId: 'l-home', scheduledFor: '2026-03-04' })],
    habits: [makeHabit('Stretch', { listId: 'l-home' })],
  });
  const config: BlockConfig = { group: 'impact', split: 'starred' };
  show(store, { config });
  expect(column('Habits').textContent).toContain('Stretch');
  expect(column('Scheduled').textContent).toContain('Also fits Today');

  const head = await vi.waitFor(() => {
    column('Today').scrollIntoView();
    return column('Today').querySelector('.bcol-head') ?? expect.fail('not drawn yet');
  });
  drag(head, column('Waiting'), { x: 0.1 });
  expect(labels().slice(-4)).toEqual(['Today', 'Waiting', 'Habits', 'Scheduled']);
  expect(
    column('Waiting').querySelector('.is-grabbable'),
    'a custom column can’t be dragged among the groups',
  ).toBeNull();
});

test('new tasks of a goal can be added in its columns, and a half-typed one survives a redraw', () => {
  const store = makeStore({ goals: [makeGoal('Run')], pillars: [makePillar('Body')] });
  const goal = { kind: 'goal' as const, id: 'g-run', config: { group: 'due' } };
  show(store, goal);
  const add = () => button('Add task to Today', column('Today')).click();
  add();
  write('Title', 'Buy shoes');
  show(store, goal);
  const field = main.querySelector<HTMLInputElement>('.add-field');
  expect(field?.value).toBe('Buy shoes');
  field?.focus();
  pressKey('Enter');
  expect(columns().Today).toEqual(['Buy shoes']);
  add();
  main.querySelector<HTMLInputElement>('.add-field')?.focus();
  pressKey('Enter');
  expect(store.data.tasks, 'an empty field adds nothing').toHaveLength(1);
});

test('where a grouping makes the columns, tasks keep their order, and habits can’t be moved', () => {
  const store = makeStore({
    lists: [makeList('Home')],
    tasks: ['Paint', 'Sweep'].map((title, order) => makeTask(title, { listId: 'l-home', order })),
    habits: [makeHabit('Stretch', { listId: 'l-home', at: '07:00' })],
  });
  show(store, { config: { group: 'time' } });
  expect(drag(row('Sweep'), row('Paint'), { y: 0.1 })).toBe(false);
  expect(drag(column('Morning').querySelector('.habit-card') ?? main, column('Evening'))).toBe(false);
  expect(titlesIn(main)).toEqual(['Paint', 'Sweep']);
  expect(store.undoLabel).toBeUndefined();
});

test('grouped by pillar, a habit stands under its own, also where no task is', () => {
  const onHome = { listId: 'l-home' };
  const store = makeStore({
    lists: [makeList('Home')],
    pillars: [makePillar('Health'), makePillar('Work')],
    habits: [makeHabit('Stretch', { ...onHome, pillarId: 'p-health' }), makeHabit('Read', onHome)],
  });
  show(store, { config: { group: 'pillar' } });
  const habitsIn = () =>
    [...main.querySelectorAll('.habit-card')].map((card) => card.closest('.bcol')?.ariaLabel);
  expect(habitsIn()).toEqual(['Health', 'No pillar']);
  store.addTask('Write', { ...onHome, pillarId: 'p-work' });
  drawNow();
  expect([labels(), habitsIn()]).toEqual([
    ['Health', 'Work', 'No pillar'],
    ['Health', 'No pillar'],
  ]);
});

test('a habit is taken by the columns where it would then stand, and gets the Priority Pin by the one for pinned items', () => {
  const lanes = [
    lane('Ideas'),
    lane('Doing', { order: 1 }),
    lane('Today', { order: 2, rule: 'today' }),
    lane('Overdue', { order: 3, rule: 'overdue' }),
    lane('Pinned', { order: 4, rule: 'pinned' }),
  ];
  const store = makeStore({
    lists: [makeList('Home', { lanes })],
    // Not on a Wednesday.
    habits: [
      makeHabit('Stretch', { listId: 'l-home', laneId: 'doing', recurrence: { kind: 'fixed', days: [0] } }),
    ],
    notes: [makeNote('Plans')],
  });
  show(store);
  const placeOf = () => main.querySelector('.habit-card')?.closest('.bcol')?.ariaLabel;
  const dragTo = (label: string) => [
    drag(main.querySelector('.habit-card') ?? main, rowsOf(label)),
    placeOf(),
  ];
  expect([dragTo('Today'), dragTo('Overdue')]).toEqual([
    [false, 'Doing'],
    [false, 'Doing'],
  ]);
  expect(dragTo('Ideas')).toEqual([true, 'Ideas']);
  expect(dragTo('Pinned')).toEqual([true, 'Pinned']);
  expect(store.data.habits[0]?.pinned).toBe(true);

  const note = makeDraggable(document.createElement('div'), 'n-plans', 'note');
  document.body.append(note);
  expect(drag(note, rowsOf('Doing')), 'a list shows no notes').toBe(false);
  expect(store.data.notes[0]?.laneId).toBeUndefined();
});

test('the sections of split columns are at the same height in all columns', () => {
  const tasks = ['Paint', 'Sweep', 'Mop'].map((title) =>
    makeTask(title, { listId: 'l-home', laneId: 'ideas', pillarId: 'p-body' }),
  );
  const other = makeTask('Call', { listId: 'l-home', laneId: 'doing', pillarId: 'p-work' });
  const store = makeStore({
    lists: [makeList('Home', { lanes: [lane('Ideas'), lane('Doing', { order: 1 })] })],
    pillars: [makePillar('Body'), makePillar('Work')],
    tasks: [...tasks, other, makeTask('Plan', { listId: 'l-home', laneId: 'ideas', pillarId: 'p-work' })],
  });
  const topsOfWork = () =>
    [...main.querySelectorAll('.bcol-split[aria-label="Work"]')].map(
      (section) => section.getBoundingClientRect().top,
    );
  show(store, { config: { split: 'pillar' } });
  const [first, second] = topsOfWork();
  expect(first).toBe(second);
  expect(first).toBeGreaterThan(row('Mop').getBoundingClientRect().top);

  show(store, { config: { split: 'pillar' }, shape: 'list' });
  const [above = 0, below = 0] = topsOfWork();
  expect(below, 'columns are below one another').toBeGreaterThan(above);
});

test('a phone shows one column of a goal at a time, and remembers which', async () => {
  await page.viewport(390, 800);
  const store = makeStore({ goals: [makeGoal('Run', { lanes: [lane('Ideas'), lane('Doing')] })] });
  const goal = { kind: 'goal' as const, id: 'g-run' };
  show(store, goal);
  expect(labels()).toEqual(['Ideas']);
  press('Doing');
  show(store, goal);
  expect(labels()).toEqual(['Doing']);
});

test('a large board only draws what is visible, and more when it is scrolled', async () => {
  const lanes = Array.from({ length: 30 }, (_, order) => lane(`Stage ${order}`, { order }));
  const store = makeStore({
    lists: [makeList('Home', { lanes })],
    tasks: Array.from({ length: 360 }, (_, order) =>
      makeTask(`Task ${order}`, { listId: 'l-home', laneId: `stage ${order % 30}`, order }),
    ),
  });
  show(store);
  expect(titlesIn(column('Stage 0'))).toHaveLength(12);
  expect(titlesIn(column('Stage 29'))).toEqual([]);
  column('Stage 29').scrollIntoView();
  await vi.waitFor(() => expect(titlesIn(column('Stage 29'))).toHaveLength(12));
});

test('drops, range selections and what is read out also count rows that haven’t been drawn yet', async () => {
  const tasks = Array.from({ length: 200 }, (_, at) =>
    makeTask(`Task ${at}.`, { listId: 'l-home', laneId: 'todo', order: at }),
  );
  const lists = [makeList('Home', { lanes: [lane('Todo'), lane('Doing')] })];
  const store = makeStore({ lists, tasks });
  show(store);
  row('Task 1.').querySelector<HTMLElement>('.title')?.focus();
  for (const [key, place] of [
    ['ArrowUp', 1],
    ['ArrowDown', 2],
  ] as const) {
    pressKey(key, { altKey: true });
    await expect.poll(() => document.querySelector('.spoken')?.textContent).toBe(`Todo, ${place} of 200`);
  }
  const target = await vi.waitFor(() => {
    [...column('Todo').querySelectorAll('.is-undrawn')].at(-1)?.scrollIntoView();
    return row('Task 190.');
  });
  expect(titlesIn(column('Todo')).length).toBeLessThan(tasks.length);
  await new Promise<void>(afterTwoFrames);

  drag(row('Task 198.'), target, { y: 0.1 });
  const inOrder = store.data.tasks.toSorted((a, b) => a.order - b.order).map(({ title }) => title);
  expect(inOrder.slice(189, 192)).toEqual(['Task 189.', 'Task 198.', 'Task 190.']);

  setSelectionAnchor('t-task-0-');
  extendTaskSelection('t-task-190-');
  expect(selectedTaskIds(store)).toHaveLength(192);
  clearTaskSelection();
});
