import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { goTo, openSamplePlan, tourDevices } from './kit/tour.ts';

/** What something is painted with; of what is drawn before its content if that is asked for. */
function paintOf(drawn: Locator, part?: '::before'): Promise<{ back: string; ink: string }> {
  return drawn.first().evaluate((element, pseudo) => {
    const { backgroundColor: back, color: ink } = getComputedStyle(element, pseudo);
    return { back, ink };
  }, part);
}

test('in the colours of a person’s system one sees what is ticked, planned, urgent and to be pressed', async () => {
  const page = await openSamplePlan({ ...tourDevices.wide, forcedColors: 'active' });
  const { back: paper } = await paintOf(page.locator('html'));

  await goTo(page, 'calendar');
  const tick = page.getByRole('checkbox', { name: 'Work' });
  const ticked = await paintOf(tick);
  await tick.uncheck();
  expect((await paintOf(tick)).back).not.toBe(ticked.back);
  expect((await paintOf(page.locator('.tg-event'))).back).not.toBe(paper);

  // The browser lays the page's own colour under words, unless it is told that they have another ground.
  const create = page.getByRole('button', { name: 'Create' });
  for (const isPointedAt of [false, true]) {
    if (isPointedAt) await create.hover();
    const { back, ink } = await paintOf(create);
    expect(back).not.toBe(ink);
  }
  expect(await create.evaluate((button) => getComputedStyle(button).forcedColorAdjust)).toBe('none');

  await goTo(page, 'matrix');
  const square = await paintOf(page.locator('.pm-square'));
  expect((await paintOf(page.locator('.pm-dot:not(.is-ring)'), '::before')).back).not.toBe(square.back);
});
