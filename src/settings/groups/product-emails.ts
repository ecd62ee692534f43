import type { AccountSync } from '#cloud/engines.ts';
import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { Changes, noteRead } from '#foundation/reads.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';

type Account = Pick<AccountSync, 'userId' | 'rest'>;

const changes = new Changes();
/** What an account has chosen; `null` while that is not known. */
let known: { readonly userId: string; readonly wanted: boolean | null } | undefined;

function note(userId: string, wanted: boolean | null): void {
  known = { userId, wanted };
  changes.note();
}

/**
 * Whether the account is e-mailed about the product; `null` while nobody can tell. The first to ask brings it about that
 * it is found out; `redraw` follows.
 */
export function productEmails(account: Account, redraw: () => void): boolean | null {
  noteRead(changes);
  const { userId } = account;
  if (!userId) return null;
  if (known?.userId === userId) return known.wanted;
  known = { userId, wanted: null };
  const find = async () => {
    const rows = await account.rest('GET', 'notify_prefs?select=email_updates');
    const [row] = rows as { email_updates: boolean }[];
    note(userId, row?.email_updates ?? true);
    redraw();
  };
  // Where it can't be found out, it is not offered; the next drawing asks again.
  find().catch(() => {
    known = undefined;
  });
  return null;
}

/** Chooses whether the account is e-mailed about the product. What the backend did not take is taken back here. */
export async function setProductEmails(account: Account, wanted: boolean, redraw: () => void): Promise<void> {
  const { userId } = account;
  if (!userId) return;
  note(userId, wanted);
  redraw();
  const row = { email_updates: wanted, updated_at: new Date().toISOString() };
  try {
    await account.rest('POST', 'notify_prefs?on_conflict=user_id', row, 'resolution=merge-duplicates');
  } catch (failure) {
    note(userId, !wanted);
    redraw();
    showLightToast(wordFailure(failure, [outOfReach]), 5_000);
  }
}
