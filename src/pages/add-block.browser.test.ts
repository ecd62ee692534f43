import { afterEach, expect, test } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeList } from '#kit/plans.ts';
import { field, press, pressKey, write } from '#kit/screen.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { openArrange } from './arrange/arrange-mode.ts';
import '#boards/feeds/feed-box.ts';
import '#boards/strip/item-box.ts';
import '#kit/page-tools.ts';
import { allLayoutBlocks } from '#plan/pages/layout-model.ts';
import { stopArranging } from './page-state.ts';

afterEach(() => {
  stopArranging();
  document.body.replaceChildren();
});

const cards = () =>
  [...document.querySelectorAll<HTMLElement>('.pal-card')]
    .filter((card) => card.checkVisibility())
    .map((card) => card.querySelector('.pal-name')?.textContent);

/** Opens the block palette of a page. */
function openPalette(fields: Partial<Dashboard> = {}, page = 'views') {
  const layout = makeLayout([makeRow([[]])], fields);
  const lists = [makeList('Home'), makeList('Secret', { isDefault: true, pillarId: 'p' })];
  const open = openPage(layout, { lists, dashboards: [layout] }, { view: page, query: 'l-home' });
  openArrange(open.store, layout.id);
  drawNow();
  press('+ Add a block');
  return open;
}

test('each page offers the blocks that suit it', () => {
  openPalette();
  expect(cards()).toEqual(expect.arrayContaining(['Feed Box — Tasks', 'List', 'Text', 'Tabs']));
  const unfit = ['Whole page', 'Page header', 'Feed Box — Visions', 'Assigned to me'];
  expect(cards().filter((name = '') => unfit.includes(name))).toEqual([]);
  pressKey('Escape');
  expect(cards()).toEqual([]);

  openPalette({ target: 'list:l-home' }, 'list');
  expect(cards()).toEqual(expect.arrayContaining(['Item Box — Kanban']));
  expect(cards()).not.toContain('List');
  pressKey('Escape');

  openPalette({ target: 'vision' }, 'vision');
  expect(cards()).toEqual(['Feed Box — Visions', 'Text', 'Picture']);
});

test('blocks are found by their descriptions, and the search stays until arranging ends', () => {
  const open = openPalette();
  write('Find a block', 'checklist of nothing');
  expect(cards()).toEqual([]);
  expect(document.querySelector('.pal-nothing')?.checkVisibility()).toBe(true);
  write('Find a block', 'quote');
  expect(cards()).toEqual(['Text', 'Quotes']);
  pressKey('Escape');
  open.drawAnew();
  press('+ Add a block');
  const search = field<HTMLInputElement>('Find a block');
  expect(search.value).toBe('quote');
  // The old search is selected, so that typing replaces it.
  expect([search.selectionStart, search.selectionEnd]).toEqual([0, 5]);
});

test('adding a list to a view asks which one, or makes a new one', () => {
  const open = openPalette();
  const blocks = () => open.store.data.dashboards.flatMap(allLayoutBlocks);
  press('ListOne of your lists, right here — or a new one.');
  expect(document.querySelector('.row-menu')?.textContent).toContain('Home');
  expect(document.querySelector('.row-menu')?.textContent).not.toContain('Secret');
  press('Make it');
  expect(blocks()).toEqual([]);
  write('New list', 'Garden');
  pressKey('Enter');
  const made = open.store.data.lists.find(({ name }) => name === 'Garden');
  expect(blocks()).toMatchObject([{ kind: 'items', config: { board: `list:${made?.id}`, slot: 'main' } }]);
  expect(open.store.undo()).toBe('Added a block');
});
