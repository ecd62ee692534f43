import '#foundation/theme.css';
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { registerPageTools } from '#pages/page-state.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { builtInLayout } from '#shell/page-views.ts';
import { attachResizeHandles } from './resize.ts';

registerPageTools({ attachResizeHandles });

const text = (id: string) => makeBlock('text', { id, config: { body: id } });
const spans = (layout: Dashboard | undefined, row = 0) => layout?.rows[row]?.columns.map(({ span }) => span);

beforeEach(async () => {
  await page.viewport(1100, 900);
});

function handle(kind: 'column' | 'row', at = 0): HTMLElement {
  const found = document.querySelectorAll<HTMLElement>(`.resize-handle.is-${kind}`)[at];
  if (!found) throw new Error('There is no handle.');
  return found;
}

/** Drags a handle by a distance in pixels, and returns the text of the tooltip before the release. */
function drag(grip: HTMLElement, x: number, y: number): string | null | undefined {
  const { left, top } = grip.getBoundingClientRect();
  const point = (type: string, dx: number, dy: number) =>
    grip.dispatchEvent(
      new PointerEvent(type, { bubbles: true, clientX: left + dx, clientY: top + dy, pointerId: 1 }),
    );
  // The browser can't capture the pointer of a synthetic event.
  grip.setPointerCapture = () => {};
  point('pointerdown', 0, 0);
  point('pointermove', x, y);
  const tip = document.querySelector<HTMLElement>('.resize-tip');
  const said = tip && !tip.hidden ? tip.textContent : undefined;
  point('pointerup', x, y);
  return said;
}

test('a column keeps the width that it is dragged to, and the drag can be undone', () => {
  const open = openPage(makeLayout([makeRow([[text('A')], [text('B')]])]));
  const layout = () => open.store.data.dashboards[0];
  const { width } = open.page.getBoundingClientRect();
  expect(drag(handle('column'), 2, 0)).toBeUndefined();
  expect(spans(layout())).toEqual([1, 1]);
  expect(drag(handle('column'), width / 4, 0)).toBe('3 : 1');
  const [a, b] = open.page.querySelectorAll('.dash-col');
  expect(a?.clientWidth).toBeGreaterThan((b?.clientWidth ?? 0) * 2.9);
  handle('column').dispatchEvent(new MouseEvent('dblclick'));
  expect(spans(layout())).toEqual([1, 1]);
  expect(open.store.undo()).toBe('Resized columns');
  expect(spans(layout())).toEqual([3, 1]);
});

test('columns that are resized on a narrow page stay beside each other', async () => {
  await page.viewport(900, 900);
  const open = openPage(makeLayout([makeRow([[text('A')], [text('B')], [text('C')]])]));
  const columns = () => [...open.page.querySelectorAll<HTMLElement>('.dash-col')];
  expect(drag(handle('column'), 70, 0)).toBe('5 : 3 : 4');
  expect(drag(handle('column'), 300, 0)).toBe('7 : 1 : 4');
  expect(new Set(columns().map((each) => each.offsetTop)).size).toBe(1);
  expect(columns()[1]?.offsetWidth).toBeGreaterThanOrEqual(160);
});

test('a row that is dragged snaps to the nearest height', () => {
  const open = openPage(makeLayout([makeRow([[text('A')]])]));
  const height = () => open.store.data.dashboards[0]?.rows[0]?.height;
  const from = open.page.querySelector('.dash-grid')?.clientHeight ?? 0;
  expect(drag(handle('row'), 0, 700 - from)).toBe('760px');
  expect(height()).toBe(760);
  expect(drag(handle('row'), 0, -2000)).toBe('Super small');
  expect(height()).toBe(110);
  handle('row').dispatchEvent(new MouseEvent('dblclick'));
  expect(height()).toBe(0);
});

test('the handle below the last row does not make a wide page scroll in itself', () => {
  openPage(makeLayout([makeRow([[text('A')]])], { width: 'wide' }));
  const stack = handle('row').closest('.dash');
  expect(stack?.scrollHeight).toBe(stack?.clientHeight);
});

test('resizing a column of a page that nobody has arranged stores the page with the new widths', () => {
  const draw = () => document.createElement('p');
  registerBlockKinds({ notepad: { draw }, feed: { draw }, agenda: { draw } });
  const open = openPage(builtInLayout('week'), {}, { view: 'week', query: '' });
  const { width } = open.page.getBoundingClientRect();
  drag(handle('column', 1), -width / 4, 0);
  const [stored] = open.store.layouts('week');
  expect(open.store.activeLayout('week')).toBe(stored);
  expect([spans(stored, 0), spans(stored, 1)]).toEqual([
    [1, 1],
    [1, 1],
  ]);
  open.store.undo();
  expect(open.store.layouts('week')).toEqual([]);
});

test('columns that have a hidden column between them have no handle', () => {
  openPage(makeLayout([makeRow([[text('A')], [makeBlock('of tomorrow')], [text('C')]])]));
  expect(document.querySelectorAll('.resize-handle.is-column')).toHaveLength(0);
});
