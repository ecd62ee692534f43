import type { Browser, Page } from 'playwright';
import { signedIn } from '#kit/account.ts';
import { serveFresh } from '../site.ts';
import { largePlan } from './large-plan.ts';
import type { Measured } from './measure.ts';

const rounds = 9;

/** Runs in the page before anything of it: notes when there is something to see in place of nothing. */
function watchForFirstPage(): void {
  const watch = new MutationObserver(() => {
    if (!document.querySelector('[data-page] main .dash')) return;
    watch.disconnect();
    performance.mark('first page');
  });
  watch.observe(document, { subtree: true, childList: true, attributes: true });
}

/** Puts the plan where the application looks for it. */
function storePlan(text: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('orvane.plan', 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore('kv');
    opening.onsuccess = () => {
      const writing = opening.result.transaction('kv', 'readwrite');
      writing.objectStore('kv').put(text, 'data');
      writing.oncomplete = () => resolve();
      writing.onerror = () => reject(writing.error);
    };
  });
}

/** From the moment at which the script is here to the first page, and one `JSON.stringify` of the plan. */
function timesOfVisit(): { start: number; stringify: number } {
  const script = document.querySelector<HTMLScriptElement>('script[type=module]')?.src ?? '';
  const [arrived] = performance.getEntriesByName(script) as PerformanceResourceTiming[];
  const [drawn] = performance.getEntriesByName('first page');
  const { orvane } = globalThis as unknown as { orvane: { store: { data: unknown } } };
  const before = performance.now();
  JSON.stringify(orvane.store.data);
  return {
    start: (drawn?.startTime ?? Number.NaN) - (arrived?.responseEnd ?? Number.NaN),
    stringify: performance.now() - before,
  };
}

async function visitOnce(page: Page): Promise<{ start: number; stringify: number }> {
  await page.reload();
  await page.waitForFunction(() => 'orvane' in globalThis && performance.getEntriesByName('first page')[0]);
  return page.evaluate(timesOfVisit);
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

/** Measures how long the built application takes to show the large plan that the device has kept. */
export async function measureFirstPage(browser: Browser): Promise<Measured> {
  const site = await serveFresh();
  const context = await browser.newContext({ baseURL: site.address });
  const page = await context.newPage();
  const { 'orvane.data.v1': _, ...kept } = await signedIn('ann@example.org', site.address);
  await page.goto('/terms');
  await page.evaluate((entries) => {
    for (const [key, value] of entries) localStorage.setItem(key, value);
  }, Object.entries(kept));
  await page.evaluate(storePlan, JSON.stringify(largePlan()));
  // The account is out of reach, so that every visit finds the plan as it was.
  await context.route(/\/(auth|rest)\/v1\//, (route) => route.abort());
  await page.addInitScript(watchForFirstPage);
  await page.goto('/');
  const visits: { start: number; stringify: number }[] = [];
  for (let round = 0; round < rounds; round += 1) visits.push(await visitOnce(page));
  // What the page sends on its way out would find the backend closed.
  await context.setOffline(true);
  await context.close();
  await site.close();
  return {
    name: 'Starting, until the page of a stored plan is drawn',
    atMost: 8,
    ratio: median(visits.map(({ start }) => start)) / median(visits.map(({ stringify }) => stringify)),
  };
}
