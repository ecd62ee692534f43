import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import { growFields, openTimePickerOnClick } from './native-fields.ts';

test('a finger anywhere in an empty time field opens its picker, and with a mouse one types there', async () => {
  const show = vi.spyOn(HTMLInputElement.prototype, 'showPicker').mockImplementation(() => {
    throw new Error('This browser has no pickers.');
  });
  openTimePickerOnClick();
  const field = buildElement('input', { type: 'time', style: { width: '160px' } });
  const others = [
    buildElement('input', { type: 'time', value: '09:00' }),
    buildElement('input', { type: 'time', readOnly: true }),
    buildElement('input', { type: 'date' }),
  ];
  document.body.replaceChildren(field, ...others);
  const tap = new PointerEvent('click', { pointerType: 'touch', bubbles: true });
  for (const each of [...others, field]) each.dispatchEvent(tap);
  expect(show.mock.contexts).toEqual([field]);
  await userEvent.click(field, { position: { x: 10, y: 10 } });
  await userEvent.keyboard('0500p');
  expect([field.value, show.mock.calls.length]).toEqual(['17:00', 1]);
});

test('where the browser doesn’t fit fields to their text, they grow with it', async () => {
  vi.spyOn(CSS, 'supports').mockReturnValue(false);
  growFields();
  const note = buildElement('textarea', { rows: 1, style: { resize: 'none' }, value: 'one\ntwo\nthree' });
  document.body.replaceChildren(note);
  const isWhole = () => note.scrollHeight <= note.clientHeight;
  await vi.waitUntil(isWhole);
  const { offsetHeight } = note;
  await userEvent.click(note);
  await userEvent.keyboard('{Control>}a{/Control}1{Enter}2{Enter}3{Enter}4');
  expect(isWhole()).toBe(true);
  expect(note.offsetHeight).toBeGreaterThan(offsetHeight);
  await userEvent.keyboard('{Control>}a{/Control}{Backspace}');
  expect(note.offsetHeight).toBeLessThan(offsetHeight);
});
