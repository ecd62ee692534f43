import { SupabaseError } from '#cloud/backend-error.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { outOfReach, wordFailure } from '#cloud/failure-words.ts';
import { forgetImage } from '#cloud/image-store.ts';
import { leaveAccount } from '#cloud/sign-out.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { namedField } from '#foundation/ui/named-field.ts';
import { collectImageIdsInUse } from '#plan/document/images-in-use.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openDoneSheet, openFormSheet } from './form-sheet.ts';

const kind = 'leave-back';
const title = 'Delete account';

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
  /** Whether a request went unanswered: the account may be gone by now. */
  let isUnanswered = false;
  const deleteAccount = async () => {
    try {
      await sync.deleteAccount(field.value);
    } catch (failure) {
      if (!(failure instanceof SupabaseError)) throw failure;
      // Nobody is known there by this session any more.
      if (isUnanswered && failure.status === 401) return;
      isUnanswered ||= failure.offline;
      throw failure;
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
