import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright';
import { afterAll, expect, inject, onTestFinished } from 'vitest';
import { findChromium } from '../../scripts/chromium.mjs';

let browser: Browser | undefined;
afterAll(() => browser?.close());

/** What a person brings along to a visit. */
interface Visitor extends BrowserContextOptions {
  /** What their device has kept from before. */
  stored?: Record<string, string>;
}

/** Opens the application on a device of its own; the visit ends with the test. */
export async function visit(path = '/', { stored = {}, ...device }: Visitor = {}): Promise<Page> {
  browser ??= await chromium.launch({ executablePath: findChromium() ?? 'chromium' });
  const { origin } = new URL(inject('address'));
  const localStorage = Object.entries(stored).map(([name, value]) => ({ name, value }));
  const context = await browser.newContext({
    baseURL: origin,
    storageState: { cookies: [], origins: [{ origin, localStorage }] },
    ...device,
  });
  onTestFinished(() => context.close());

  const page = await context.newPage();
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error.stack)));
  page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) errors.push(message.text());
  });
  onTestFinished(() => expect(errors).toEqual([]));
  await page.goto(path);
  return page;
}

/** Presses the button or follows the link of that name. */
export async function press(page: Page, name: string): Promise<void> {
  const exact = { name, exact: true };
  await page.getByRole('button', exact).or(page.getByRole('link', exact)).click();
}

const axe = await readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** Fails when a person with an impairment would be stopped by something on the page. */
export async function expectAccessible(page: Page): Promise<void> {
  await page.evaluate(axe);
  const found = await page.evaluate(async () => {
    const { violations } = await (window as unknown as { axe: typeof import('axe-core') }).axe.run();
    return violations.map(
      ({ id, help, nodes }) => `${id}: ${help}\n${nodes.map((node) => node.html).join('\n')}`,
    );
  });
  expect(found).toEqual([]);
}
