import { SupabaseError } from '#cloud/backend-error.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { forgetImage } from '#cloud/image-store.ts';
import { leaveAccount } from '#cloud/sign-out.ts';
import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { namedField } from '#foundation/ui/named-field.ts';
import { collectImageIdsInUse } from '#plan/document/images-in-use.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openDoneSheet, openFormSheet } from './form-sheet.ts';

const kind = 'leave-back';
const title = 'Delete account';

/**
 * Where the device keeps whose end was asked for while no answer has come: the account may be gone by the time that the
 * person asks again.
 */
const unansweredKey = 'orvane.account.ending';

const withoutCase = (email: string): string => email.trim().toLowerCase();

/** Opens the sheet in which the person deletes their account, with all that is in it. */
export function openDeleteAccount(
  sync: Pick<AccountSync, 'email' | 'deleteAccount' | 'signOut'>,
  store: PlanStore,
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
      // Nobody is known there by this session any more.
      const isGone = isAskedAgain && failure instanceof SupabaseError && failure.status === 401;
      if (!isGone) throw failure;
    }
  };
  openFormSheet({
    kind,
    title,
    content: [
      buildElement(
        'p',
        null,
        'This deletes your tasks, lists, notes, habits, goals, photos and settings. It can’t be undone.',
      ),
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
      // Signing out leaves here what the account has not got yet, and nobody comes back for it.
      for (const id of collectImageIdsInUse(store.data)) void forgetImage(id);
      // Signing out takes everything off the page, this sheet included.
      leaveAccount(sync, store);
      openDoneSheet(kind, title, 'Your account and everything in it are deleted.');
      return { isOver: true };
    },
    failureText: (failure) => wordFailure(failure, [outOfReach]),
    goOnAt: () => field,
  });
}
