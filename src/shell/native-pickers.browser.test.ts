import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import { openTimePickerOnClick } from './native-pickers.ts';

test('a press anywhere in an empty time field opens its picker', async () => {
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
  for (const other of others) await userEvent.click(other, { position: { x: 10, y: 10 } });
  expect(show).not.toHaveBeenCalled();
  await userEvent.click(field, { position: { x: 10, y: 10 } });
  expect(show.mock.contexts).toEqual([field]);
});
