/*
 * Changes a list while a window covers it, then closes the window and taps the same point
 * repeatedly. The first tap has to tick the row seen before the window opened, and a later one the
 * row that is there now.
 */
import './aimed-rows.ts';
import { expect, test } from 'vitest';
import { buildElement, makeButton, makeDiv, setChildren } from './element.ts';
import { rowMark } from './held-rows.ts';
import { openWindow } from './windows.ts';

function tap(x: number, y: number): void {
  const at = { clientX: x, clientY: y, detail: 1, bubbles: true, pointerType: 'touch' };
  const tapped = document.elementFromPoint(x, y);
  for (const type of ['pointerdown', 'pointerup', 'click']) tapped?.dispatchEvent(new PointerEvent(type, at));
}

test('a tap just after a sheet has closed presses what was there before it, and a later one what is there now', async () => {
  const ticked: string[] = [];
  const row = (name: string) => {
    const tick = makeButton('', () => ticked.push(name), name);
    return buildElement('div', { style: 'height: 40px', dataset: { record: name }, [rowMark]: '' }, tick);
  };
  const main = buildElement(
    'main',
    { style: 'position: fixed; inset: 0' },
    row('Ale'),
    row('Bun'),
    row('Cod'),
  );
  setChildren(document.body, main);
  const { left, top } = main.children[1]?.firstElementChild?.getBoundingClientRect() ?? new DOMRect();
  const [x, y] = [left + 5, top + 5];

  // The tap that opens the sheet.
  tap(innerWidth - 5, innerHeight - 5);
  // The window is declared further down, which works because this runs only on a press.
  const save = makeButton('', () => sheet.close(), 'Save');
  const box = buildElement('div', { style: 'position: fixed; inset: 0', tabIndex: -1 }, save);
  const sheet = openWindow({ box, backdrop: makeDiv('', box) });
  // Bun started at 40 and moves to 80, so the point at 45 is now on Ale.
  main.prepend(row('Milk'));
  main.lastElementChild?.replaceWith(row('Cod'));
  const place = save.getBoundingClientRect();
  tap(place.x + 2, place.y + 2);
  tap(x, y);
  expect(ticked).toEqual(['Bun']);
  const tapAgain = () => {
    tap(x, y);
    return ticked.at(-1);
  };
  // Taps that are still meant for Bun leave it last in the list, so polling goes on until one
  // reaches Ale.
  await expect.poll(tapAgain).toBe('Ale');
});
