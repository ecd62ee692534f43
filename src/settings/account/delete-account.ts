import { leaveAccount } from '#cloud/account/sign-out.ts';
import { SupabaseError } from '#cloud/backend-error.ts';
import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { forgetImage } from '#cloud/image-store.ts';
import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { namedField } from '#foundation/ui/named-field.ts';
import { collectImageIdsInUse } from '#plan/document/images-in-use.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openDoneSheet, openFormSheet } from './form-sheet.ts';

const kind = 'leave-back';
const title = 'Delete account';

/**
 * The storage key for the email address of an account that should be deleted while there was no answer yet. When the
 * person tries again, the account may already be gone.
 */
const unansweredKey = 'orvane.account.ending';

const withoutCase = (email: string): string => email.trim().toLowerCase();

/** Says what others lose with the account; undefined when the person shares nothing. */
function lossOfOthers(): string | undefined {
  const engine = getShareEngine();
  const names = engine?.owned().flatMap(({ id, name }) => (engine.membersOf(id).length > 0 ? name : []));
  return names?.length
    ? `What you share is also deleted for the others: ${new Intl.ListFormat('en').format(names)}.`
    : undefined;
}

/** Gives back the access to Google. The account is gone by then, so a failure must not stop anything. */
function disconnect(google: Pick<GoogleSync, 'disconnect'> | undefined): void {
  try {
    google?.disconnect();
  } catch {
    // The person can still remove Orvane from their Google account.
  }
}

/**
 * Opens the sheet in which the person deletes their account with all its data. `done` is called when the account is
 * gone.
 */
export function openDeleteAccount(
  sync: Pick<AccountSync, 'email' | 'deleteAccount' | 'signOut'>,
  store: PlanStore,
  google?: Pick<GoogleSync, 'disconnect'>,
  done?: () => void,
): void {
  const email = sync.email ?? '';
  const field = buildElement('input', {
    type: 'email',
    placeholder: email || 'Your email',
    'aria-label': 'Your email',
    autocomplete: 'off',
    autocapitalize: 'none',
    spellcheck: 'false',
  });
  const deleteAccount = async () => {
    const isAskedAgain = readStoredText(unansweredKey) === email;
    writeStoredText(unansweredKey, email);
    try {
      await sync.deleteAccount(field.value);
    } catch (failure) {
      if (failure instanceof SupabaseError && failure.offline) throw failure;
      removeStoredKey(unansweredKey);
      // The backend doesn't know this session any more, so the first request has worked.
      const isGone = isAskedAgain && failure instanceof SupabaseError && failure.status === 401;
      if (!isGone) throw failure;
    }
  };
  const loss = lossOfOthers();
  openFormSheet({
    kind,
    title,
    content: [
      buildElement(
        'p',
        null,
        'This deletes your tasks, lists, notes, habits, goals, photos and settings. It can’t be undone.',
      ),
      ...(loss ? [buildElement('p', null, loss)] : []),
      buildElement('p', null, 'Type ', buildElement('b', null, email || 'your email'), ' to confirm.'),
      namedField(field),
    ],
    focus: field,
    submit: 'Delete account',
    busy: 'Deleting…',
    isDangerous: true,
    isHeldWhileBusy: true,
    check: () =>
      email && withoutCase(field.value) === withoutCase(email) ? undefined : 'Type your email exactly.',
    async send() {
      await deleteAccount();
      disconnect(google);
      // Signing out keeps pictures that aren't uploaded yet. They are removed here, because this account can't come
      // back for them.
      for (const id of collectImageIdsInUse(store.data)) void forgetImage(id);
      // Signing out closes everything on the page, including this sheet.
      leaveAccount(sync, store);
      done?.();
      openDoneSheet(kind, title, 'Your account and everything in it are deleted.');
      return { isOver: true };
    },
    failureText: (failure) => wordFailure(failure, [outOfReach]),
    goOnAt: () => field,
  });
}
