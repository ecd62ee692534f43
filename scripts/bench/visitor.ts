import type { Browser, BrowserContext, CDPSession, Page } from 'playwright';
import { signedIn } from '#kit/account.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { largePlan } from './large-plan.ts';

/** What the page's own thread has worked so far, in milliseconds of processor time, and its longest task since asked last. */
interface Work {
  spent: number;
  longest: number;
}

/** What asking a page so many times has cost it, told from the last times, when it did nothing else. */
function costOfAsking(times: readonly number[]): number {
  const usual = times.slice(-stillTimes).sort((one, other) => one - other)[stillTimes / 2] ?? 0;
  return usual * times.length;
}

/** So many tenths of a second a page does nothing until it is quiet: longer than a ticked task rests before it makes room. */
const stillTimes = 8;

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

/** Runs in the page before anything of it. */
function noteLongTasks(): void {
  const noted = globalThis as unknown as { longest: number };
  noted.longest = 0;
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) noted.longest = Math.max(noted.longest, duration);
  }).observe({ type: 'longtask' });
}

/** A device as every visitor has it: what two of them are compared by is only what they do. */
async function newDevice(browser: Browser, baseURL: string): Promise<BrowserContext> {
  const context = await browser.newContext({
    baseURL,
    viewport: { width: 1440, height: 900 },
    // It would fetch the files that it keeps while something is measured.
    serviceWorkers: 'block',
  });
  // The account is out of reach: sending the plan there is not what is measured.
  await context.route(/\/(auth|rest|functions)\/v1\//, (route) => route.abort());
  return context;
}

/** Each has an account of their own. */
let people = 0;

/** Somebody with a large plan on their device, and the built application open in a tab. */
export class LargePlanVisitor {
  readonly page: Page;
  readonly #inside: CDPSession;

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
    const { 'orvane.data.v1': _, ...kept } = await signedIn(`ann-${++people}@example.org`, address);
    await page.goto('/terms');
    await page.evaluate((entries) => {
      for (const [key, value] of entries) localStorage.setItem(key, value);
    }, Object.entries(kept));
    await page.evaluate(storePlan, JSON.stringify(plan));
    return LargePlanVisitor.in(page);
  }

  /** The same person in another tab. */
  async another(): Promise<LargePlanVisitor> {
    return LargePlanVisitor.in(await this.page.context().newPage());
  }

  /** Somebody else with a browser of their own, and another plan. */
  async somebodyWith(plan: PlanDocument): Promise<LargePlanVisitor> {
    const browser = this.page.context().browser();
    if (!browser) throw new Error('The browser has gone.');
    return LargePlanVisitor.arrive(browser, new URL(this.page.url()).origin, plan);
  }

  /** Somebody with a browser of their own that has never seen the application. */
  async newcomer(): Promise<LargePlanVisitor> {
    const browser = this.page.context().browser();
    if (!browser) throw new Error('The browser has gone.');
    const context = await newDevice(browser, new URL(this.page.url()).origin);
    return LargePlanVisitor.in(await context.newPage());
  }

  private static async in(page: Page): Promise<LargePlanVisitor> {
    await page.addInitScript(noteLongTasks);
    const inside = await page.context().newCDPSession(page);
    await inside.send('Performance.enable', { timeDomain: 'threadTicks' });
    return new LargePlanVisitor(page, inside);
  }

  /** Opens a page, and waits until nothing goes on any more. */
  async open(route: string): Promise<void> {
    await this.page.goto('about:blank');
    await this.page.goto(`/#${route}`);
    await this.page.locator('[data-page] main .dash, [data-page] main .view').first().waitFor();
    // A browser that has been here before knows the icon. This one would fetch and draw it at every step to another page.
    await this.page.evaluate(() => {
      for (const icon of document.querySelectorAll<HTMLLinkElement>('link[rel=icon]')) icon.href = 'data:,';
    });
    await this.quiet();
  }

  async #spent(): Promise<number> {
    const { metrics } = await this.#inside.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000;
  }

  /**
   * Waits until the page has drawn and stored everything, and does nothing for a while; gives what it has worked. What it
   * was asked meanwhile was work for it as well, which is told apart.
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

  /** What the page still holds once all that nobody uses is gone: its objects in bytes, and its nodes. */
  async held(): Promise<{ bytes: number; nodes: number }> {
    await this.quiet();
    // What was only held by something that has gone goes the next time.
    for (let time = 0; time < 3; time += 1) await this.#inside.send('HeapProfiler.collectGarbage');
    const { metrics } = await this.#inside.send('Performance.getMetrics');
    const of = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN;
    return { bytes: of('JSHeapUsedSize'), nodes: of('Nodes') };
  }

  /** What the page works from a press until all that follows from it is drawn and stored. */
  async workOf(press: () => Promise<unknown>): Promise<Work> {
    await this.quiet();
    const before = await this.#spent();
    await press();
    const { spent, longest, asking } = await this.quiet();
    return { spent: spent - before - asking, longest };
  }

  /** What the page works while something happens, and nothing of what follows. */
  async workDuring(happening: () => Promise<unknown>): Promise<number> {
    const { spent } = await this.quiet();
    await happening();
    return (await this.#spent()) - spent;
  }

  /** What one `JSON.stringify` of the plan takes in this page, in milliseconds: the measure of everything else. */
  stringify(): Promise<number> {
    return this.page.evaluate(() => {
      const { orvane } = globalThis as unknown as { orvane: { store: { data: unknown } } };
      const times = Array.from({ length: 7 }, () => {
        const before = performance.now();
        JSON.stringify(orvane.store.data);
        return performance.now() - before;
      });
      // The machine can only add to it.
      return Math.min(...times);
    });
  }
}
