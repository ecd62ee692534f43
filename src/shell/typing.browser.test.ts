import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import {
  afterFocusMoved,
  drawBetweenFields,
  drawBetweenTexts,
  leaveFieldWithPage,
  typingInProgress,
} from './typing.ts';

afterEach(() => document.body.replaceChildren());

function focusedField(value = ''): HTMLTextAreaElement {
  const field = buildElement('textarea', { value });
  document.body.append(field);
  field.focus();
  return field;
}

test.each([
  [buildElement('input', { value: ' ' }), false],
  [buildElement('input', { value: 'a' }), true],
  [buildElement('input', { type: 'checkbox' }), false],
  [buildElement('div', { contentEditable: 'true' }), true],
  [buildElement('button', null, 'Add'), false],
])('in %o a text can be lost: %s', (element, expected) => {
  document.body.append(element);
  element.focus();
  expect(document.activeElement).toBe(element);
  expect(typingInProgress()).toBe(expected);
});

test('however many redraws are asked for, a field is left before one comes', async () => {
  const draw = vi.fn();
  const request = drawBetweenFields(draw);
  const field = focusedField();
  request();
  request();
  expect(draw).not.toHaveBeenCalled();
  field.blur();
  await expect.poll(() => draw.mock.calls.length).toBe(1);
  request();
  expect(draw).toHaveBeenCalledTimes(2);
});

test('a field that another drawing took away does not hold back later ones', async () => {
  const draw = vi.fn();
  const request = drawBetweenFields(draw);
  const first = focusedField();
  request();
  // As where a browser does not tell a removed field that it lost the focus.
  first.addEventListener('blur', (event) => event.stopImmediatePropagation(), { capture: true });
  first.remove();
  const second = focusedField();
  request();
  second.blur();
  await expect.poll(() => draw.mock.calls.length).toBe(1);
});

test('a button pressed from within a field is pressed before the page is drawn anew', async () => {
  const pressed = vi.fn();
  const draw = vi.fn(() => document.body.replaceChildren());
  document.body.append(buildElement('button', { onClick: pressed }, 'Add'));
  focusedField('milk');
  drawBetweenFields(draw)();
  await userEvent.click(page.getByRole('button', { name: 'Add' }));
  await expect.poll(() => draw.mock.calls.length).toBe(1);
  expect(pressed).toHaveBeenCalledOnce();
});

test('only text holds back a redraw that nobody asked for', async () => {
  const draw = vi.fn();
  const request = drawBetweenTexts(draw);
  const field = focusedField();
  request();
  expect(draw).toHaveBeenCalledTimes(1);
  field.value = 'milk';
  request();
  expect(draw).toHaveBeenCalledTimes(1);
  field.blur();
  await expect.poll(() => draw.mock.calls.length).toBe(2);
});

test('a field is left with the page, with all that follows, and has the focus again when the page is back', () => {
  const field = focusedField();
  const saved: string[] = [];
  field.addEventListener('blur', () => afterFocusMoved(() => saved.push(field.value)));
  field.value = 'milk';
  leaveFieldWithPage();
  expect(saved).toEqual(['milk']);
  dispatchEvent(new Event('pageshow'));
  expect(document.activeElement).toBe(field);
});
