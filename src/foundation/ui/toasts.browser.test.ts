import '#foundation/theme.css';
import { expect, test, vi } from 'vitest';
import { makeDraggable } from './drag.ts';
import { buildElement, makeButton, makeDiv } from './element.ts';
import { textInput } from './fields.ts';
import { openFloating } from './floating.ts';
import { openSheet } from './sheet.ts';
import { actionToast, showLightToast } from './toasts.ts';

test("a toast doesn't cover the field in which somebody writes, whichever was there first", async () => {
  const field = textInput('Next step');
  field.style.cssText = 'position: fixed; bottom: 40px; height: 100px';
  document.body.append(field);
  const isCovered = () => {
    const end = document.querySelector('.toast')?.getBoundingClientRect().bottom ?? 0;
    return end > field.getBoundingClientRect().top;
  };
  showLightToast('Task added');
  expect(isCovered()).toBe(true);
  field.focus();
  await vi.waitFor(() => expect(isCovered()).toBe(false));
  showLightToast('Another task added');
  expect(isCovered()).toBe(false);
  field.remove();
});

test('what is dragged over a toast falls on the page below', () => {
  const below = makeDiv('');
  below.style.cssText = 'position: fixed; inset: 0';
  const dragged = makeDraggable(makeDiv(''), 'a');
  document.body.append(below, dragged);
  showLightToast('Task added');
  const { left = 0, top = 0 } = document.querySelector('.toast')?.getBoundingClientRect() ?? {};
  const taker = () => document.elementFromPoint(left + 20, top + 20);
  expect(taker()).not.toBe(below);
  dragged.dispatchEvent(new DragEvent('dragstart', { bubbles: true }));
  expect(taker()).toBe(below);
  dragged.dispatchEvent(new DragEvent('dragend', { bubbles: true }));
  below.remove();
  dragged.remove();
});

test.each([
  ['makes room for', 200],
  ['is behind', 1_000],
])('a toast %s a menu that opens over it, and is back in its place afterwards', async (_, height) => {
  const anchor = makeButton('', () => {}, 'Type');
  document.body.append(anchor);
  anchor.focus();
  actionToast('Task added', 'Open it', () => {});
  const [toast] = document.querySelectorAll('.toast');
  const [menu, { width }] = [
    makeDiv(
      '',
      makeButton('', () => {}, 'Event'),
    ),
    document.body.getBoundingClientRect(),
  ];
  const place = () => toast?.getBoundingClientRect().top;
  await Promise.all(toast?.getAnimations().map(({ finished }) => finished) ?? []);
  const before = place();
  const close = openFloating({
    element: menu,
    anchor,
    place: () => {
      menu.style.cssText = `bottom: 0; height: ${height}px; width: ${width}px`;
    },
  });
  menu.querySelector('button')?.focus();
  const inFront = () => {
    const { left = 0, top = 0 } = toast?.getBoundingClientRect() ?? {};
    return document.elementFromPoint(left + 5, top + 10);
  };
  if (height < 500) await vi.waitFor(() => expect([place() === before, inFront()]).toEqual([false, toast]));
  else expect(inFront()).toBe(menu);
  close();
  await vi.waitFor(() => expect([place(), inFront()]).toEqual([before, toast]));
  anchor.remove();
});

test("on a phone, a long toast doesn't cover the button that closes a tall sheet", () => {
  const body = makeDiv('', buildElement('input', { style: { height: '2000px' } }));
  const close = openSheet({ kind: 'a-sheet', head: buildElement('h2', null, 'Fields'), body });
  actionToast('The electricity company needs the meter reading of the last year', 'Drop', () => {});
  const [toast, closeButton] = ['.toast', '.key-sheet-x'].map((name) =>
    document.querySelector(name)?.getBoundingClientRect(),
  );
  expect(toast?.right).toBeLessThan(closeButton?.left ?? 0);
  close();
});
