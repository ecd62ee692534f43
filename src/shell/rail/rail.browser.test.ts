/*
 * Checks the rail in a real browser: which mode is highlighted, what holding a mode does, and
 * whether hiding the sidebar is remembered. Each test opens a whole frame and then acts through
 * its buttons, with made-up pointer events where a press must last or move.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openFrame } from '#kit/frame.ts';
import { makeList } from '#kit/plans.ts';
import { button, buttonsNamed, press } from '#kit/screen.ts';

// Wide enough for the rail with its sidebar button, rather than a phone's tab bar.
beforeEach(() => page.viewport(1100, 900));

/**
 * Events dispatched like this cause no click of their own, so the tests call click() where a
 * browser would send one.
 */
const pointer = (target: Element, type: string, x: number, y: number) =>
  target.dispatchEvent(
    new PointerEvent(type, { bubbles: true, cancelable: true, button: 0, clientX: x, clientY: y }),
  );

const jumpList = () => document.querySelector('.jump');

const middle = (element: Element) => {
  const { x, y, width, height } = element.getBoundingClientRect();
  return [x + width / 2, y + height / 2] as const;
};

test('a mode opens with the page that the person has put first, and is highlighted while it is current', () => {
  const { shell } = openFrame({ settings: { navOrder: ['v:tasks', 'v:today'] } }, 'notes');
  const marked = () => shell.railEl.querySelector('[aria-current=page]')?.textContent;
  expect(marked()).toBe('Notes');
  press('Do', shell.railEl);
  expect([shell.current, marked()]).toEqual(['tasks', 'Do']);
  // Settings belong to no mode, so no button of the rail may stay highlighted.
  shell.go('settings');
  expect(marked()).toBeUndefined();
});

test('holding a mode shows its pages, and releasing over one opens only that', async () => {
  const { shell } = openFrame({ lists: [makeList('Garden')] }, 'notes');
  const mode = button('Do', shell.railEl);
  const [x, y] = middle(mode);
  // The list opens only after a delay, so this polls until it is there.
  const hold = async () => {
    pointer(mode, 'pointerdown', x, y);
    await expect.poll(jumpList).not.toBeNull();
  };
  await hold();
  const [toX, toY] = middle(button('Garden'));
  pointer(mode, 'pointermove', toX, toY);
  expect(document.querySelector('.hot')?.textContent).toBe('Garden');
  pointer(mode, 'pointerup', toX, toY);
  // The click that follows a release must be ignored after a hold. Otherwise it would open the
  // first page of Do instead of the list.
  mode.click();
  expect([shell.current, shell.query, jumpList()]).toEqual(['list', 'l-garden', null]);

  // Moving the pointer before the list opens means scrolling, and a short press opens the mode.
  const again = button('Do', shell.railEl);
  pointer(again, 'pointerdown', x, y);
  pointer(again, 'pointermove', x, y + 12);
  // Longer than the 380 ms of a hold, so the list would be open by now if the move of 12 pixels
  // hadn't cancelled it.
  await new Promise((resolve) => setTimeout(resolve, 450));
  expect(jumpList()).toBeNull();
  pointer(again, 'pointerup', x, y);
  again.click();
  expect(shell.current).toBe('today');
});

test('the sidebar stays hidden on this device until it is shown again', async () => {
  openFrame();
  await userEvent.click(button('Hide'));
  expect(document.documentElement.classList.contains('is-side-collapsed')).toBe(true);
  expect(localStorage.getItem('orvane.sidebar.collapsed')).toBe('1');
  // After a key, two presses in the same place are no double click.
  await userEvent.keyboard('{Shift}');
  await userEvent.click(button('Show'));
  // Showing the sidebar removes the stored key instead of writing another value.
  expect([localStorage.getItem('orvane.sidebar.collapsed'), buttonsNamed('Hide').length]).toEqual([null, 1]);
});
