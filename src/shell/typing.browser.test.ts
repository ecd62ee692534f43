import { afterEach, expect, test } from 'vitest';
import { buildElement } from '#foundation/ui/element.ts';
import { afterFocusMoved, leaveFieldWithPage, typingInProgress } from './typing.ts';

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

test('a field is left when the page is hidden, which saves its text, and has the focus again afterwards', () => {
  const field = focusedField();
  const saved: string[] = [];
  field.addEventListener('blur', () => afterFocusMoved(() => saved.push(field.value)));
  field.value = 'milk';
  leaveFieldWithPage();
  expect(saved).toEqual(['milk']);
  dispatchEvent(new Event('pageshow'));
  expect(document.activeElement).toBe(field);
});
