import type { Browser, BrowserContext, CDPSession, Page } from 'playwright';
import { signedIn } from '#kit/account.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { largePlan } from './large-plan.ts';

/**
 * The total work of the page's main thread, in milliseconds of processor time, and its longest task since the last
 * query.
 */
interface Work {
  spent: number;
  longest: number;
}

/**
 * The work that the queries themselves have caused. It is estimated from the last ones, when the page did nothing else.
 */
function costOfAsking(times: readonly number[]): number {
  const usual = times.slice(-stillTimes).sort((one, other) => one - other)[stillTimes / 2] ?? 0;
  return usual * times.length;
}

/** For how many tenths of a second a page must do nothing to count as idle. */
const stillTimes = 10;

/** Stores the plan in the application's database. */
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

/** Runs in the page before any other script. */
function noteLongTasks(): void {
  const noted = globalThis as unknown as { longest: number };
  noted.longest = 0;
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) noted.longest = Math.max(noted.longest, duration);
  }).observe({ type: 'longtask' });
}

/** Draws 1,000 simple rows several times. Runs in an empty page. */
function drawRows(): number {
  const times = Array.from({ length: 7 }, () => {
    const before = performance.now();
    const rows = Array.from({ length: 1_000 }, (_, index) => {
      const row = document.createElement('div');
      row.style.display = 'flex';
      for (const text of ['Title', `${index}`, 'Today at 10:00']) {
        const part = document.createElement('span');
        part.textContent = text;
        row.append(part);
      }
      return row;
    });
    document.body.replaceChildren(...rows);
    document.body.getBoundingClientRect();
    return performance.now() - before;
  });
  // The shortest time counts, because other work of the machine can only make it longer.
  return Math.min(...times);
}

/** A browser context that is the same for every visitor, so that results can be compared. */
async function newDevice(browser: Browser, baseURL: string): Promise<BrowserContext> {
  const context = await browser.newContext({
    baseURL,
    viewport: { width: 1440, height: 900 },
    // The service worker would load the files for offline use during the measurement.
    serviceWorkers: 'block',
  });
  // The account can't be reached, because syncing the plan isn't part of the measurement.
  await context.route(/\/(auth|rest|functions)\/v1\//, (route) => route.abort());
  return context;
}

/** A person with a large plan on their device, and the built application open in a tab. */
export class LargePlanVisitor {
  readonly page: Page;
  readonly #inside: CDPSession;
  #empty: Page | undefined;

  private constructor(page: Page, inside: CDPSession) {
    this.page = page;
    this.#inside = inside;
  }

  static async arrive(
    browser: Browser,
    address: string,
    plan: PlanDocument = largePlan(),
  ): Promise<LargePlanVisitor> {
    const context = await newDevice(browser, address);
    const page = await context.newPage();
    const { 'orvane.data.v1': _, ...kept } = await signedIn(`${crypto.randomUUID()}@example.org`, address);
    await page.goto('/terms');
    await page.evaluate((entries) => {
      for (const [key, value] of entries) localStorage.setItem(key, value);
    }, Object.entries(kept));
    await page.evaluate(storePlan, JSON.stringify(plan));
    return LargePlanVisitor.in(page);
  }

  /** Opens another tab for the same person. */
  async another(): Promise<LargePlanVisitor> {
    return LargePlanVisitor.in(await this.page.context().newPage());
  }

  /** Another person with a browser and a plan of their own. */
  async somebodyWith(plan: PlanDocument): Promise<LargePlanVisitor> {
    const browser = this.page.context().browser();
    if (!browser) throw new Error('The browser was closed.');
    return LargePlanVisitor.arrive(browser, new URL(this.page.url()).origin, plan);
  }

  /** A person whose browser has never opened the application. */
  async newcomer(): Promise<LargePlanVisitor> {
    const browser = this.page.context().browser();
    if (!browser) throw new Error('The browser was closed.');
    const context = await newDevice(browser, new URL(this.page.url()).origin);
    return LargePlanVisitor.in(await context.newPage());
  }

  private static async in(page: Page): Promise<LargePlanVisitor> {
    await page.addInitScript(noteLongTasks);
    const inside = await page.context().newCDPSession(page);
    await inside.send('Performance.enable', { timeDomain: 'threadTicks' });
    return new LargePlanVisitor(page, inside);
  }

  /** Opens a page, and waits until it is idle. */
  async open(route: string): Promise<void> {
    await this.page.goto('about:blank');
    await this.page.goto(`/#${route}`);
    await this.page.locator('[data-page] main .dash, [data-page] main .view').first().waitFor();
    await this.page.evaluate(() => {
      // A page with a blinking caret is never idle.
      document.documentElement.style.setProperty('caret-animation', 'manual');
      // Returning browsers have cached the icon. This one would load and draw it again on every page.
      for (const icon of document.querySelectorAll<HTMLLinkElement>('link[rel=icon]')) icon.href = 'data:,';
    });
    await this.quiet();
  }

  async #spent(): Promise<number> {
    const { metrics } = await this.#inside.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000;
  }

  /**
   * Waits until the page has drawn and stored everything and is idle. Returns its total work. The work that was caused
   * by the queries is returned separately.
   */
  async quiet(): Promise<Work & { asking: number }> {
    let last = await this.#spent();
    const between: number[] = [];
    for (let still = 0; still < stillTimes; ) {
      await new Promise((resolve) => setTimeout(resolve, 100));
      const now = await this.#spent();
      between.push(now - last);
      still = now - last < 2 ? still + 1 : 0;
      last = now;
    }
    const longest = await this.page.evaluate(() => {
      const noted = globalThis as unknown as { longest: number };
      const { longest } = noted;
      noted.longest = 0;
      return longest;
    });
    return { spent: last, longest, asking: costOfAsking(between) };
  }

  /** The memory that the page still uses after garbage collection: its objects in bytes, and its number of nodes. */
  async held(): Promise<{ bytes: number; nodes: number }> {
    await this.quiet();
    // Repeated, because some objects can only be freed after others.
    for (let time = 0; time < 3; time += 1) await this.#inside.send('HeapProfiler.collectGarbage');
    const { metrics } = await this.#inside.send('Performance.getMetrics');
    const of = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN;
    return { bytes: of('JSHeapUsedSize'), nodes: of('Nodes') };
  }

  /** The work of the page from a press until all of its results are drawn and stored. */
  async workOf(press: () => Promise<unknown>): Promise<Work> {
    await this.quiet();
    const before = await this.#spent();
    await press();
    const { spent, longest, asking } = await this.quiet();
    return { spent: spent - before - asking, longest };
  }

  /** The work of the page while something happens, without anything that follows. */
  async workDuring(happening: () => Promise<unknown>): Promise<number> {
    const { spent } = await this.quiet();
    await happening();
    return (await this.#spent()) - spent;
  }

  /**
   * The time for drawing 1,000 simple rows on an empty page, in milliseconds. The work of presses is compared with it,
   * because both take longer on a slower machine.
   */
  async drawing(): Promise<number> {
    // In a window of its own, because a page behind another one isn't drawn.
    this.#empty ??= await this.page.context().browser()?.newPage();
    if (!this.#empty) throw new Error('The browser was closed.');
    return this.#empty.evaluate(drawRows);
  }
}
