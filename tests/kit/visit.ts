import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { type Browser, type BrowserContextOptions, chromium, type Locator, type Page } from 'playwright';
import { afterAll, expect, inject, onTestFinished } from 'vitest';
import { findChromium } from '../../scripts/browsers.mjs';
import { pressByFinger } from './fingers.ts';
import { phoneScript } from './phone-bridge.ts';

let browser: Browser | undefined;
afterAll(() => browser?.close());

/** How many times slower the visitors' computer works. Tests that fail only sometimes fail sooner on a slow one. */
const slowdown = Number(process.env.ORVANE_SLOWDOWN ?? 1);

/** The settings for a visit. */
interface Visitor extends BrowserContextOptions {
  /** What their device has stored from earlier visits. */
  stored?: Record<string, string>;
  /** Whether the application is opened inside the phone app. The phone is then the page's `madeUpPhone`. */
  onPhone?: boolean;
}

/** A phone, for a visit. Everything is pressed by finger there. */
export const phoneDevice = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true } as const;

/** Opens the application on a separate device. The visit ends with the test. */
export async function visit(
  path = '/',
  { stored = {}, onPhone = false, ...device }: Visitor = {},
): Promise<Page> {
  browser ??= await chromium.launch({ executablePath: findChromium() ?? 'chromium' });
  const { origin } = new URL(device.baseURL ?? inject('address'));
  // With this, the person isn't asked about reminders in the middle of a test.
  const known = { 'orvane.remindersOff.v1': 'yes', ...stored };
  const localStorage = Object.entries(known).map(([name, value]) => ({ name, value }));
  const context = await browser.newContext({
    baseURL: origin,
    storageState: { cookies: [], origins: [{ origin, localStorage }] },
    // The service worker would answer with stored files, and a test could neither delay these requests nor see them.
    serviceWorkers: 'block',
    ...device,
  });
  onTestFinished(() => context.close());
  context.setDefaultTimeout(1.5 * inject('patienceMs'));
  if (onPhone) await context.addInitScript(phoneScript);

  const page = await context.newPage();
  if (slowdown > 1) {
    const inside = await context.newCDPSession(page);
    await inside.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  }
  if (device.hasTouch) await pressByFinger(page);
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error.stack)));
  page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) errors.push(message.text());
  });
  onTestFinished(() => expect(errors).toEqual([]));
  await page.goto(path);
  return page;
}

/** Goes to another page of the application by its address. */
export async function changeAddress(page: Page, hash: string): Promise<void> {
  // When a window is closed, the application goes back from its entry in the history. An address that is changed while
  // the browser is on its way back would be left at once, and nobody is that quick.
  await page.waitForFunction((hash) => {
    if (history.state?.__orvaneSpent) return false;
    location.assign(hash);
    return true;
  }, hash);
}

/** Presses the button or follows the link with a name. */
export async function pressOn(page: Page, name: string): Promise<void> {
  const exact = { name, exact: true };
  await page.getByRole('button', exact).or(page.getByRole('link', exact)).click();
}

/**
 * Waits for a message at the foot of the page. Its text is also in an invisible place where screen readers find it, so
 * looking for the text alone could find two.
 */
export async function waitForToast(page: Page, text: string): Promise<void> {
  await page.getByRole('region', { name: 'Message' }).getByText(text).waitFor();
}

const axe = await readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** Fails when something on the page would stop a person with an impairment, or when a control is too small. */
export async function expectAccessible(page: Page, what?: string): Promise<void> {
  // Animations are finished first, because things that are still fading in have less contrast than later.
  await page.evaluate(() => {
    for (const animation of document.getAnimations()) {
      if (animation.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY) animation.finish();
    }
  });
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe);
  const look = () =>
    page.evaluate(async () => {
      const { axe } = window as unknown as { axe: typeof import('axe-core') };
      const size = 'target-size';
      const { violations } = await axe.run({ rules: { [size]: { enabled: true } }, elementRef: true });
      const found: string[] = [];
      for (const { id, help, nodes } of violations) {
        for (const { element, html } of nodes) {
          if (id === size && element) {
            // A bar or a toast may cover a part of it until the page is scrolled.
            element.scrollIntoView({ block: 'center' });
            const again = await axe.run(element, { runOnly: [size] });
            if (again.violations.length === 0) continue;
          }
          found.push(`${id}: ${help}\n${html}`);
        }
      }
      return found;
    });
  // The check fails when the page is redrawn while it runs, so it is tried again.
  const found = await look().catch(look);
  expect(found, what).toEqual([]);
}

/** Opens a phone's keyboard over the foot of the page. Returns where the keyboard begins. */
export function openKeyboard(page: Page): Promise<number> {
  return page.evaluate(() => {
    const { visualViewport: seen, innerHeight } = window;
    const height = innerHeight - 336;
    if (!seen) throw new Error('no visual viewport');
    Object.defineProperty(seen, 'height', { configurable: true, value: height });
    seen.dispatchEvent(new Event('resize'));
    return height;
  });
}

/** Types into the element that has the focus. The first letter can't be taken for a shortcut if it is a capital. */
export async function type(page: Page, text: string): Promise<void> {
  const [first = ''] = text;
  const isCapital = /[A-Z]/.test(first);
  if (isCapital) await page.keyboard.press(`Shift+${first}`);
  await page.keyboard.type(isCapital ? text.slice(1) : text);
}

/** Waits until the account has everything that this device has. */
export async function waitForAccount(page: Page): Promise<void> {
  const isBehind = () => JSON.parse(localStorage.getItem('orvane.sync.v1') ?? '{}').dirty;
  await expect.poll(() => page.evaluate(isBehind)).toBe(false);
}

/** Presses the Tab key until the control with a name has the focus. */
export async function walkTo(page: Page, name: string): Promise<void> {
  const passed: string[] = [];
  do {
    await page.keyboard.press('Tab');
    passed.push(
      await page.evaluate(() => {
        const { ariaLabel, textContent } = document.activeElement ?? document.body;
        return (ariaLabel ?? textContent ?? '').trim();
      }),
    );
  } while (passed.at(-1) !== name && passed.length < 300);
  expect(passed.at(-1), `The Tab key passes ${passed.join(', ')}`).toBe(name);
}

/** Drags something with the mouse and drops it on something else. */
export async function dragTo(page: Page, source: Locator, target: Locator): Promise<void> {
  // First, so that nothing scrolls between the press and the first move, which would drag something else.
  await target.hover();
  await source.hover();
  await page.mouse.down();
  await target.hover();
  // The browser only tells the target about the second move over it.
  await target.hover({ position: { x: 20, y: 5 } });
  await page.mouse.up();
}

/** The position of something on the screen. While it is being redrawn it has none, so this waits. */
export async function boxOf(
  target: Locator,
): Promise<{ x: number; y: number; width: number; height: number }> {
  let box = await target.boundingBox();
  while (!box) box = await target.boundingBox();
  return box;
}

/** Waits until nothing is scrolling by itself any more. Otherwise, the next touch would only stop that. */
async function restAfterSwipe(page: Page): Promise<void> {
  const places = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('*')].map(({ scrollTop, scrollLeft }) => scrollTop + scrollLeft).join(),
    );
  let before: string | undefined;
  const isAtRest = async () => {
    const last = before;
    before = await places();
    return before === last;
  };
  await expect.poll(isAtRest, { interval: 100 }).toBe(true);
}

/** Moves a finger over something, to the right and down. Negative distances go to the left and up. */
export async function swipe(page: Page, target: Locator, across: number, down = 0): Promise<void> {
  const put = () =>
    target.evaluate((element) => {
      // This keeps it away from the bar and the toasts at the foot of the page.
      element.scrollIntoView({ block: 'center' });
      const { x, y, width, height } = element.getBoundingClientRect();
      return element.isConnected ? [x + width / 2, y + height / 2] : [];
    });
  let place: number[] = [];
  // Parts of the page that load late can move it or redraw it.
  const isInPlace = async () => {
    const before = place;
    place = await put();
    return place.length > 0 && place.join() === before.join();
  };
  await expect.poll(isInPlace, { interval: 100 }).toBe(true);
  const [x = 0, y = 0] = place;
  const finger = await page.context().newCDPSession(page);
  const tell = (event: 'touchStart' | 'touchMove' | 'touchEnd', points: { x: number; y: number }[]) =>
    finger.send('Input.dispatchTouchEvent', { type: event, touchPoints: points });
  await tell('touchStart', [{ x, y }]);
  for (const part of [0.2, 0.6, 1]) {
    await tell('touchMove', [{ x: x + across * part, y: y + down * part }]);
  }
  await tell('touchEnd', []);
  await restAfterSwipe(page);
}
