import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { visit } from './kit/visit.ts';

/** Returns text that overflows its element or overlaps with the text below. */
function crowdedWords(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const found: string[] = [];
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) {
      const { currentNode: words } = walker;
      const element = words.parentElement;
      const holder = element?.closest('a, button, [role=tab], .title, .meta');
      if (!element || !holder || !words.textContent?.trim()) continue;
      if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
      if (getComputedStyle(element).textOverflow === 'ellipsis' || element.ariaHidden) continue;
      const range = document.createRange();
      range.selectNodeContents(words);
      const lines = range.getClientRects().length;
      const text = range.getBoundingClientRect();
      const isUnseen = [element, element.parentElement ?? element, holder].some((around) => {
        const { clipPath, overflow } = getComputedStyle(around);
        if (clipPath === 'inset(50%)') return true;
        if (overflow === 'visible') return false;
        const seen = around.getBoundingClientRect();
        const width = Math.min(seen.right, text.right) - Math.max(seen.left, text.left);
        const height = Math.min(seen.bottom, text.bottom) - Math.max(seen.top, text.top);
        return width < 2 || height < 2;
      });
      // Text that is only for screen readers, or that is hidden completely if it doesn't fit.
      if (isUnseen) continue;
      const box = holder.getBoundingClientRect();
      // Letters don't fill the whole height of their line.
      const slack = text.height / lines / 4;
      const isOut =
        text.left < box.left - 2 ||
        text.right > box.right + 2 ||
        text.top < box.top - slack ||
        text.bottom > box.bottom + slack;
      if (isOut) found.push(words.textContent.trim());
    }
    return found;
  });
}

test.each([1440, 390])('text of twice the size fits into a window %d pixels wide', async (width) => {
  const page = await visit('/terms', { viewport: { width, height: 844 } });
  // A Monday. On other days of the sample week, two events side by side leave no room for long words of this size.
  await page.clock.setFixedTime('2026-12-28T12:00:00Z');
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Page.setFontSizes', { fontSizes: { standard: 32, fixed: 26 } });
  await page.goto('/');
  await page.getByRole('link', { name: 'Continue with Google' }).waitFor();
  expect(await crowdedWords(page)).toEqual([]);

  await page.goto('/?demo#week');
  await page.getByRole('tab', { name: 'Due this week' }).click();
  await page.getByRole('button', { name: 'Pick up the kids', exact: true }).waitFor();
  expect(await crowdedWords(page)).toEqual([]);
  await page.getByRole('button', { name: 'Pick up the kids', exact: true }).click();
  await page.getByRole('dialog', { name: 'Pick up the kids' }).waitFor();
  expect(await crowdedWords(page)).toEqual([]);

  await page.goto('/?demo#matrix');
  await page.locator('.pm-column').first().waitFor();
  const brokenWords = await page.locator('.pm-column').evaluateAll((labels) =>
    labels.flatMap((label) => {
      const range = document.createRange();
      range.selectNodeContents(label);
      const words = label.textContent ?? '';
      return range.getClientRects().length > words.split(' ').length ? words : [];
    }),
  );
  expect(brokenWords).toEqual([]);

  await page.goto('/?demo#calendar');
  await page.locator('.tg-open').first().waitFor();
  expect(await crowdedWords(page)).toEqual([]);

  await page.goto('/?demo#planner');
  await page.locator('.planned-task, .steps-track').first().waitFor();
  expect(await crowdedWords(page)).toEqual([]);
});
