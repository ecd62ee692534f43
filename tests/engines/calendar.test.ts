import { expect, test } from 'vitest';
import { sitDown } from '../kit/engines/sit-down.ts';

test('a task that was dropped on the hours is there at once, and moves on with the next press', async () => {
  const me = await sitDown('/?demo#calendar?q=2030-01-06');
  await me.drag('Walk after dinner', [700, 420]);
  const tick = '.tg-box › Mark done: Walk after dinner';
  const [x, y] = await me.find(tick);
  await me.drag([x + 25, y], [x + 25, y + 100]);
  await expect.poll(async () => (await me.find(tick))[1]).toBeGreaterThan(y + 60);
});
