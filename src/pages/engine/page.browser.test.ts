import '#foundation/theme.css';
import '#shell/shell.css';
import '#boards/strip/item-box.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { forceScreen } from '#foundation/ui/screen-mode.ts';
import { setClock } from '#kit/clock.ts';
import { drag } from '#kit/drag.ts';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { buttonsNamed, press, pressKey } from '#kit/screen.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { pageState, registerPageTools } from '#pages/page-state.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import { keepScrollPlaces } from '#shell/layers.ts';
import { builtInLayout } from '#shell/page-views.ts';

const text = (body: string, fields = {}) => makeBlock('text', { id: body, config: { body }, ...fields });
const idsIn = (root: ParentNode) =>
  [...root.querySelectorAll<HTMLElement>('.dash-block')].map(({ dataset }) => dataset.blockId);
const tabsIn = (root: ParentNode) =>
  [...root.querySelectorAll('[role=tab]')].map(({ textContent }) => textContent);

beforeEach(async () => {
  await page.viewport(1100, 900);
  localStorage.clear();
  pageState.opened.clear();
});
afterEach(() => forceScreen(null));

test('a page shows the blocks that are meant for the screen and have something to show', () => {
  const layout = makeLayout([
    makeRow([[text('Both')], [text('Wide', { show: 'desktop' })], [text('Phone', { show: 'phone' })]]),
    makeRow([[makeBlock('assigned')], [makeBlock('of tomorrow')]], { title: 'Nothing here' }),
    makeRow([[]], { title: 'No blocks' }),
    makeRow([[text('Off')]], { hidden: true }),
  ]);
  const open = openPage(layout);
  expect(idsIn(open.page)).toEqual(['Both', 'Wide']);
  expect(open.page.querySelectorAll('.dash-row')).toHaveLength(1);
  expect(open.page.textContent).not.toContain('No');

  forceScreen('phone');
  open.drawAnew();
  expect(tabsIn(open.page)).toEqual(['Text', 'Text']);
});

test('an empty list keeps its heading and its place, where tasks can be dropped', () => {
  const list = makeBlock('tasks', {
    title: 'At home',
    config: { scope: 'lens', lens: { lists: ['l-home'] } },
  });
  const open = openPage(makeLayout([makeRow([[list], [text('Beside')]])]), {
    lists: [makeList('Home'), makeList('Work')],
    tasks: [makeTask('Paint', { listId: 'l-work' })],
  });
  const column = open.page.querySelector('.dash-col') as HTMLElement;
  expect(column.textContent).toBe('At home');
  const paint = makeDraggable(document.createElement('p'), 't-paint', 'task');
  document.querySelector('main')?.append(paint);
  drag(paint, column);
  expect(open.store.data.tasks[0]?.listId).toBe('l-home');
});

test('a task that is let go in the list from which it was taken keeps its first goal', () => {
  const list = makeBlock('tasks', { config: { scope: 'lens', lens: { goals: ['g-tidy'] } } });
  const undated = makeBlock('tasks', { id: 'undated', config: { scope: 'unscheduled' } });
  const open = openPage(makeLayout([makeRow([[list, undated]])]), {
    goals: [makeGoal('Sell'), makeGoal('Tidy')],
    tasks: [makeTask('Paint', { goalId: 'g-sell', links: [{ kind: 'goal', id: 'g-tidy' }] })],
  });
  const dragFrom = (block: string) => {
    const task = open.page.querySelector(`[data-block-id="${block}"] .task`);
    const column = open.page.querySelector('.dash-col');
    return task && column && drag(task, column);
  };
  expect(dragFrom('tasks')).toBe(false);
  expect(open.store.data.tasks[0]?.goalId).toBe('g-sell');
  // From another list of the same column, it comes into this one.
  expect(dragFrom('undated')).toBe(true);
  expect(open.store.data.tasks[0]?.goalId).toBe('g-tidy');
});

test('a block that hides while it is empty shows with one item in it, and with very many', () => {
  const box = makeBlock('items', { config: { board: 'list:l-home', whenEmpty: 'hide' } });
  const boxesWith = (count: number) => {
    const tasks = Array.from({ length: count }, (_, at) => makeTask(`Task ${at}`, { listId: 'l-home' }));
    return idsIn(openPage(makeLayout([makeRow([[box]])]), { lists: [makeList('Home')], tasks }).page).length;
  };
  expect([0, 1, 500].map(boxesWith)).toEqual([0, 1, 1]);
});

test('rows leave out the details that their block hides', () => {
  const shownWith = (hide: string[]) => {
    const box = makeBlock('items', { config: { board: 'list:l-home', hide } });
    const { page } = openPage(makeLayout([makeRow([[box]])]), {
      lists: [makeList('Home')],
      tasks: [makeTask('Paint', { listId: 'l-home', scheduledFor: '2026-03-04', scheduledStart: '15:00' })],
    });
    const chips = [...page.querySelectorAll('.task .meta > *')];
    return chips.filter((chip) => chip.checkVisibility()).map(({ textContent }) => textContent);
  };
  setClock('2026-03-04T10:00:00Z');
  expect(shownWith([])).toEqual(['3 PM', 'today']);
  expect(shownWith(['task:when', 'task:time'])).toEqual([]);
});

test('a block that fails says so, and the rest of the page is drawn', () => {
  const failure = vi.spyOn(console, 'error').mockImplementation(() => {});
  registerBlockKinds({
    broken: {
      draw() {
        throw new Error('no');
      },
    },
  });
  const open = openPage(makeLayout([makeRow([[makeBlock('broken'), text('Fine')]])]));
  expect(open.page.textContent).toContain('This block could not draw itself.');
  expect(open.page.textContent).toContain('Fine');
  expect(failure).toHaveBeenCalledWith('[orvane] block failed', 'broken', expect.any(Error));
});

test('a collapsed block stays open through redraws once it was opened', () => {
  const layout = makeLayout([
    makeRow([[text('Words', { title: 'Folded', fold: 'both' })]]),
    makeRow([[text('More')]], { folded: true }),
  ]);
  const open = openPage(layout);
  expect(open.page.textContent).not.toMatch(/Words|More/);
  press('Folded');
  press('Row 2');
  open.drawAnew();
  expect(open.page.textContent).toMatch(/Words.*More/);
  press('Row 2');
  expect(open.page.textContent).not.toContain('More');

  open.store.editDashboard('view', ({ rows }) =>
    rows[1]?.columns[0]?.blocks.splice(0, 1, makeBlock('assigned')),
  );
  drawNow();
  press('Row 2');
  expect(open.page.textContent).toContain('Row 2');
});

test('on a phone the columns of a row are tabs, and the chosen tab is remembered by its name', () => {
  const layout = makeLayout([
    makeRow([[text('One')], [text('Two')], [text('Three', { phoneName: 'Third' })], []], { id: 'row' }),
    makeRow([[makeBlock('header', { config: { view: 'dashboard' } })], [text('Beside')]]),
  ]);
  forceScreen('phone');
  const open = openPage(layout);
  expect(tabsIn(open.page)).toEqual(['Text', 'Text', 'Third', 'Column 4']);
  expect(open.page.textContent).toContain('One');
  expect(open.page.textContent).toContain('Beside');

  buttonsNamed('Text')[1]?.click();
  expect(open.page.textContent).toContain('Two');
  expect(open.page.textContent).not.toContain('One');

  open.store.updateSettings({ rowsStacked: ['view'] });
  drawNow();
  expect(tabsIn(open.page)).toEqual([]);
});

test('when a tablet is turned, the tab in which somebody writes is open, until another one is chosen', async () => {
  const open = openPage(makeLayout([makeRow([[text('One')], [text('Two')], [text('Three')]])]));
  const block = open.page.querySelector<HTMLElement>('[data-block-id="Two"]');
  block?.append(buildElement('input'));
  block?.querySelector('input')?.focus();
  await page.viewport(820, 1180);
  open.drawAnew();
  expect(idsIn(open.page)).toEqual(['Two']);
  buttonsNamed('Text')[2]?.click();
  expect(idsIn(open.page)).toEqual(['Three']);
});

test('on a phone, lists side by side have a tab each, unless other blocks are in their column', () => {
  const part = (label: string) => ({ label, element: document.createElement('p') });
  registerBlockKinds({
    lists: { draw: () => document.createElement('p'), partsOf: () => [part('Work'), part('Home')] },
  });
  forceScreen('phone');
  const lists = () => makeBlock('lists');
  const { page } = openPage(makeLayout([makeRow([[lists()], [text('News'), lists()]])]));
  expect(tabsIn(page)).toEqual(['Work', 'Home', 'Text']);
});

const renameHead = (root: ParentNode, name?: string) => {
  root.querySelector('.dash-head')?.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  const field = root.querySelector<HTMLInputElement>('.dash-block-rename');
  if (name !== undefined && field) field.value = name;
};

test('a name is stored only when it was changed', () => {
  const open = openPage(makeLayout([makeRow([[makeBlock('tasks', { config: { scope: 'unscheduled' } })]])]), {
    tasks: [makeTask('Read')],
  });
  const titleNow = () => open.store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0]?.title;
  expect(open.page.querySelector('.dash-title')?.textContent).toBe('No date');
  renameHead(open.page);
  (document.activeElement as HTMLElement).blur();
  expect(titleNow()).toBe('');

  renameHead(open.page, 'Someday');
  pressKey('Escape');
  expect(titleNow()).toBe('');
  renameHead(open.page, 'Someday');
  pressKey('Enter');
  expect(titleNow()).toBe('Someday');
});

test('renaming a block on a phone changes its own name for phones', () => {
  forceScreen('phone');
  const open = openPage(makeLayout([makeRow([[text('Words', { title: 'Long name', phoneName: 'Short' })]])]));
  renameHead(open.page, 'Brief');
  pressKey('Enter');
  expect(open.page.querySelector('.dash-title')?.textContent).toBe('Brief');
  expect(open.store.data.dashboards[0]?.rows[0]?.columns[0]?.blocks[0]?.title).toBe('Long name');
});

test('changing a block of a page that nobody has arranged stores the page and changes the block there', () => {
  registerBlockKinds({ coach: { draw: () => document.createElement('p') } });
  const open = openPage(builtInLayout('today'), {}, { view: 'today', query: '' });
  renameHead(open.page, 'What next');
  pressKey('Enter');
  const [stored] = open.store.layouts('today');
  const named =
    stored &&
    layoutColumns(stored)
      .flatMap(({ blocks }) => blocks)
      .filter(({ title }) => title === 'What next');
  expect(named).toMatchObject([{ kind: 'coach' }]);
  expect(open.store.activeLayout('today')).toBe(stored);
});

test('a page that fits the screen is no taller, and longer content scrolls in its block', () => {
  const long = text('Words\n'.repeat(80), { id: 'long' });
  const rows = [
    makeRow([[makeBlock('header', { config: { view: 'dashboard' } })]]),
    makeRow([[long], [text('Short')]]),
    makeRow([[text('Below')]], { part: 'footer' }),
  ];
  const open = openPage(makeLayout(rows, { height: 'screen', parts: { footer: { title: 'Foot' } } }));
  const main = buildElement('div', { class: 'main', style: 'height: 600px' });
  const view = buildElement('div', { class: 'view', dataset: { height: 'screen' } }, open.page);
  document.querySelector('main')?.replaceChildren(main);
  main.append(view);
  const body = open.page.querySelector('[data-block-id="long"] .dash-body');
  expect(main.scrollHeight).toBe(600);
  expect(body?.scrollHeight).toBeGreaterThan(1000);
  const heights = [...open.page.children].map(({ clientHeight }) => clientHeight);
  expect(heights[0]).toBeLessThan(100);
  expect(heights[1]).toBeCloseTo(heights[2] ?? 0, -1);
});

test('many blocks in a column stay tall enough to be used, however low their row or the window is', () => {
  const many = () => Array.from({ length: 8 }, () => text('Words\n'.repeat(80)));
  for (const fields of [{ height: 'screen' }, { height: 'page' }] as const) {
    const row = makeRow([many(), [text('Beside')]], { height: fields.height === 'page' ? 180 : 0 });
    const open = openPage(makeLayout([row, makeRow([[text('Below')]])], fields));
    const view = buildElement('div', { class: 'view', dataset: fields }, open.page);
    const main = buildElement('div', { class: 'main', style: 'height: 600px' }, view);
    document.querySelector('main')?.replaceChildren(main);
    const boxes = [...view.querySelectorAll('.dash-block')].map((block) => block.getBoundingClientRect());
    expect(Math.min(...boxes.slice(0, 8).map(({ height }) => height))).toBeCloseTo(110, -1);
    expect(boxes[7]?.bottom).toBeLessThan(boxes[9]?.top ?? 0);
    expect(main.scrollHeight).toBeGreaterThan(900);
  }
});

test('the settings button of a block covers none of its content', () => {
  registerPageTools({ openBlockSettings() {} });
  const words =
    'One of the longer lines, which goes on until there is no room left for another word. '.repeat(4);
  const open = openPage(
    makeLayout([makeRow([[text(words), text(words, { config: { body: words, card: false } })]])]),
  );
  const lines = [...open.page.querySelectorAll('.dash-text')].flatMap((each) => {
    const range = document.createRange();
    range.selectNodeContents(each);
    return [...range.getClientRects()];
  });
  const gears = buttonsNamed('Block Settings').map((gear) => gear.getBoundingClientRect());
  expect(gears).toHaveLength(2);
  const meet = (a: DOMRect, b: DOMRect) =>
    a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
  expect(gears.some((gear) => lines.some((line) => meet(gear, line)))).toBe(false);
});

test('a block that scrolls by itself keeps its position when the page is redrawn', () => {
  const long = text(Array.from({ length: 60 }, (_, line) => `Line ${line}`).join('\n'), {
    id: 'long',
    height: 160,
  });
  const open = openPage(makeLayout([makeRow([[long], [text('Beside')]])]));
  const body = () => open.page.querySelector('[data-block-id="long"] > .dash-body') as HTMLElement;
  body().scrollTop = 120;
  const { parentElement: root } = open.page;
  const place = keepScrollPlaces(root as HTMLElement);
  open.drawAnew();
  expect(body().scrollTop).toBe(0);
  place(root as HTMLElement);
  expect(body().scrollTop).toBe(120);
});
