import { isNativeApp } from '#foundation/phone-app.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';

/** What the refresh needs from the engine that syncs the plan. */
interface PushingAccount {
  /** Calls a function after every write that the account has accepted. */
  onPushed(listener: () => void): void;
  accessToken(): Promise<string | null | undefined>;
}

/**
 * In milliseconds: how long to wait after a change before other devices are asked, and how long between two requests.
 */
const soonestMs = 3_000;
const restMs = 20_000;

/** The push token of this phone, which doesn't have to be notified of its own changes. Empty in a browser. */
async function ownPhone(): Promise<string> {
  if (!isNativeApp()) return '';
  const { nativePushToken } = await import('#device/phone/push-token.ts');
  return (await nativePushToken()) ?? '';
}

let hasStarted = false;

/** Asks the person's other devices to redraw their widgets after the account's plan has changed. */
export function startWidgetRefresh(account: PushingAccount): void {
  if (hasStarted || !hasServerPart('push')) return;
  hasStarted = true;
  let isWaiting = false;
  let askedAt = Number.NEGATIVE_INFINITY;
  const ask = async () => {
    isWaiting = false;
    askedAt = Date.now();
    const token = await account.accessToken();
    if (!token) return;
    await fetch(apiUrl('/api/push/widgets'), {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ except: await ownPhone() }),
    });
  };
  account.onPushed(() => {
    if (isWaiting) return;
    isWaiting = true;
    // If this fails, the next change causes another request.
    const wait = Math.max(soonestMs, restMs - (Date.now() - askedAt));
    setTimeout(() => void ask().catch(() => {}), wait);
  });
}
