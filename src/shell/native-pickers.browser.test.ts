import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import { openTimePickerOnClick } from './native-pickers.ts';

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
