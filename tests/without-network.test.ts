import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { standInKey } from '../backend/local/stand-in-key.ts';
import { standInPushKey } from '../backend/local/web-push.ts';
import { type FreshSite, serveFresh } from '../scripts/site.ts';
import { signedIn } from './kit/account.ts';
import { startPushService } from './kit/push-service.ts';
import { pressOn, type, visit, waitForAccount } from './kit/visit.ts';
import { Visitor } from './kit/visitor.ts';

// A separate copy, because it is replaced by another build during the tests.
let site: FreshSite;
beforeAll(async () => {
  site = await serveFresh({ ORVANE_ADMIN_ACCOUNTS: 'boss@example.org' });
  return site.close;
});

/** Opens the application on a device that stores its files, and waits until all of them are stored. */
async function visitToStay(path: string, stored: Record<string, string>): Promise<Page> {
  const page = await visit(path, { baseURL: site.address, stored, serviceWorkers: 'allow' });
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  return page;
}

test('the page opens without a network, and changes made then reach the account later', async () => {
  const stored = await signedIn('ann@example.org', site.address);
  const first = await visitToStay('/#tasks', stored);
  const device = first.context();
  await first.close();
  await device.setOffline(true);
  const page = await device.newPage();
  await page.goto('/#tasks');
  await pressOn(page, 'Create');
  await type(page, 'Water the ferns');
  await page.keyboard.press('Enter');
  await page.getByRole('main').getByText('Water the ferns').waitFor();
  // This part of the application was never opened before.
  await page.goto('/#newboard');
  await page.getByRole('heading', { name: 'New list', level: 1 }).waitFor();
  // Safari asks for sounds in parts, and plays nothing if it gets the whole.
  const parts = await page.evaluate(() => {
    const load = async (range: string) => {
      const answer = await fetch('/sounds/complete.mp3', { headers: { range } });
      return [answer.status, answer.headers.get('content-range'), (await answer.blob()).size];
    };
    return Promise.all(['bytes=0-1', 'bytes=5000-', 'bytes=9000-', 'lines=1'].map(load));
  });
  expect(parts).toEqual([
    [206, 'bytes 0-1/5432', 2],
    [206, 'bytes 5000-5431/5432', 432],
    [200, null, 5432],
    [200, null, 5432],
  ]);

  await device.setOffline(false);
  await waitForAccount(page);
  const other = await visit('/#tasks', { baseURL: site.address, stored });
  await other.getByRole('main').getByText('Water the ferns').waitFor();

  const kept = await page.evaluate(async () => {
    const answers = (await caches.keys()).map(async (name) => (await caches.open(name)).matchAll());
    return Promise.all((await Promise.all(answers)).flat().map((answer) => answer.text()));
  });
  expect(kept.length).toBeGreaterThan(20);
  expect(kept.filter((text) => /ferns|ann@example/.test(text))).toEqual([]);
});

test('the page opens when the connection breaks off in the middle of its answer', async () => {
  let isStalling = false;
  const line = createServer(async ({ url = '/', headers }, response) => {
    const answer = await fetch(new URL(url, site.address), { headers: { accept: headers.accept ?? '' } });
    const text = Buffer.from(await answer.arrayBuffer());
    response.writeHead(answer.status, { 'content-type': answer.headers.get('content-type') ?? '' });
    if (isStalling) response.write(text.subarray(0, 500));
    else response.end(text);
  });
  await new Promise<void>((done) => line.listen(0, '127.0.0.1', done));
  onTestFinished(() => {
    line.closeAllConnections();
    line.close();
  });
  const { port } = line.address() as AddressInfo;
  const page = await visit('/', { baseURL: `http://127.0.0.1:${port}`, serviceWorkers: 'allow' });
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  isStalling = true;
  await page.reload({ waitUntil: 'commit' });
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
});

// The application is built twice during these tests.
const buildsToo = { timeout: 180_000 };

test(
  'a new build is used after the next reload, and until then the open page has all files of its own build',
  buildsToo,
  async () => {
    const page = await visitToStay('/#tasks', await signedIn('ben@example.org', site.address));
    const build = () => page.locator('script[type=module]').getAttribute('src');
    const builds = () => page.evaluate(() => caches.keys());
    const deploy = async () => {
      // Browsers also check for a new build by themselves, perhaps before they are asked to.
      const taken = await page.evaluateHandle(() => ({
        over: new Promise((done) =>
          navigator.serviceWorker.addEventListener('controllerchange', done, { once: true }),
        ),
      }));
      await site.deploy();
      await page.evaluate(async ({ over }) => {
        const registration = await navigator.serviceWorker.ready;
        const isOver = over.then(() => true);
        const later = () => new Promise<false>((done) => setTimeout(done, 5_000, false));
        // If a file couldn't be fetched, the build isn't installed, and browsers only try again at their next check.
        // A check can take until long after the new build is there, so nothing waits for its end.
        do registration.update().catch(() => {});
        while (!(await Promise.race([isOver, later()])));
      }, taken);
    };
    const old = await build();
    await pressOn(page, 'Create');
    await type(page, 'Call the');
    await deploy();
    expect(await (await page.request.get(old ?? '')).text()).toContain('<html');
    await type(page, ' baker');
    await page.keyboard.press('Enter');
    await page.getByRole('main').getByText('Call the baker').click();
    await page.getByRole('dialog', { name: 'Call the baker' }).waitFor();

    await page.reload();
    await page.getByRole('main').getByText('Call the baker').waitFor();
    expect(await build()).not.toBe(old);
    const [first = ''] = await builds();
    await deploy();
    await expect.poll(builds).not.toContain(first);
  },
);

test('a push message is shown, and tapping it opens the right place in the open page', async () => {
  const page = await visitToStay('/#tasks', await signedIn('cem@example.org', site.address));
  const device = page.context();
  await device.grantPermissions(['notifications']);
  const inside = await device.newCDPSession(page);
  const { origin } = new URL(site.address);
  // This includes service workers of other browser contexts, where the delivery fails.
  const ids = new Set<string>();
  inside.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
    for (const { registrationId } of registrations) ids.add(registrationId);
  });
  await inside.send('ServiceWorker.enable');
  await expect.poll(() => ids.size).toBeGreaterThan(0);
  const push = (data: string) =>
    Promise.all(
      [...ids].map((registrationId) =>
        inside.send('ServiceWorker.deliverPushMessage', { origin, registrationId, data }).catch(() => {}),
      ),
    );
  const shown = () =>
    page.evaluate(async () => {
      const found = await (await navigator.serviceWorker.ready).getNotifications();
      return found.map(({ title, body, tag, data }) => [title, body, tag, data.url]);
    });
  const firstShown = async () => {
    // The browser may report this page's own service worker later than others, so the message is sent repeatedly.
    await push('');
    return shown();
  };
  await expect.poll(firstShown).toEqual([['Assistant', 'Tap to open the conversation.', 'coach', '/#chat']]);
  await push('Good morning');
  await expect.poll(shown).toEqual([['Assistant', 'Good morning', 'coach', '/#chat']]);
  await push(JSON.stringify({ title: 'Your week', tag: 'recap', url: '#week' }));
  await expect.poll(shown).toContainEqual(['Your week', 'Tap to open the conversation.', 'recap', '#week']);

  await page.evaluate(() => Object.assign(globalThis, { isSame: true }));
  await device.serviceWorkers()[0]?.evaluate(async () => {
    const [notification] = await (
      globalThis as unknown as { registration: ServiceWorkerRegistration }
    ).registration.getNotifications({ tag: 'recap' });
    const tap = Object.assign(new Event('notificationclick'), { notification, waitUntil() {} });
    dispatchEvent(tap);
  });
  await page.getByRole('heading', { name: 'The week', level: 1 }).waitFor();
  expect(await page.evaluate(() => 'isSame' in globalThis)).toBe(true);
  // Browsers also take notifications away after a while, so the others may be gone, too.
  await expect.poll(async () => (await shown()).map(([, , tag]) => tag)).not.toContain('recap');
});

test('an announcement reaches a browser while the application is closed, until the person signs out', async () => {
  const service = await startPushService({ url: new URL(site.address).origin });
  onTestFinished(() => void service.close());
  const { endpoint, keys, ...browser } = service.subscribe(standInPushKey());
  const page = await visit('/#settings?q=notifications', {
    baseURL: site.address,
    stored: await signedIn('boss@example.org', site.address),
    serviceWorkers: 'allow',
    permissions: ['notifications'],
  });
  // A browser without a screen has no push service of its own.
  await page.evaluate(
    ({ endpoint, keys }) => {
      let here: object | null = null;
      const unsubscribe = async () => (here = null);
      const made = { endpoint, toJSON: () => ({ endpoint, keys }), unsubscribe };
      Object.assign(PushManager.prototype, {
        subscribe: async () => (here = made),
        getSubscription: async () => here,
      });
    },
    { endpoint, keys },
  );
  const row = page.getByRole('group', { name: 'Let Assistant reach me when Orvane is closed' });
  await row.getByRole('button', { name: 'On' }).click();
  await expect.poll(() => row.getByRole('button', { name: 'On' }).getAttribute('aria-pressed')).toBe('true');

  const boss = new Visitor({ url: new URL(site.address).origin, key: standInKey() }, 'boss@example.org');
  boss.take(await boss.signIn());
  const draft = { title: 'New', body: 'Here it is.', channels: 'app' };
  const announce = async () => {
    const answer = await boss.ask('POST', '/functions/v1/announce', { action: 'test', draft });
    return answer.body.counts.phone;
  };
  expect(await announce()).toBe(1);
  expect(browser.arrived).toMatchObject([{ title: 'New', body: 'Here it is.', url: '/#today' }]);
  expect(browser.refused).toEqual([]);
  await page.getByRole('button', { name: 'your account' }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await expect.poll(announce).toBe(0);
});
