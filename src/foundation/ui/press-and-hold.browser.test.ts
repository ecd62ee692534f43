import { expect, test, vi } from 'vitest';
import { makeButton } from './element.ts';
import { bindHold } from './press-and-hold.ts';

test('a short press isn’t taken for a long one when the page was too busy to notice its end', async () => {
  const open = vi.fn();
  const button = makeButton('', () => {}, 'Pen');
  bindHold(button, { afterMs: 20, open });
  const point = (type: string) => button.dispatchEvent(new PointerEvent(type, { button: 0 }));

  point('pointerdown');
  setTimeout(() => point('pointerup'), 30);
  const busyUntil = performance.now() + 60;
  while (performance.now() < busyUntil);
  await new Promise((done) => setTimeout(done, 40));
  expect(open).not.toHaveBeenCalled();

  point('pointerdown');
  await vi.waitFor(() => expect(open).toHaveBeenCalledOnce());
});
