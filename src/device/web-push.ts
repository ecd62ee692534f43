import { buildConfig } from '#foundation/build-settings.ts';
import { deviceTimeZone } from '#foundation/dates.ts';
import { cutText } from '#foundation/text.ts';
import { askNotificationPermission, webNotificationPermission } from './notifications.ts';
import { waitForServiceWorker } from './service-worker.ts';

/** Whether the person is reached in this browser while the application is closed, or what is in the way of it. */
export type WebPushState = 'unsupported' | 'unconfigured' | 'denied' | 'signed-out' | 'on' | 'off';

export const webPushStateLabels: Readonly<Record<WebPushState, string>> = {
  unsupported: 'Not supported in this browser',
  unconfigured: 'Not available',
  'signed-out': 'Signed out',
  denied: 'Blocked by your browser',
  off: 'Off',
  on: 'On',
};

/** What became of a try to change it. */
export interface WebPushResult {
  readonly state: WebPushState;
  /** Why it is not as the person wants it. */
  readonly error?: string;
}

/** Whoever is to be reached. */
export interface PushAccount {
  readonly userId: string | null | undefined;
  rest(method: string, path: string, body?: unknown, prefer?: string): Promise<unknown>;
}

/** What is in the way before anybody is asked. */
function obstacle({ userId }: Pick<PushAccount, 'userId'>): WebPushState | undefined {
  if (!('serviceWorker' in navigator) || !('PushManager' in globalThis)) return 'unsupported';
  if (!buildConfig.pushPublicKey) return 'unconfigured';
  if (webNotificationPermission() === 'denied') return 'denied';
  return userId ? undefined : 'signed-out';
}

async function subscriptionHere(): Promise<PushSubscription | null | undefined> {
  return (await navigator.serviceWorker?.getRegistration())?.pushManager?.getSubscription();
}

export async function webPushState(account: Pick<PushAccount, 'userId'>): Promise<WebPushState> {
  return obstacle(account) ?? ((await subscriptionHere()) ? 'on' : 'off');
}

const refusals: Readonly<Partial<Record<WebPushState, string>>> = {
  unsupported: 'This browser has no push support.',
  unconfigured:
    'Orvane was built without a push key (ORVANE_PUSH_PUBLIC_KEY), so there is nothing to subscribe to. This is a build setting, not something you can fix here.',
  'signed-out': 'Sign in first — the subscription is stored on your account.',
  denied: 'Your browser is blocking notifications for this site. Only browser settings can undo that.',
};

function refused(state: WebPushState, error = refusals[state] ?? ''): WebPushResult {
  return { state, error };
}

/** Before the worker runs, it keeps all files of the page, which takes a while on a slow line. */
const workerMs = 60_000;

/** Has the account reach the person in this browser. Nothing stays half done: without the account's word the browser ends it. */
export async function subscribePush(account: PushAccount): Promise<WebPushResult> {
  const before = obstacle(account);
  if (before) return refused(before);
  const permission = await askNotificationPermission();
  if (permission === 'denied') return refused('denied');
  if (permission !== 'granted') return refused('off', 'Permission was dismissed.');
  const worker = await waitForServiceWorker(workerMs);
  if (!worker) {
    return refused('off', 'This browser could not start the background worker, so push cannot be set up.');
  }
  const subscription = await worker.pushManager.subscribe({
    userVisibleOnly: true,
    applicationServerKey: buildConfig.pushPublicKey,
  });
  const { endpoint, keys } = subscription.toJSON();
  const row = { endpoint, p256dh: keys?.p256dh, auth: keys?.auth, tz: deviceTimeZone() };
  try {
    const path = 'push_subscriptions?on_conflict=user_id,endpoint';
    await account.rest('POST', path, row, 'resolution=merge-duplicates,return=minimal');
    if (account.userId) return { state: 'on' };
  } catch (failure) {
    await subscription.unsubscribe().catch(() => {});
    const { status, message = '' } = Object(failure) as { status?: number; message?: string };
    // Nobody has refused what the server never heard of.
    if (!status) throw failure;
    return refused('off', `The server refused the subscription (${status}). ${cutText(message, 140)}`);
  }
  // The session has ended while the person was asked, and nobody has stored anything.
  await subscription.unsubscribe().catch(() => {});
  return refused('signed-out');
}

/** Ends it in this browser, whether or not the account hears of it. */
export async function unsubscribePush(rest: PushAccount['rest']): Promise<WebPushResult> {
  const subscription = await subscriptionHere();
  if (subscription) {
    const path = `push_subscriptions?endpoint=eq.${encodeURIComponent(subscription.endpoint)}`;
    await rest('DELETE', path).catch(() => {});
    await subscription.unsubscribe().catch(() => {});
  }
  return { state: 'off' };
}
