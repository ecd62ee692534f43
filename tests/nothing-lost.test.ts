import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { expect, inject, onTestFinished, test } from 'vitest';
import { findChromium } from '../scripts/browsers.mjs';
import { signedIn } from './kit/account.ts';
import { boxOf, type } from './kit/visit.ts';

/** A browser with its own profile, started as by a person. */
class OwnBrowser {
  readonly #process: ChildProcess;
  readonly #browser: Browser;

  private constructor(process: ChildProcess, browser: Browser) {
    this.#process = process;
    this.#browser = browser;
  }

  static async start(profile: string): Promise<OwnBrowser> {
    const started = spawn(
      findChromium() ?? 'chromium',
      ['--headless=new', '--no-sandbox', '--remote-debugging-port=0', `--user-data-dir=${profile}`],
      { detached: true, stdio: ['ignore', 'ignore', 'pipe'] },
    );
    // The browser isn't in the group of the test process, so it has to be killed when somebody interrupts the tests.
    const breakOff = (signal: NodeJS.Signals) => {
      if (started.pid) process.kill(-started.pid, 'SIGKILL');
      process.kill(process.pid, signal);
    };
    const signals = ['SIGINT', 'SIGTERM'] as const;
    for (const signal of signals) process.once(signal, breakOff);
    started.once('exit', () => {
      for (const signal of signals) process.off(signal, breakOff);
    });
    const address = await new Promise<string>((found) => {
      let said = '';
      started.stderr?.on('data', (text) => {
        said += text;
        const [, named] = /listening on (ws:\S+)/.exec(said) ?? [];
        if (named) found(named);
      });
    });
    const own = new OwnBrowser(started, await chromium.connectOverCDP(address));
    onTestFinished(() => own.kill());
    return own;
  }

  /** Opens a tab that can't reach the account, so everything it shows comes from the device. */
  async open(path: string): Promise<Page> {
    const [context] = this.#browser.contexts();
    const page = await context?.newPage();
    if (!page) throw new Error('The browser has no tab.');
    await page.route('**/orvane_store*', (route) => route.abort());
    await page.goto(inject('address') + path);
    return page;
  }

  /** Kills the browser with all its processes, as in a crash. */
  async kill(): Promise<void> {
    const { pid, exitCode, signalCode } = this.#process;
    if (!pid || exitCode !== null || signalCode !== null) return;
    const gone = new Promise((done) => this.#process.once('exit', done));
    process.kill(-pid, 'SIGKILL');
    await gone;
  }

  /** Closes the browser normally, so that it writes everything to the disk. */
  async quit(): Promise<void> {
    const gone = new Promise((done) => this.#process.once('exit', done));
    const session = await this.#browser.newBrowserCDPSession();
    // The browser may be closed before it answers.
    await session.send('Browser.close').catch(() => {});
    await gone;
  }
}

async function newProfile(): Promise<string> {
  const profile = await mkdtemp(join(tmpdir(), 'orvane-profile-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }));
  return profile;
}

/** A browser in which somebody has already signed in. */
async function usedBrowser(email: string): Promise<{ browser: OwnBrowser; profile: string }> {
  const profile = await newProfile();
  const first = await OwnBrowser.start(profile);
  const page = await first.open('terms');
  await page.evaluate((stored) => Object.assign(localStorage, stored), await signedIn(email));
  await page.goto(`${inject('address')}#tasks`);
  await page.getByRole('heading', { name: 'All tasks', level: 1 }).waitFor();
  await first.quit();
  return { browser: await OwnBrowser.start(profile), profile };
}

async function addTask(page: Page, title: string): Promise<void> {
  await page.getByRole('heading', { name: 'All tasks', level: 1 }).waitFor();
  await page.keyboard.press('t');
  await page.getByRole('dialog', { name: 'New task' }).waitFor();
  await type(page, title);
  await page.keyboard.press('Enter');
  await page.locator('.task', { hasText: title }).waitFor();
}

/** Waits until the browser has written the changes that the page has given it. */
async function waitForWrites(page: Page): Promise<void> {
  await page.evaluate(
    () =>
      new Promise((written) => {
        const opening = indexedDB.open('orvane.recent');
        // The browser only reads after it has finished what it was told to write before.
        opening.onsuccess = () => {
          opening.result.transaction('kv').objectStore('kv').count().onsuccess = written;
        };
      }),
  );
}

test('text in a focused field is saved when the tab is closed', async () => {
  const { browser } = await usedBrowser('ben-in-a-hurry@example.org');
  const page = await browser.open('#tasks');
  await addTask(page, 'Call Ann');
  await page.getByLabel('Add a task').fill('Buy milk');
  await page.close();

  const next = await browser.open('#tasks');
  await next.locator('.task', { hasText: 'Buy milk' }).waitFor();
  await next.getByRole('button', { name: 'Call Ann', exact: true }).click();
  await next.getByLabel('Description').fill('About the garden');
  await next.getByRole('tab', { name: 'Comments' }).click();
  await next.getByLabel('Comment', { exact: true }).fill('Asks for the key');
  await next.close();

  const last = await browser.open('#tasks');
  await last.getByRole('button', { name: 'Call Ann', exact: true }).click();
  await expect.poll(() => last.getByLabel('Description').inputValue()).toBe('About the garden');
  await last.getByRole('tab', { name: 'Comments' }).click();
  expect(await last.getByLabel('Comment', { exact: true }).inputValue()).toBe('Asks for the key');
});

test('a drawing on a note is still there after the tab was closed', async () => {
  const { browser } = await usedBrowser('cleo-draws@example.org');
  const page = await browser.open('#notes');
  await page.getByLabel('Take a note').click();
  await type(page, 'Garden');
  await page.keyboard.press('Enter');
  await page.getByRole('group', { name: 'Garden' }).click();
  await page.getByRole('button', { name: 'Add a sketch' }).click();
  const { x, y } = await boxOf(page.getByRole('img', { name: 'Sketch' }));
  await page.mouse.move(x + 300, y + 200);
  await page.mouse.down();
  await page.mouse.move(x + 400, y + 260, { steps: 8 });
  await page.mouse.up();
  await page.close();

  const next = await browser.open('#notes');
  await next.getByRole('group', { name: 'Garden' }).click();
  await next.getByRole('button', { name: 'Sketch 1: open to keep drawing' }).waitFor();
});

test('a change is kept although the browser drops what the closing tab writes to its databases', async () => {
  const { browser } = await usedBrowser('dan-in-a-hurry@example.org');
  const page = await browser.open('#tasks');
  await page.getByLabel('Add a task').fill('Feed the cat');
  // Browsers only do this now and then, so the tab does it itself.
  await page.evaluate(() => {
    const { transaction } = IDBDatabase.prototype;
    IDBDatabase.prototype.transaction = function (...given) {
      const begun = transaction.apply(this, given);
      begun.commit = () => begun.abort();
      return begun;
    };
  });
  await page.close();
  await (await browser.open('#tasks')).locator('.task', { hasText: 'Feed the cat' }).waitFor();
});

test('changes made right before closing a tab or killing the browser are there at the next visit', async () => {
  const { browser, profile } = await usedBrowser('ann-in-a-hurry@example.org');
  const titles = ['Call Ann', 'Buy milk', 'Water plants'];
  for (const title of titles) {
    const page = await browser.open('#tasks');
    await addTask(page, title);
    await page.close();
  }
  const page = await browser.open('#tasks');
  await addTask(page, 'Pay rent');
  // The application stores a change at once, but on a busy computer, the browser may take longer than the killing.
  await waitForWrites(page);
  await browser.kill();

  const again = await (await OwnBrowser.start(profile)).open('#tasks');
  await again.locator('.task', { hasText: 'Pay rent' }).waitFor();
  for (const title of titles) expect(await again.locator('.task', { hasText: title }).count()).toBe(1);
});
