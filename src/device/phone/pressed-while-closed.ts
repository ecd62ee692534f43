import { mergeNoteEdits } from '#device/widgets/note-edits.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyNotificationActions } from './notification-actions.ts';

/** What claiming presses and texts needs from the account. */
interface Account {
  readonly storedUserId: string | null | undefined;
  /** Sends a request to the backend and returns the answer. Undefined if nobody is signed in. */
  rest(method: string, path: string, body?: unknown): Promise<unknown>;
}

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
 * Applies the presses on notifications that were made while the application was closed. Returns how many of them have
 * changed the plan. The account returns each press only once, so a hidden page, which may be closed at any moment,
 * doesn't request them.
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
    // The person made them elsewhere: the histories say so, but Ctrl+Z takes back only what was done here.
    return store.asActor(store.me, () => store.applying(() => applyNotificationActions(store, presses)));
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

/** Applies what was written on widgets while the application was closed. Returns the number of edits. */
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

/**
 * Applies what was pressed and written on the person's phones while the application was closed there. This device needs
 * the account's plan first, because it may have tasks and notes that are new here.
 */
export async function claimFromPhones(
  store: PlanStore,
  account: Account & { run(): Promise<void> },
): Promise<void> {
  const claims = [claimReminderPresses(store, account), claimNoteEdits(store, account)];
  const counts = await Promise.all(claims);
  // Until the account has it, it is only on this device, which may be closed at any moment.
  if (counts.some((count) => count > 0)) await account.run();
}
