import { expect, test } from 'vitest';
import { followedDiv } from '#foundation/ui/parts.ts';
import { placeFor } from './place-for.ts';

test('what has loaded is drawn once the press that is going on has ended', async () => {
  const tell = (type: string) =>
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0 }));
  let isThere = false;
  const load = async () => {
    isThere = true;
  };
  tell('pointerdown');
  const place = followedDiv('', () => [isThere ? new Text('Here') : placeFor(load)]);
  document.body.append(place);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(place.textContent).toBe('');
  tell('pointerup');
  await expect.poll(() => place.textContent).toBe('Here');
});
