import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { dragOver } from '#kit/drag.ts';
import { afterTwoFrames } from './after-paint.ts';
import { currentDragItem, makeDraggable } from './drag.ts';
import {
  bindDropTarget,
  bindSortableDrop,
  type MoveDirection,
  sortableMove,
  sortMoveIndex,
} from './drop-targets.ts';
import { buildElement, makeButton, makeDiv, setChildren } from './element.ts';
import { liftedCopy } from './lifted-copy.ts';

afterEach(() => setChildren(document.body));

const row = (id: string, kind?: string) => {
  const element = makeDiv('row', makeButton('', null, id));
  Object.assign(element.style, { height: '40px', width: '200px' });
  return makeDraggable(element, id, kind);
};
const marks = () =>
  document.querySelectorAll('.drop-gap, .drop-on, .dragging, .is-dragging, .drag-lift').length;

/** Dispatches drag events directly, to check what is shown during the drag. */
const event = (target: Element, type: string, y = 0) => {
  const { top } = target.getBoundingClientRect();
  const happened = new DragEvent(type, {
    bubbles: true,
    cancelable: true,
    clientY: top + y,
    dataTransfer: new DataTransfer(),
  });
  target.dispatchEvent(happened);
  return happened.defaultPrevented;
};

test('a dragged row lands in the gap under the pointer, and no marker stays behind although the drop redraws the list', async () => {
  const list = makeDiv('');
  const drops: unknown[] = [];
  let order = ['a', 'b', 'c'];
  const draw = () => setChildren(list, ...order.map((id) => row(id)));
  bindSortableDrop(list, '.row', {
    kind: 'task',
    drop: ({ id }, index) => {
      drops.push([id, index]);
      order = ['b', 'c', 'a'];
      draw();
    },
  });
  draw();
  document.body.append(list);
  const [first, , last] = list.querySelectorAll<HTMLElement>('.row');
  if (!first || !last) throw new Error('no rows');
  await userEvent.dragAndDrop(first, last, { targetPosition: { x: 20, y: 32 } });
  expect(drops).toEqual([['a', 3]]);
  expect(list.textContent).toBe('bca');
  await userEvent.hover(list);
  await vi.waitFor(() => expect([currentDragItem(), marks()]).toEqual([undefined, 0]));
});

test('a row can be dropped as soon as it comes to another one, also if the browser doesn’t say what it goes to', () => {
  const list = makeDiv('', row('a'), row('b'), row('c'));
  const drop = vi.fn();
  bindSortableDrop(list, '.row', { kind: 'task', drop });
  document.body.append(list);
  const [first, second, last] = list.querySelectorAll('.row');
  if (!first || !second || !last) throw new Error('no rows');
  event(first, 'dragstart');
  event(second, 'dragenter');
  expect(event(last, 'dragenter', 30)).toBe(true);
  event(second, 'dragleave');
  event(last, 'drop', 30);
  expect(drop).toHaveBeenCalledWith({ kind: 'task', id: 'a' }, 3);
  event(first, 'dragend');
});

/** Shows a row of long columns. */
function showColumns(): HTMLElement {
  const columns = Array.from({ length: 9 }, (_, at) =>
    makeDiv('', makeDiv('head', 'Column'), row(`${at}`), makeDiv('long')),
  );
  for (const column of columns)
    column.style.cssText = 'flex: none; width: 200px; padding: 0 20px; overflow-y: auto';
  const strip = makeDiv('', columns);
  strip.style.cssText = 'display: flex; width: 300px; height: 150px; overflow-x: auto';
  setChildren(document.body, buildElement('style', null, '.long { height: 900px }'), strip);
  return strip;
}

test.each(['long', 'short'])(
  'what comes into a row of %s columns over its edge only scrolls it when it is back there',
  async (length) => {
    const strip = showColumns();
    if (length === 'short') for (const part of strip.querySelectorAll('.long')) part.remove();
    const beside = row('beside');
    document.body.append(beside);
    const letGo = dragOver(beside, strip, { x: 0.99 });
    strip.dispatchEvent(new DragEvent('dragenter'));
    const places = [];
    for (const clientX of [290, 150, 290]) {
      // Firefox does this by itself at every edge, and Chromium with short columns.
      if (clientX === 290) strip.scrollLeft = 20;
      strip.dispatchEvent(new DragEvent('dragover', { clientX, clientY: 80 }));
      await new Promise<void>(afterTwoFrames);
      places.push(Math.sign(strip.scrollLeft));
    }
    letGo();
    expect(places).toEqual([0, 0, 1]);
  },
);

test('nothing is looked for under the pointer after something was kept from being dragged', async () => {
  const strip = showColumns();
  strip.addEventListener('dragstart', (event) => event.preventDefault());
  const letGo = dragOver(strip.querySelector('.row') ?? strip, strip);
  await new Promise<void>(afterTwoFrames);
  const look = vi.spyOn(document, 'elementFromPoint');
  await new Promise<void>(afterTwoFrames);
  expect(look).not.toHaveBeenCalled();
  letGo();
});

test.each([
  ['an item', '.row'],
  ['a column', '.head'],
])('a row of columns scrolls while %s is dragged to its edge, also over a long column', async (_, what) => {
  const strip = showColumns();
  const letGo = dragOver(strip.querySelector(what) ?? strip, strip, { x: 0.99 });
  await expect.poll(() => strip.scrollLeft).toBeGreaterThan(300);
  letGo();
  const place = strip.scrollLeft;
  await new Promise<void>(afterTwoFrames);
  expect(strip.scrollLeft).toBe(place);
});

test('a drag goes on if the pointer still moves with its button held, and ends once it moves without', async () => {
  const dragged = row('a');
  document.body.append(dragged);
  event(dragged, 'dragstart');
  await new Promise((done) => setTimeout(done));
  const move = (buttons: number) =>
    dragged.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, buttons }));
  move(1);
  expect(currentDragItem()?.id).toBe('a');
  move(0);
  expect(currentDragItem()).toBeUndefined();
});

test('a row can be dragged although text around it was selected before', async () => {
  const dropped = vi.fn();
  const target = makeDiv('', 'Here');
  bindDropTarget(target, { kind: 'task', drop: dropped });
  const dragged = row('a');
  document.body.append(makeDiv('', 'Before'), dragged, target);
  getSelection()?.selectAllChildren(document.body);
  await userEvent.dragAndDrop(dragged.querySelector('button') ?? dragged, target);
  expect(dropped).toHaveBeenCalledOnce();
});

test('the gap is before the first row whose middle is below the pointer', async () => {
  const list = makeDiv('', row('a'), row('b'), row('c'));
  const drop = vi.fn();
  bindSortableDrop(list, '.row', { kind: 'task', accepts: ({ id }) => id !== 'c', drop });
  document.body.append(list);
  const [a, , c] = list.querySelectorAll('.row');
  if (!a || !c) throw new Error('no rows');
  const gapAt = () => [...list.children].findIndex((child) => child.className === 'drop-gap');
  event(a, 'dragstart');
  expect([event(a, 'dragover', 30), gapAt()], 'this is where it is').toEqual([true, -1]);
  expect([event(c, 'dragover', 10), gapAt()]).toEqual([true, 2]);
  event(c, 'dragover', 30);
  expect(gapAt()).toBe(3);
  event(list, 'dragleave');
  expect(gapAt()).toBe(-1);
  event(c, 'drop');
  expect(drop).not.toHaveBeenCalled();
  event(a, 'dragend');
  event(c, 'dragstart');
  expect([event(a, 'dragover'), gapAt()]).toEqual([false, -1]);
  event(c, 'dragend');
  await vi.waitFor(() => expect(marks()).toBe(0));
});

test('between cards the gap is beside the card under the pointer, row by row', () => {
  const list = makeDiv('', row('a'), row('b'), row('c'));
  Object.assign(list.style, { display: 'grid', gridTemplateColumns: '200px 200px', position: 'relative' });
  const drop = vi.fn();
  bindSortableDrop(list, '.row', { kind: 'task', drop: ({ id }, index) => drop(id, index) });
  const other = row('other');
  document.body.append(list, other);
  const [a, b, c] = list.querySelectorAll('.row');
  if (!a || !b || !c) throw new Error('no cards');
  const cards = () => [a, b, c].map((card) => card.getBoundingClientRect().toJSON());
  const before = cards();
  for (const [card, x] of [
    [a, 0.2],
    [b, 0.2],
    [b, 0.8],
    [c, 0.2],
    [c, 0.8],
  ] as const) {
    const dropThere = dragOver(other, card, { x });
    const marked = document.querySelector('.drop-gap')?.getBoundingClientRect();
    const { left, right, top } = card.getBoundingClientRect();
    expect([marked?.left, marked?.top]).toEqual([x < 0.5 ? left : right, top]);
    expect(cards()).toEqual(before);
    dropThere();
  }
  expect(drop.mock.calls.map(([, index]) => index)).toEqual([0, 1, 2, 2, 3]);
});

test('the element around a drop target gets what the target refuses', async () => {
  const day = makeDiv('', 'day');
  const board = makeDiv('', day);
  const onTask = vi.fn();
  const onItem = vi.fn();
  bindDropTarget(day, { kind: 'task', accepts: ({ id }) => id === 'a', drop: onTask });
  bindDropTarget(board, { kind: ['task', 'note'], drop: onItem });
  const dragged = [row('a'), row('b'), row('n', 'note'), row('l', 'lane')];
  document.body.append(board, ...dragged);
  for (const each of dragged) {
    event(each, 'dragstart');
    event(day, 'dragover');
    event(day, 'drop');
    event(each, 'dragend');
  }
  expect(onTask.mock.calls).toEqual([[{ kind: 'task', id: 'a' }]]);
  expect(onItem.mock.calls).toEqual([[{ kind: 'task', id: 'b' }], [{ kind: 'note', id: 'n' }]]);
  await vi.waitFor(() => expect(marks()).toBe(0));
});

test('a row within a draggable lane is dragged on its own', () => {
  const task = row('a');
  const lane = makeDraggable(makeDiv('', task), 'lane-1', 'lane');
  document.body.append(lane);
  event(task.querySelector('button') ?? task, 'dragstart');
  expect(currentDragItem()).toEqual({ kind: 'task', id: 'a' });
  event(task, 'dragend');
  event(lane, 'dragstart');
  expect(currentDragItem()).toEqual({ kind: 'lane', id: 'lane-1' });
  event(lane, 'dragend');
});

test.each([
  [2, 5, { top: 0, up: 1, down: 4 }],
  [0, 5, { top: undefined, up: undefined, down: 2 }],
  [4, 5, { top: 0, up: 3, down: undefined }],
  [5, 5, { top: undefined, up: undefined, down: undefined }],
])('a command moves row %i of %i', (position, count, targets) => {
  for (const [direction, target] of Object.entries(targets)) {
    expect(sortMoveIndex(position, count, direction as MoveDirection)).toBe(target);
  }
});

test('a command moves a row within its sortable list, as far as the list goes', async () => {
  const rows = ['a', 'b', 'c'].map((id) => row(id, 'note'));
  const list = makeDiv('', rows);
  const drop = vi.fn(() => list.replaceChildren(...['a', 'c', 'b'].map((id) => row(id, 'note'))));
  bindSortableDrop(list, '.row', { kind: 'note', accepts: ({ id }) => id !== 'c', drop });
  const sidebar = makeDiv('', row('b', 'note'));
  bindSortableDrop(sidebar, '.row', { kind: 'note', drop });
  document.body.append(sidebar, list);
  const moves = (index: number, kind: string, direction: MoveDirection) => {
    const id = 'abc'[index] ?? '';
    return sortableMove(rows[index] ?? list, { kind, id }, direction);
  };
  const down = moves(1, 'note', 'down');
  expect(drop).not.toHaveBeenCalled();
  down?.();
  expect(drop.mock.calls).toEqual([[{ kind: 'note', id: 'b' }, 3]]);
  await expect.poll(() => document.querySelector('.spoken')?.textContent).toBe('3 of 3');
  list.replaceChildren(...rows);
  expect([moves(0, 'note', 'up'), moves(1, 'task', 'up'), moves(2, 'note', 'up')]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test('of two nested lists, the inner one marks the gap if it accepts what is dragged', () => {
  const inner = makeDiv('', row('a'));
  const outer = makeDiv('', makeDiv('part', inner), row('z'));
  const drops: string[] = [];
  bindSortableDrop(inner, '.row', {
    kind: 'task',
    accepts: ({ id }) => id !== 'out',
    drop: () => drops.push('inner'),
  });
  bindSortableDrop(outer, ':scope > *', { kind: 'task', drop: () => drops.push('outer') });
  const dragged = [row('in'), row('out')];
  document.body.append(outer, ...dragged);
  for (const each of dragged) {
    event(each, 'dragstart');
    event(outer, 'dragover', 1);
    event(inner, 'dragover', 1);
    expect(document.querySelectorAll('.drop-gap')).toHaveLength(1);
    event(inner, 'drop');
    event(each, 'dragend');
  }
  expect(drops).toEqual(['inner', 'outer']);
});

test('a finger drags a row after a long press, otherwise it scrolls', async () => {
  const drops: unknown[] = [];
  const list = makeDiv('', row('a'), row('b'), row('c'));
  bindSortableDrop(list, '.row', {
    kind: 'task',
    drop: ({ id }, index) => drops.push([id, index]),
  });
  document.body.append(list);
  const [first, , last] = list.querySelectorAll<HTMLElement>('.row');
  const button = first?.querySelector('button');
  if (!button || !last) throw new Error('no rows');
  const touch = (type: string, y: number) => {
    const at = new Touch({ identifier: 1, target: button, clientX: 20, clientY: y });
    const touches = type === 'touchend' ? [] : [at];
    return button.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }));
  };
  const { top, bottom } = last.getBoundingClientRect();

  touch('touchstart', 10);
  touch('touchmove', top);
  touch('touchend', top);
  expect(drops).toEqual([]);

  touch('touchstart', 10);
  await new Promise((rested) => setTimeout(rested, 520));
  const menu = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  expect(button.dispatchEvent(menu), 'the browser may open its menu, which ends the touch').toBe(false);
  expect(touch('touchmove', 14), 'the page may scroll during the drag').toBe(false);
  // The page redraws the row during the drag.
  first?.replaceWith(row('a'));
  touch('touchmove', 40);
  touch('touchmove', bottom - 4);
  expect(document.querySelectorAll('.drop-gap')).toHaveLength(1);
  touch('touchend', bottom - 4);
  expect(drops).toEqual([['a', 3]]);
  expect(marks()).toBe(0);
  expect(currentDragItem()).toBeUndefined();
});

test('a grip that follows the finger by itself does not drag its row a second time', async () => {
  const target = makeDiv('');
  target.style.touchAction = 'none';
  const dragged = row('a');
  dragged.append(target);
  document.body.append(dragged);
  const touch = (type: string, clientY: number) => {
    const touches = [new Touch({ identifier: 1, target, clientX: 20, clientY })];
    target.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }));
  };
  touch('touchstart', 10);
  await new Promise((rested) => setTimeout(rested, 520));
  touch('touchmove', 60);
  expect(currentDragItem()).toBeUndefined();
});

test('a finger at the edge scrolls to the next column, and scrolling pauses there', async () => {
  const columns = Array.from({ length: 6 }, (_, at) => row(`column ${at}`));
  const strip = makeDiv('', ...columns);
  for (const column of columns) Object.assign(column.style, { flex: 'none', width: '260px' });
  Object.assign(strip.style, { display: 'flex', overflowX: 'auto', width: '300px' });
  document.body.append(strip);
  const target = columns[0] ?? strip;
  const touch = (type: string, clientX: number) => {
    const at = new Touch({ identifier: 1, target, clientX, clientY: 20 });
    const touches = type === 'touchend' ? [] : [at];
    target.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }));
  };
  touch('touchstart', 40);
  await new Promise((rested) => setTimeout(rested, 520));
  touch('touchmove', 290);
  // The strip is 300 pixels wide and the columns 260, so at this position the second one is fully visible.
  await expect.poll(() => strip.scrollLeft).toBe(220);
  await new Promise((rested) => setTimeout(rested, 300));
  expect([strip.scrollLeft, columns[1]?.contains(document.elementFromPoint(290, 20))]).toEqual([220, true]);
  touch('touchend', 290);
});

test('what is dragged looks as in its narrow container', () => {
  const narrow = '@container (width < 300px) { .row { padding-bottom: 30px; } }';
  const list = makeDiv('', row('a'));
  Object.assign(list.style, { containerType: 'inline-size', width: '200px' });
  setChildren(document.body, buildElement('style', null, narrow), list);
  const { height } = list.getBoundingClientRect();
  const lifted = liftedCopy(list.firstElementChild as HTMLElement, 200);
  expect([lifted.getBoundingClientRect().height, height]).toEqual([70, 70]);
});
