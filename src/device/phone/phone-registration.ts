import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { syncNativeAlarms } from './alarms.ts';
import { nativePushToken } from './push-token.ts';
import { type PressRelay, remindersPlugin } from './reminders-plugin.ts';
import { clearStaleShownReminders } from './shown-notifications.ts';

/** What the phone's registration needs from the account. */
interface Account {
  readonly storedUserId: string | null | undefined;
  /** Sends a request to the backend and returns the answer. Undefined if nobody is signed in. */
  rest(method: string, path: string, body?: unknown): Promise<unknown>;
  /** Called when the password or the second step of the account has changed. */
  onSecured?: (() => void) | undefined;
}

/** The backend in which the phone records presses, and its public key. */
type Backend = Pick<PressRelay, 'url' | 'anonKey'>;

/** The storage key for the person for whom this phone records presses while the application is closed. */
const relayKey = 'orvane.pressRelay.v1';
/** The storage key for the push token with which the server reaches the person on this phone. */
const pushTokenKey = 'orvane.pushToken.v1';
const shortestToken = 20;
const registerEveryMs = 60_000;

/** Gives the phone a relay, or removes it. Returns whether the phone has accepted that. */
async function setPressRelay(relay: PressRelay | Record<string, never>): Promise<boolean> {
  try {
    const plugin = remindersPlugin();
    await plugin?.setRelay(relay);
    return plugin !== undefined;
  } catch {
    return false;
  }
}

/**
 * The person whose relay the phone has got since the application was opened. Earlier ones may have become invalid:
 * after a password change, the account no longer accepts anything from phones, because they could be in other hands.
 */
let relayedFor: string | undefined;

/** Lets the phone record presses for the signed-in person, and stops it for anybody else. */
export async function registerPressRelay(account: Account, backend: Backend | undefined): Promise<void> {
  const { storedUserId: userId } = account;
  const known = readStoredText(relayKey);
  if (known && known !== userId && (await setPressRelay({}))) removeStoredKey(relayKey);
  if (!backend || !userId || relayedFor === userId) return;
  const token = await account.rest('POST', 'rpc/register_press_device', {}).catch(() => undefined);
  if (typeof token !== 'string' || token.length < shortestToken || account.storedUserId !== userId) return;
  const { url, anonKey } = backend;
  if (!(await setPressRelay({ url, anonKey, token }))) return;
  relayedFor = userId;
  writeStoredText(relayKey, userId);
}

/** Tells the account how to reach this phone. This is only done once for each person and token. */
export async function registerPushDevice(account: Account): Promise<void> {
  const { storedUserId: userId } = account;
  const token = userId && (await nativePushToken());
  const registration = `${userId}:${token}`;
  if (!token || readStoredText(pushTokenKey) === registration) return;
  try {
    await account.rest('POST', 'rpc/register_push_device', { p_token: token, p_platform: 'android' });
    if (account.storedUserId === userId) writeStoredText(pushTokenKey, registration);
  } catch {
    // Tried again when the person returns.
  }
}

/**
 * Makes the server stop accepting anything from this phone for the person who signs out, and stop sending them
 * notifications here.
 */
export async function forgetPhone(rest: Account['rest']): Promise<void> {
  await rest('POST', 'rpc/forget_press_device', {}).catch(() => {});
  const token = await nativePushToken();
  // Deleted, so that the phone is registered again if the same person signs in later.
  removeStoredKey(pushTokenKey);
  if (token) await rest('DELETE', `push_devices?token=eq.${encodeURIComponent(token)}`);
}

let hasStarted = false;

/** Keeps the phone registered for the signed-in person. */
export function keepPhoneRegistered(store: PlanStore, account: Account, backend: Backend | undefined): void {
  if (hasStarted) return;
  hasStarted = true;
  let registered: Promise<unknown> = Promise.resolve();
  const register = () => {
    registered = registered
      .then(() => registerPressRelay(account, backend))
      .then(() => registerPushDevice(account));
  };
  let userId = account.storedUserId;
  const followUser = () => {
    if (userId === account.storedUserId) return;
    userId = account.storedUserId;
    relayedFor = undefined;
    register();
    // After signing out, the phone must neither ring for the previous person nor show their notifications.
    void syncNativeAlarms(store).then(() => clearStaleShownReminders(store));
  };
  const comeBack = () => {
    if (document.hidden) {
      relayedFor = undefined;
      return;
    }
    followUser();
    register();
  };
  account.onSecured = () => {
    relayedFor = undefined;
    register();
  };
  comeBack();
  store.subscribe(followUser);
  document.addEventListener('visibilitychange', comeBack);
  addEventListener('focus', comeBack);
  setInterval(comeBack, registerEveryMs);
}
