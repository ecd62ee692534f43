import { expect, test } from 'vitest';
import type { WidgetGrid, WidgetGridBlock } from '#plan/widgets/content-types.ts';
import { hoursInRoom, layoutGrid } from './grid-layout.ts';

const color = { color: '#3f95a6', colorDark: '#86d9ea' };

function gridOf(days: number, parts: Partial<WidgetGrid> = {}): WidgetGrid {
  const cols = Array.from({ length: days }, (_, day) => ({
    date: `2026-03-0${day + 1}`,
    dow: 'S',
    num: day + 1,
    today: day === 1 || days === 1,
    url: '',
  }));
  return { cols, from: 8, to: 20, blocks: [], allDay: [], ...parts };
}

const item = (title: string, col = 0) => ({ ...color, col, title, task: false, done: false });
const block = (title: string, start: number, end: number, col = 0): WidgetGridBlock => ({
  ...item(title, col),
  start: start * 60,
  end: end * 60,
});

test.each([
  ['all hours where they have room', 12 * 32, 9.5, [8, 20]],
  ['a few from an hour before now', 300, 10.5, [9, 18]],
  ['the last ones in the evening', 200, 23, [14, 20]],
  ['the first ones early in the morning', 200, 5, [8, 14]],
  ['at least one', 5, 10, [9, 10]],
])('a small grid shows %s', (_, room, now, [from, to]) => {
  expect(hoursInRoom(gridOf(1), room, 32, now * 60)).toEqual({ from, to });
});

test('overlapping events share their column, and a later one reuses the free space', () => {
  const blocks = [block('A', 9, 10), block('B', 9, 12), block('C', 9.5, 12), block('D', 10, 11)];
  const layout = layoutGrid(gridOf(1, { blocks }), 342, 600, 12 * 60);
  const columns = Object.fromEntries(
    layout.blocks.map(({ block: { title }, box }) => [title, [box.left, box.width]]),
  );
  expect(columns).toEqual({ A: [142, 100], B: [42, 100], C: [242, 100], D: [142, 100] });
});

test('if too many events have no time, the last line says how many there are', () => {
  const allDay = ['A', 'B', 'C', 'D'].map((title) => item(title, 2)).concat(item('Alone', 4));
  const layout = layoutGrid(gridOf(7, { allDay }), 372, 400, 12 * 60);
  expect(layout.allDay.map(({ item: { title }, more, box }) => [title, more, box.top])).toEqual([
    ['A', 0, 30],
    ['B', 3, 48],
    ['Alone', 0, 30],
  ]);
  expect(layout.hours[0]?.top).toBe(70);
  expect(layout.now).toMatchObject({ left: 72, width: 50 });
});

test('events outside the shown hours are left out, and those that begin before them are cut', () => {
  const blocks = [block('Early', 8, 9), block('Long', 8, 13), block('Short', 14, 14.1)];
  const { blocks: boxes, hours } = layoutGrid(gridOf(1, { blocks }), 342, 194, 13 * 60);
  expect(hours.map(({ hour }) => hour)).toEqual([12, 13, 14, 15, 16, 17, 18]);
  expect(boxes.map(({ block: { title }, box }) => [title, box.top, box.height])).toEqual([
    ['Long', 0, 32],
    ['Short', 64, 16],
  ]);
});
