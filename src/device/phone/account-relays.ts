import { mergeNoteEdits } from '#device/widgets/note-edits.ts';
import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { syncNativeAlarms } from './alarms.ts';
import { applyNotificationActions } from './presses.ts';
import { nativePushToken } from './push-token.ts';
import { type PressRelay, remindersPlugin } from './reminders-plugin.ts';
import { clearStaleShownReminders } from './shown-notifications.ts';

/** What the phone's relays ask of the account. */
interface Account {
  readonly storedUserId: string | null | undefined;
  /** The backend's answer, or none when nobody is signed in. */
  rest(method: string, path: string, body?: unknown): Promise<unknown>;
  /** Called when the account has a new password or second step. */
  onSecured?: (() => void) | undefined;
}

/** Where the phone records presses, and the public key for that. */
type Backend = Pick<PressRelay, 'url' | 'anonKey'>;

/** The person for whom this phone records presses while the application is closed. */
const relayKey = 'orvane.pressRelay.v1';
/** The person and the token by which the server reaches them on this phone. */
const pushTokenKey = 'orvane.pushToken.v1';
const shortestToken = 20;
const claimEveryMs = 60_000;

const relayedActions: ReadonlySet<unknown> = new Set(['done', 'tomorrow', 'undo']);

interface RecordedPress {
  action: string;
  kind: string;
  object_id: string;
  pressed_at: string;
}

function momentOf(time: string): number {
  const at = Date.parse(time);
  return Number.isNaN(at) ? Date.now() : at;
}

let isClaiming = false;

/**
 * Does in the plan what was pressed while the application was closed, and gives how many presses have changed it. The
 * account hands out each press once, so that a hidden page, which may end any moment, asks for none.
 */
export async function claimReminderPresses(store: PlanStore, account: Account): Promise<number> {
  if (isClaiming || !account.storedUserId || document.hidden) return 0;
  isClaiming = true;
  try {
    const rows = await account.rest('POST', 'rpc/claim_reminder_presses', {});
    const presses = (Array.isArray(rows) ? (rows as RecordedPress[]) : [])
      .filter(({ action }) => relayedActions.has(action))
      .map(({ action, kind, object_id: objectId, pressed_at: pressedAt }) => ({
        action,
        kind,
        objectId,
        at: momentOf(pressedAt),
      }));
    return applyNotificationActions(store, presses);
  } catch {
    return 0;
  } finally {
    isClaiming = false;
  }
}

interface RecordedNoteEdit {
  note_id: string;
  title: string | null;
  body: string | null;
  base: string | null;
  edited_at: string;
}

/** Takes into the plan what was written on widgets while the application was closed, and gives how many edits there were. */
export async function claimNoteEdits(store: PlanStore, account: Account): Promise<number> {
  if (!account.storedUserId || document.hidden) return 0;
  try {
    const rows = await account.rest('POST', 'rpc/claim_note_edits', {});
    const edits = (Array.isArray(rows) ? (rows as RecordedNoteEdit[]) : []).map(
      ({ note_id: id, edited_at: editedAt, ...edit }) => ({ ...edit, id, at: momentOf(editedAt) }),
    );
    return mergeNoteEdits(store, edits).length;
  } catch {
    return 0;
  }
}

/** Gives the phone its relay, or takes it away; tells whether it was taken. */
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
 * The person whose relay the phone has got since it was last opened. What it had before may have ended: with a new
 * password, the account takes nothing from phones that could be anybody's by now.
 */
let relayedFor: string | undefined;

/** Lets the phone record presses for whoever is signed in, and for nobody else. */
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

/** Tells the account by what the server reaches this phone, once for each person and token. */
export async function registerPushDevice(account: Account): Promise<void> {
  const { storedUserId: userId } = account;
  const token = userId && (await nativePushToken());
  const registration = `${userId}:${token}`;
  if (!token || readStoredText(pushTokenKey) === registration) return;
  try {
    await account.rest('POST', 'rpc/register_push_device', { p_token: token, p_platform: 'android' });
    if (account.storedUserId === userId) writeStoredText(pushTokenKey, registration);
  } catch {
    // Tried again when the person comes back.
  }
}

/** Has the server neither take anything from this phone for whoever signs out, nor reach them there. */
export async function forgetPhone(rest: Account['rest']): Promise<void> {
  await rest('POST', 'rpc/forget_press_device', {}).catch(() => {});
  const token = await nativePushToken();
  // Should the same person come back, they are told of anew.
  removeStoredKey(pushTokenKey);
  if (token) await rest('DELETE', `push_devices?token=eq.${encodeURIComponent(token)}`);
}

let hasStarted = false;

/**
 * Brings what was pressed and written on this person's phones into the plan while the page is looked at, and has the
 * phone work for whoever is signed in.
 */
export function startAccountRelays(store: PlanStore, account: Account, backend: Backend | undefined): void {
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
    // The phone neither goes on ringing for whoever has left, nor shows what it has rung.
    void syncNativeAlarms(store).then(() => clearStaleShownReminders(store));
  };
  const comeBack = async () => {
    if (document.hidden) {
      relayedFor = undefined;
      return;
    }
    followUser();
    register();
    await Promise.all([claimReminderPresses(store, account), claimNoteEdits(store, account)]);
  };
  account.onSecured = () => {
    relayedFor = undefined;
    register();
  };
  void comeBack();
  store.subscribe(followUser);
  document.addEventListener('visibilitychange', comeBack);
  addEventListener('focus', comeBack);
  setInterval(comeBack, claimEveryMs);
}
