/*
 * Follows a newcomer from the sign-in card to the application, which loads behind it. Two tests
 * slow the connection down and measure when the card and the files arrive. The other two hold back
 * or abort the requests for the application, to see that a sign-in or a half-typed address
 * survives until it is there.
 */
import type { Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { standInKey } from '../backend/local/stand-in-key.ts';
import { pressOn, visit } from './kit/visit.ts';
import { password, Visitor } from './kit/visitor.ts';

const card = (page: Page) => page.getByRole('heading', { name: 'Sign in' });
const application = '**/assets/application-*.js';

async function enter(page: Page, email: string): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.keyboard.press('Enter');
}

const arrive = (email: string) =>
  Visitor.arrive({ url: new URL(inject('address')).origin, key: standInKey() }, email);

/** Opens the application for the first time on a connection of 50 KB/s, and returns the page when it starts to load. */
async function visitOnPoorLine(): Promise<Page> {
  // The limits belong to an open page, so a light page comes first, and the limits are set before
  // the application is asked for. The session for this exists only in Chromium.
  const page = await visit('/terms');
  const inside = await page.context().newCDPSession(page);
  const rate = 50 * 1024;
  const line = { offline: false, latency: 100, downloadThroughput: rate, uploadThroughput: rate };
  await inside.send('Network.emulateNetworkConditions', line);
  // Waiting for "commit" ends as soon as the answer starts to arrive, so a caller can measure from
  // there until the card appears.
  await page.goto('/', { waitUntil: 'commit' });
  return page;
}

/** Measures how long a first-time visitor waits for the sign-in card. */
async function waitForCard(): Promise<number> {
  const page = await visitOnPoorLine();
  const begun = performance.now();
  await card(page).waitFor();
  const waited = performance.now() - begun;
  // Polling can call this repeatedly, so each attempt closes its own context.
  await page.context().close();
  return waited;
}

// On a busy machine some visits take longer, but hardly all of them.
test('on a connection of 50 KB/s, the sign-in card appears within three seconds', async () => {
  await expect.poll(waitForCard, { interval: 0 }).toBeLessThan(3_000);
});

test('on such a connection, the application loads within ten seconds, while a person signs in', async () => {
  await arrive('newcomer@example.org');
  const page = await visitOnPoorLine();
  await card(page).waitFor();
  // This clock starts with the navigation of the page, like the times of the resource entries
  // below, so they can be compared.
  const shownAt = await page.evaluate(() => performance.now());
  await enter(page, 'newcomer@example.org');
  await page.getByRole('heading', { name: 'Before you start' }).waitFor();
  // When the files come follows from the connection, and hardly from how busy this computer is.
  const [askedAt, cameAt] = await page.evaluate(() => {
    // Links inside a template don't load by themselves and aren't found by a search of the
    // document, so they are read from its content.
    const { content } = document.querySelector('#application-files') as HTMLTemplateElement;
    const files = [...content.querySelectorAll('link')].map((link) => link.getAttribute('href'));
    const loaded = (performance.getEntriesByType('resource') as PerformanceResourceTiming[]).filter(
      ({ name }) => files.includes(new URL(name).pathname),
    );
    const asked = loaded.map(({ startTime }) => startTime);
    // From the first request to the last answer: files asked for at 400 and 450 and complete at
    // 5,000 and 8,400 give 400 and 8,400, which is 8,000 ms. If none of the files was loaded, the
    // minimum is Infinity, and the first expectation below fails.
    return [Math.min(...asked), Math.max(...loaded.map(({ responseEnd }) => responseEnd))] as const;
  });
  expect(askedAt).toBeLessThan(shownAt);
  expect(cameAt - askedAt).toBeLessThan(10_000);
});

test('a person who signs in before the application has loaded gets to their plan afterwards, even after a reload', async () => {
  await arrive('early@example.org');
  const page = await visit('/terms');
  let letThrough = () => {};
  const isWanted = new Promise<void>((done) => {
    letThrough = done;
  });
  await page.route(application, async (route) => {
    await isWanted;
    // The reload gives up the request that was held first, and continuing that one may fail. The
    // error is ignored, as only the request after the reload matters.
    await route.continue().catch(() => {});
  });
  await page.goto('/#shared?q=none', { waitUntil: 'commit' });
  await enter(page, 'early@example.org');
  const isKept = () => page.evaluate(() => localStorage.getItem('orvane.session.v1') !== null);
  // The session has to be stored before the reload, which would otherwise lose the sign-in.
  await expect.poll(isKept).toBe(true);
  await page.getByText('One moment…').waitFor();
  await page.reload({ waitUntil: 'commit' });
  await page.getByText('One moment…').waitFor();
  letThrough();
  await page.getByRole('heading', { name: 'Before you start' }).waitFor();
});

test('text on the sign-in card is kept when the application arrives, whose loading is retried until it succeeds', async () => {
  await arrive('patient@example.org');
  const page = await visit('/terms');
  await page.route(application, (route) => route.abort());
  await page.goto('/', { waitUntil: 'commit' });
  await page.getByLabel('Email').fill('patient@');
  await page.getByText('Can’t reach Orvane').waitFor();
  await page.unroute(application);
  // The card is there before the application, so its fields can't tell whether the application has
  // arrived. The global name can.
  await expect.poll(() => page.evaluate(() => 'orvane' in globalThis)).toBe(true);
  expect(await page.getByText('Can’t reach Orvane').count()).toBe(0);
  expect(await page.getByLabel('Email').inputValue()).toBe('patient@');
  await enter(page, 'patient@example.org');
  await page.getByRole('heading', { name: 'Before you start' }).waitFor();
  await page.getByRole('checkbox').check();
  await pressOn(page, 'Continue');
  await page.getByRole('heading', { name: 'Today', level: 1 }).waitFor();
});
