import { buildConfig } from '#foundation/build-settings.ts';
import { deviceTimeZone } from '#foundation/dates.ts';
import { cutText } from '#foundation/text.ts';
import { askNotificationPermission, webNotificationPermission } from './notifications.ts';
import { waitForServiceWorker } from './service-worker.ts';

/**
 * Whether push notifications are on in this browser, or what prevents them. They reach the person even if the
 * application is closed.
 */
export type WebPushState = 'unsupported' | 'unconfigured' | 'denied' | 'signed-out' | 'on' | 'off';

export const webPushStateLabels: Readonly<Record<WebPushState, string>> = {
  unsupported: 'Not supported in this browser',
  unconfigured: 'Not available',
  'signed-out': 'Signed out',
  denied: 'Blocked by your browser',
  off: 'Off',
  on: 'On',
};

/** The result of turning push notifications on or off. */
export interface WebPushResult {
  readonly state: WebPushState;
  /** The reason why it didn't work. */
  readonly error?: string;
}

/** The account for which push notifications are turned on. */
export interface PushAccount {
  readonly userId: string | null | undefined;
  rest(method: string, path: string, body?: unknown, prefer?: string): Promise<unknown>;
}

/** What prevents push notifications, without asking the person anything. */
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

/**
 * How long to wait for the service worker, in milliseconds. Before it starts, it stores all files of the page, which
 * takes a while on a slow connection.
 */
const workerMs = 60_000;

/**
 * Turns push notifications on in this browser. If the account doesn't store the subscription, the browser is
 * unsubscribed again.
 */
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
    // Without a status, the server couldn't be reached, so this isn't a refusal.
    if (!status) throw failure;
    return refused('off', `The server refused the subscription (${status}). ${cutText(message, 140)}`);
  }
  // The session has expired while the person was being asked, so nothing was stored.
  await subscription.unsubscribe().catch(() => {});
  return refused('signed-out');
}

/** Turns push notifications off in this browser, even if the account can't be reached. */
export async function unsubscribePush(rest: PushAccount['rest']): Promise<WebPushResult> {
  const subscription = await subscriptionHere();
  if (subscription) {
    const path = `push_subscriptions?endpoint=eq.${encodeURIComponent(subscription.endpoint)}`;
    await rest('DELETE', path).catch(() => {});
    await subscription.unsubscribe().catch(() => {});
  }
  return { state: 'off' };
}
