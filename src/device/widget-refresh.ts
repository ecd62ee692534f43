import { isNativeApp } from '#foundation/phone-shell.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';

/** What the refresh asks of the engine that syncs the plan. */
interface PushingAccount {
  /** Calls a function after every write that the account took. */
  onPushed(listener: () => void): void;
  accessToken(): Promise<string | null | undefined>;
}

/** So long other devices can go on with their own work before they are asked, and then before they are asked again. */
const soonestMs = 3_000;
const restMs = 20_000;

/** This phone needs no word of what was done on it. */
async function ownPhone(): Promise<string> {
  if (!isNativeApp()) return '';
  const { nativePushToken } = await import('./phone/push-token.ts');
  return (await nativePushToken()) ?? '';
}

let hasStarted = false;

/** Has the person's other devices draw their widgets anew after the plan has changed in the account. */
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
    // Nobody waits for it, and the next change brings the next one.
    const wait = Math.max(soonestMs, restMs - (Date.now() - askedAt));
    setTimeout(() => void ask().catch(() => {}), wait);
  });
}
