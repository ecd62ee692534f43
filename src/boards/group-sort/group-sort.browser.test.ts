import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { closeAnchoredPop } from '#boards/anchored-pop.ts';
import { renderLaneStrip } from '#boards/strip/lane-strip.ts';
import { Signal } from '#foundation/signals.ts';
import { afterTwoFrames } from '#foundation/ui/after-paint.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeList } from '#kit/plans.ts';
import { button, buttonsNamed, press, pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { boardGroupOptions, normalizeBoardView } from '#plan/boards/board-view.ts';
import { boardColumnsModel } from './columns-model.ts';
import { openGroupSort } from './group-sort.ts';
import type { GroupSortModel } from './group-sort-model.ts';

const main = document.createElement('main');
const anchor = buildElement('button', { style: 'position: fixed; top: 20px; right: 30px' }, 'Group & Sort');
beforeEach(async () => {
  await page.viewport(1200, 800);
  document.body.append(main, anchor);
});
afterEach(() => {
  closeAnchoredPop();
  document.body.replaceChildren();
});

const plainModel = (changes: Partial<GroupSortModel> = {}): GroupSortModel => ({
  groups: [{ id: 'none', label: 'No grouping' }],
  group: 'none',
  setGroup: () => {},
  sorts: [
    { id: 'manual', label: 'By hand' },
    { id: 'title', label: 'By name' },
  ],
  sort: 'manual',
  setSort: () => {},
  reset: () => {},
  ...changes,
});
const headings = () => [...document.querySelectorAll('.group-sort-h')].map((each) => each.textContent);
const box = () => document.querySelector('.group-sort')?.getBoundingClientRect() ?? new DOMRect();

test('the editor opens beside its button, shows what the view supports, and closes by a press elsewhere', async () => {
  const sort = new Signal('manual');
  const setSort = (id: string) => {
    sort.value = id;
  };
  openGroupSort(anchor, () => plainModel({ sort: sort.value, setSort }));
  expect(headings()).toEqual(['Group by', 'Sort by']);
  expect([box().width, box().right]).toEqual([420, anchor.getBoundingClientRect().right]);
  expect(buttonsNamed('Reset order')).toEqual([]);
  await userEvent.click(button('By name'));
  expect(button('By name').getAttribute('aria-pressed')).toBe('true');
  expect(document.querySelector('.anchored-pop')).not.toBeNull();
  for (const type of ['pointerdown', 'pointerup']) {
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, composed: true }));
  }
  expect(document.querySelector('.anchored-pop')).toBeNull();
});

test('on a phone the editor is a sheet with a tab for each section', async () => {
  await page.viewport(390, 800);
  const shows = [
    { id: 'list', label: 'List' },
    { id: 'swimlanes', label: 'Swimlanes' },
  ];
  const sorts = [...'ABCDEFGHI'].map((id) => ({ id, label: `By ${id}` }));
  openGroupSort(anchor, () => plainModel({ shows, show: 'list', setShow: () => {}, sorts }));
  expect(buttonsNamed('Swimlanes'), 'a phone has no room for swimlanes').toEqual([]);
  const { height } = box();
  press('Sort by');
  expect(button('By I')).toBeTruthy();
  expect(box().height, 'the tabs stay where they are').toBe(height);
  press('Close');
  openGroupSort(anchor, () => plainModel());
  expect(button('Sort by').getAttribute('aria-selected'), 'opens on the last tab').toBe('true');
  pressKey('Escape');
  expect(document.querySelector('.anchored-pop')).toBeNull();
});

test('columns can be added in the editor, and are then named on the page', async () => {
  const store = makeStore({ lists: [makeList('Home', { lanes: [{ id: 'a', name: 'Ideas', order: 0 }] })] });
  store.setMainBlockView('list', 'l-home', { shape: 'kanban' });
  const view = () => store.mainBlockView('list', 'l-home');
  const draw = showInParts(main, () =>
    renderLaneStrip({ store, board: { kind: 'list', id: 'l-home' }, config: view() }),
  );
  const set = (group: string) => store.setMainBlockView('list', 'l-home', { group });
  const open = (options?: { add: 'custom' }) =>
    openGroupSort(
      anchor,
      () => {
        const { group } = normalizeBoardView(view());
        const columns = boardColumnsModel(store, 'list', 'l-home', 'kanban', boardGroupOptions, set);
        return plainModel({ groups: boardGroupOptions, group, setGroup: set, columns });
      },
      options,
    );
  const columns = () => [...main.querySelectorAll('.bcol')].map((each) => each.getAttribute('aria-label'));

  open();
  press('+ Add smart column');
  press('Overdue');
  press('+ Add smart column');
  press('Done tasksmarks tasks done');
  press('+ Add smart column');
  expect(
    buttonsNamed('Done tasksmarks tasks done'),
    'a board can have only one column for done tasks',
  ).toEqual([]);
  open({ add: 'custom' });
  await userEvent.keyboard('{Enter}');
  expect(columns(), 'after a press on “+ Column”').toEqual(['Ideas', 'Overdue', 'Done', 'New column']);
  await vi.waitFor(() => expect(document.activeElement).toHaveProperty('value', 'New column'));
  expect(document.activeElement).toHaveProperty('readOnly', false);
  // Redraws twice at once, and then again while the name is being typed.
  draw();
  draw();
  await userEvent.keyboard('Some');
  draw();
  await userEvent.keyboard('{ArrowLeft}');
  draw();
  await userEvent.keyboard('m{Enter}');
  expect(columns()).toEqual(['Ideas', 'Overdue', 'Done', 'Somme']);
  draw();
  await userEvent.keyboard('s');
  expect(columns(), 'the name is read-only again').toEqual(['Ideas', 'Overdue', 'Done', 'Somme']);
  open();
  press('Impact');
  expect(document.querySelector('.pop-note')?.textContent).toMatch(
    /^Dimmed columns come back .* beside Impact\.$/,
  );
  press('None');
  expect(columns()).toHaveLength(4);
  press('Ideas Column Settings');
  await vi.waitFor(() =>
    expect(document.querySelector('[role="dialog"]')?.ariaLabel).toBe('Ideas Column Settings'),
  );
});

test('columns out of sight open their name and settings, too', async () => {
  const lanes = Array.from({ length: 12 }, (_, order) => ({
    id: `ln-${order}`,
    name: `Stage ${order}`,
    order,
  }));
  const store = makeStore({ lists: [makeList('Home', { lanes })] });
  showInParts(main, () => renderLaneStrip({ store, board: { kind: 'list', id: 'l-home' } }));
  // By then, the browser has told which columns are in sight.
  await new Promise<void>(afterTwoFrames);
  const model = () => boardColumnsModel(store, 'list', 'l-home', 'kanban', boardGroupOptions, () => {});
  const open = () => openGroupSort(anchor, () => plainModel({ columns: model() }));
  open();
  press('+ Add custom column');
  await vi.waitFor(() => expect(document.activeElement).toHaveProperty('value', 'New column'));
  await userEvent.keyboard('Last{Enter}');
  main.querySelector('.strip-box')?.scrollTo(0, 0);
  await new Promise<void>(afterTwoFrames);
  open();
  press('Stage 11 Column Settings');
  await vi.waitFor(() =>
    expect(document.querySelector('[role="dialog"]')?.ariaLabel).toBe('Stage 11 Column Settings'),
  );
});
