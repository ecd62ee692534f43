import { expect, test } from 'vitest';
import { placeFor } from './place-for.ts';

test('what has loaded is drawn once the press that is going on has ended', async () => {
  const drawn: string[] = [];
  const tell = (type: string) =>
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0 }));
  placeFor(
    async () => {},
    () => drawn.push('before'),
  );
  await expect.poll(() => drawn).toEqual(['before']);
  tell('pointerdown');
  placeFor(
    async () => {},
    () => drawn.push('after'),
  );
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(drawn).toEqual(['before']);
  tell('pointerup');
  await expect.poll(() => drawn).toEqual(['before', 'after']);
});
