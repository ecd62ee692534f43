import type { CDPSession, Page } from 'playwright';
import { signedIn } from '#kit/account.ts';
import type { Line } from './line.ts';
import type { LargePlanVisitor } from './visitor.ts';

/** What was transferred, including all headers. */
interface Traffic {
  requests: number;
  kilobytes: number;
}

/** A slow connection, as on a train. */
const poorLine = {
  offline: false,
  latency: 100,
  downloadThroughput: 50 * 1024,
  uploadThroughput: 50 * 1024,
};

async function countTraffic(inside: CDPSession): Promise<() => Traffic> {
  const bytes = new Map<string, number>();
  const add = (id: string, more: number) => bytes.set(id, (bytes.get(id) ?? 0) + more);
  inside.on('Network.requestWillBeSent', ({ requestId }) => add(requestId, 0));
  inside.on('Network.responseReceived', ({ requestId, response }) =>
    bytes.set(requestId, response.encodedDataLength),
  );
  inside.on('Network.dataReceived', ({ requestId, encodedDataLength }) => add(requestId, encodedDataLength));
  inside.on('Network.loadingFinished', ({ requestId, encodedDataLength }) =>
    bytes.set(requestId, encodedDataLength),
  );
  await inside.send('Network.enable');
  return () => ({
    requests: bytes.size,
    kilobytes: [...bytes.values()].reduce((one, other) => one + other, 0) / 1000,
  });
}

/**
 * Measures what a browser without cached files transfers on a slow connection, from entering the address until
 * something can be used.
 */
async function trafficUntil(
  visitor: LargePlanVisitor,
  kept: Record<string, string>,
  canBeUsed: (page: Page) => Promise<void>,
): Promise<Traffic> {
  const { page } = await visitor.newcomer();
  await page.addInitScript((entries) => {
    for (const [key, value] of entries) localStorage.setItem(key, value);
  }, Object.entries(kept));
  const inside = await page.context().newCDPSession(page);
  const traffic = await countTraffic(inside);
  await inside.send('Network.emulateNetworkConditions', poorLine);
  await page.goto('/', { waitUntil: 'commit' });
  await canBeUsed(page);
  const come = traffic();
  await page.context().close();
  return come;
}

const untilCard = (visitor: LargePlanVisitor) =>
  trafficUntil(visitor, {}, (page) => page.getByRole('heading', { name: 'Sign in' }).waitFor());

/** Measures until a person with a new account can add their first task. */
async function untilToday(visitor: LargePlanVisitor): Promise<Traffic> {
  const email = `new-${Date.now()}@example.org`;
  const { 'orvane.data.v1': _, ...kept } = await signedIn(email, visitor.page.url());
  return trafficUntil(visitor, kept, async (page) => {
    await page.getByRole('button', { name: 'Create', exact: true }).click();
    await page.getByRole('dialog').getByRole('textbox').first().waitFor();
  });
}

/** What a first visit loads until something can be used, in kilobytes. */
export const firstVisitKilobytes: readonly Line[] = [
  {
    name: 'First visit, until the sign-in card stands',
    atMost: 60,
    measure: async (visitor) => ({ value: (await untilCard(visitor)).kilobytes }),
  },
  {
    name: 'First visit, until Today of a new account can be used',
    atMost: 480,
    measure: async (visitor) => ({ value: (await untilToday(visitor)).kilobytes }),
  },
];

/** What a first visit loads until something can be used, in requests. */
export const firstVisitRequests: readonly Line[] = [
  {
    name: 'First visit, requests until the sign-in card stands',
    atMost: 15,
    measure: async (visitor) => ({ value: (await untilCard(visitor)).requests }),
  },
  {
    name: 'First visit, requests until Today can be used',
    atMost: 28,
    measure: async (visitor) => ({ value: (await untilToday(visitor)).requests }),
  },
];
