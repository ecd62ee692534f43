/*
 * Opens whole pages with one item box in a browser and checks what they show. Each test builds a
 * layout and a plan around it, passes both to `openPage`, and then reads the document, because the
 * box gets its board, filter and order from the page around it. The import of `item-box.ts` is
 * needed for its side effect: it registers the block kind that the layouts use.
 */
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeHabit, makeList, makeTask } from '#kit/plans.ts';
import { pressKey } from '#kit/screen.ts';
import '#kit/page-tools.ts';
import './item-box.ts';

// The tests share one document, so a page left behind would be found by the selectors of the next
// test.
afterEach(() => document.body.replaceChildren());

test('the settings button of the box doesn’t cover the buttons in the heads of its columns', async () => {
  await page.viewport(1200, 800);
  const layout = makeLayout([makeRow([[makeBlock('items')]])], { target: 'list:l-home' });
  openPage(layout, { lists: [makeList('Home')], dashboards: [layout] }, { view: 'list', query: 'l-home' });
  const add = document.querySelector<HTMLElement>('.bcol-add') ?? document.body;
  const { left, top, width, height } = add.getBoundingClientRect();
  // Looks up the topmost element at the middle of the button. A button at 100 with a width of 20
  // is probed at 110. An icon inside the button counts too, as `contains` accepts descendants and
  // the button itself.
  expect(add.contains(document.elementFromPoint(left + width / 2, top + height / 2))).toBe(true);
});

test('the filter of the page also applies to the list’s own columns and to done tasks', () => {
  const layout = makeLayout([makeRow([[makeBlock('items')]])], {
    target: 'list:l-home',
    lens: { text: 'paint' },
  });
  const onHome = { listId: 'l-home' };
  // The filter "paint" matches one open task and one done task, and neither "Mop" nor "Sweep". The
  // done task is dated now, so its age can't be what hides it.
  const plan = {
    lists: [makeList('Home')],
    dashboards: [layout],
    tasks: [
      makeTask('Paint the door', onHome),
      makeTask('Mop', onHome),
      makeTask('Buy paint', { ...onHome, status: 'done', doneAt: new Date().toISOString() }),
    ],
    habits: [makeHabit('Sweep', onHome)],
  };
  openPage(layout, plan, { view: 'list', query: 'l-home' });
  const shown = document.body.textContent;
  expect(shown).toContain('Paint the door');
  expect(shown).toContain('Show 1 done');
  expect(shown).not.toMatch(/Mop|Sweep/);
});

// Both cases have the same task, done long ago. Only `archivedAt` differs.
test.each([
  ['an archived list still shows everything that was done on it', '2026-01-01T08:00:00Z', 'Show 1 done'],
  ['a list in use shows only what was done lately', undefined, 'Add a task'],
])('%s', (_, archivedAt, says) => {
  const layout = makeLayout([makeRow([[makeBlock('items')]])], { target: 'list:l-home' });
  const plan = {
    lists: [makeList('Home', { ...(archivedAt && { archivedAt }) })],
    dashboards: [layout],
    tasks: [makeTask('Mop', { listId: 'l-home', status: 'done', doneAt: '2024-05-01T08:00:00Z' })],
  };
  openPage(layout, plan, { view: 'list', query: 'l-home' });
  expect(document.body.textContent).toContain(says);
});

test.each([
  ['a view', undefined],
  ['the page of the list', 'list:l-home'],
])('groups that are moved in a box on %s have another order there, and nowhere else', (_, target) => {
  // Without a target, the box names the list in its own config. With one, it follows the list of
  // its page, so the two cases save the new order in different ways.
  const config = { group: 'impact', ...(!target && { board: 'list:l-home' }) };
  const layout = makeLayout(
    [makeRow([[makeBlock('items', { config })]])],
    target ? { target, isDefault: true } : {},
  );
  const plan = { lists: [makeList('Home')], dashboards: [layout] };
  const { store } = openPage(layout, plan, { view: 'list', query: target ? 'l-home' : '' });
  const heads = () => [...document.querySelectorAll<HTMLElement>('.bcol-label')];
  heads()[0]?.focus();
  pressKey('ArrowDown', { altKey: true });
  expect(heads().map((head) => head.textContent)).toEqual(['Medium', 'High', 'Low']);
  // Moving a group must not add a second layout to the plan.
  expect(store.data.dashboards).toHaveLength(1);
});
