import { beforeEach, expect, test, vi } from 'vitest';
import { buildElement, makeButton, makeDiv, setChildren } from './element.ts';
import { drawUnexpected, expectNewPage } from './late-press.ts';

const main = buildElement('main');
const pressed = vi.fn();

const show = (...names: string[]) => {
  const row = (name: string) =>
    buildElement(
      'p',
      { dataset: { record: `goal:${name}` } },
      makeButton('', () => pressed(name), name),
    );
  const column = buildElement('section', { dataset: { record: 'column:c' } }, names.map(row));
  Object.assign(column.style, { height: '400px', overflow: 'auto' });
  // There is room to scroll.
  column.append(makeDiv('end'));
  setChildren(main, column);
};

/** Presses what is at the place of a row, and moves it a little. Returns whether it can be dragged. */
function pressAt(index: number): boolean {
  const { x, y } = main.getBoundingClientRect();
  const at = { clientX: x + 5, clientY: y + 30 * index + 15 };
  const target = document.elementFromPoint(at.clientX, at.clientY);
  const happens = (type: string) =>
    target?.dispatchEvent(new PointerEvent(type, { ...at, bubbles: true, cancelable: true, detail: 1 })) ??
    false;
  happens('pointerdown');
  const isDragged = happens('dragstart');
  for (const type of ['pointerup', 'click']) happens(type);
  return isDragged;
}

beforeEach(() => {
  pressed.mockClear();
  setChildren(
    document.body,
    buildElement('style', null, 'p { height: 30px; margin: 0 } .end { height: 600px }'),
    main,
  );
  show('Sail', 'Sing', 'Draw');
});

test('a press does nothing where another row has just come, and counts everywhere else', () => {
  drawUnexpected(() => show('Sail', 'Draw', 'Swim'));
  expect([0, 1, 2].map(pressAt)).toEqual([true, false, false]);
  expect(pressed.mock.calls).toEqual([['Sail']]);
  drawUnexpected(() => show('Sail', 'Sing', 'Draw', 'Swim'));
  for (const index of [1, 3]) pressAt(index);
  expect(pressed.mock.calls).toEqual([['Sail'], ['Sing'], ['Swim']]);
});

test('a press counts on what the person has scrolled there, whatever was drawn meanwhile', () => {
  drawUnexpected(() => show('Sail', 'Sing', 'Drum'));
  main.firstElementChild?.scrollBy(0, 30);
  drawUnexpected(() => {});
  for (const index of [0, 1]) pressAt(index);
  expect(pressed.mock.calls).toEqual([['Sing'], ['Drum']]);
});

test('a press counts on a page that has just been opened', () => {
  drawUnexpected(() => {
    expectNewPage();
    show('Walk');
  });
  pressAt(0);
  expect(pressed.mock.calls).toEqual([['Walk']]);
});
