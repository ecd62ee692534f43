import { expect, test } from 'vitest';
import { sitDown } from '../kit/engines/sit-down.ts';

test('a task that was dropped on the hours is there at once, moves on with the next press, and stays when it is done', async () => {
  const me = await sitDown('/?demo#calendar?q=2030-01-06');
  await me.drag('Walk after dinner', [700, 420]);
  const tick = '.tg-box › Mark done: Walk after dinner';
  const [x, y] = await me.find(tick);
  await me.drag([x + 25, y], [x + 25, y + 100]);
  await expect.poll(async () => (await me.find(tick))[1]).toBeGreaterThan(y + 60);

  await me.press(tick);
  await me.find('.tg-box › Mark not done: Walk after dinner');
  await me.press('Calendar choices');
  await me.find('Hide calendar choices');
  const isDrawn = () =>
    me.run(() => {
      const boxes = [...document.querySelectorAll('.tg-open')];
      const box = boxes.find(({ textContent }) => textContent.startsWith('Walk after dinner'));
      return box?.checkVisibility({ contentVisibilityAuto: true });
    });
  await expect.poll(isDrawn).toBe(true);
});

test('a dedicated zone is opened by its name', async () => {
  const me = await sitDown('/?demo#calendar?q=2030-01-06');
  await me.press('.zone-band:not(.is-dns) .zone-band-name');
  await me.find('Skip this day');
});
