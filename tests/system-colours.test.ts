import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { goTo, openSamplePlan, tourDevices } from './kit/tour.ts';

/** The background and text colour of an element, or of its `::before`. */
function paintOf(drawn: Locator, part?: '::before'): Promise<{ back: string; ink: string }> {
  return drawn.first().evaluate((element, pseudo) => {
    const { backgroundColor: back, color: ink } = getComputedStyle(element, pseudo);
    return { back, ink };
  }, part);
}

test('with forced colours, it is visible what is ticked, planned, urgent and can be pressed', async () => {
  const page = await openSamplePlan({ ...tourDevices.wide, forcedColors: 'active' });
  const { back: paper } = await paintOf(page.locator('html'));

  await goTo(page, 'calendar');
  const tick = page.getByRole('checkbox', { name: 'Work' });
  const ticked = await paintOf(tick);
  await tick.uncheck();
  expect((await paintOf(tick)).back).not.toBe(ticked.back);
  expect((await paintOf(page.locator('.tg-event'))).back).not.toBe(paper);

  // Browsers paint the page's background behind text, unless an element opts out.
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
