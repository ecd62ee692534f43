/*
 * Takes a picture of the rows, moves them, and checks that a press at the old point reaches what
 * was there. Everything runs without waiting for a frame, so the pictures still hold although
 * their time is 0 ms.
 */
import { beforeEach, expect, test } from 'vitest';
import './aimed-presses.ts';
import { aimAtFormerPlaces, rowsInSight } from './aimed-presses.ts';
import { buildElement, makeButton, setChildren } from './element.ts';
import { rowMark } from './held-rows.ts';

const press = ['pointerdown', 'pointerup', 'click'];

function tap(x: number, y: number, events = press, pointerType = 'touch'): void {
  const at = { clientX: x, clientY: y, detail: 1, bubbles: true, pointerType };
  const tapped = document.elementFromPoint(x, y);
  for (const type of events) tapped?.dispatchEvent(new PointerEvent(type, at));
}

const ticked: string[] = [];
beforeEach(() => void ticked.splice(0));

function row(name: string): HTMLElement {
  const tick = makeButton('', () => ticked.push(name), name);
  return buildElement('div', { style: 'height: 40px', dataset: { record: name }, [rowMark]: '' }, tick);
}

test.each([30, 40])('a press by mouse ticks the row that has just moved away by %i pixels', (way) => {
  const above = buildElement('div', { style: `height: ${way}px` });
  setChildren(document.body, buildElement('main', null, above, row('Bun'), row('Cod')));
  const { left, top } = document.querySelector('button')?.getBoundingClientRect() ?? new DOMRect();
  const mouse = (...events: string[]) => tap(left + 5, top + 5, events, 'mouse');
  // A press away from the rows clears the record of the last one. Otherwise the second case would
  // count as pressing Bun twice, and be dropped.
  tap(0, 0, ['pointermove', ...press], 'mouse');
  mouse('pointermove');
  aimAtFormerPlaces(rowsInSight(), 0);
  // The point is 5 pixels into Bun. After a move by 40 it lies on Cod, and after 30 on the rest of
  // Bun's row, below the button.
  above.remove();
  mouse('pointerover', ...press);
  expect(ticked).toEqual(['Bun']);
});

test('a press in the place of a button presses it also after it has moved and become narrower', () => {
  const add = makeButton('', () => ticked.push('add'), 'Add');
  Object.assign(add.style, { position: 'absolute', left: '0', width: '200px' });
  add.toggleAttribute(rowMark, true);
  setChildren(document.body, buildElement('main', { style: 'height: 400px' }, add));
  const { top } = add.getBoundingClientRect();
  aimAtFormerPlaces(rowsInSight(), 0);
  // Moving the point along would give 150 + 300 = 450, beyond the right edge at 320, so the button
  // itself has to be pressed.
  Object.assign(add.style, { left: '300px', width: '20px' });
  tap(150, top + 5);
  expect(ticked).toEqual(['add']);
});
