import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import { typeEmptyFieldsFromStart } from './native-pickers.ts';

test('an empty date or time field takes all that is typed, wherever it was pressed', async () => {
  typeEmptyFieldsFromStart();
  for (const [type, typed, value] of [
    ['time', '0500p', '17:00'],
    ['date', '12312026', '2026-12-31'],
  ] as const) {
    for (const x of [10, 30, 40, 50, 60, 80]) {
      const field = buildElement('input', { type, style: { width: '160px' } });
      document.body.replaceChildren(field);
      await userEvent.click(field, { position: { x, y: 10 } });
      await userEvent.keyboard(typed);
      expect(field.value).toBe(value);
    }
  }
});
