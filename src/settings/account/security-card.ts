/*
 * Draws the card that shows how the plan is synced and how the person signs in, with buttons to
 * change the latter. The rows get the sync engine and one reading of the sign-in facts, so they
 * agree within a drawing. Buttons open a sheet or send a request, and on success the new state
 * goes back through `noteSignInFacts` instead of into the row itself. In those facts undefined
 * means that the answer is still awaited, and null that it couldn't be found out.
 */
import type { AccountSync } from '#cloud/engines.ts';
import { readStoredJson } from '#foundation/device-storage.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { downloadJson } from '#foundation/ui/download.ts';
import { type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { configSectionHead } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { backupFileName, makeBackup } from '#plan/backup/backup.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { channelState, channelTone } from '#plan/sync/sync-facts.ts';
import { channelStateWords } from '#plan/sync/sync-summary.ts';
import { explainedRow, looseOnCard, settingsCard } from '#settings/settings-card.ts';
import { leaveToSignIn } from '#shell/after-sign-in.ts';
import { googleLink } from '#shell/gates/sign-in-card.ts';
import { openChangePassword } from './change-password.ts';
import { noteSignInFacts, type SignInFacts, signInFacts } from './sign-in-facts.ts';
import { syncLine } from './sync-status.ts';
import { openTurnOffTwoStep, openTurnOnTwoStep } from './two-step-sheets.ts';

/** The sync engine, and how the person signs in. */
interface Drawing {
  readonly sync: AccountSync;
  readonly facts: SignInFacts;
}

/**
 * Shown in place of a state that isn't known yet.
 */
const waiting = '…';

/**
 * A link is offered only if Google isn't linked, is enabled and the engine supplies an address for
 * it. In the other cases the row has no button.
 */
function googleRow({ sync, facts: { methods, googleEnabled } }: Drawing): Child {
  if (!methods) return explainedRow('Google', waiting, undefined);
  if (methods.google) return explainedRow('Google', 'Linked', undefined);
  const address = googleEnabled && sync.googleUrl();
  if (!address) return explainedRow('Google', 'Not linked', undefined);
  // When a different Google account was chosen before, the row explains why nothing was linked and
  // still offers the link for another try.
  const { email, refusedGoogle } = sync;
  const link = googleLink(sync, address, 'mini-btn acc-google', 'Link Google');
  link.title = `Use the Google account for ${email ?? 'this email'}.`;
  link.addEventListener('click', leaveToSignIn);
  const about = refusedGoogle
    ? `Nothing was linked: you chose ${refusedGoogle} at Google, and this account is ${email}. Choose the Google account with the same address.`
    : 'Not linked';
  return explainedRow('Google', about, link);
}

/** Stores whether the account has a password now. */
function notePassword({ methods }: SignInFacts, password: boolean): void {
  // Does nothing while the methods are unknown, because a partial record would claim something
  // about Google. An earlier trouble is cleared, since it would otherwise hide the new state in
  // the row.
  if (methods) noteSignInFacts({ methods: { ...methods, password }, passwordTrouble: undefined });
}

function changeButton({ sync, facts }: Drawing): HTMLElement {
  // Only a definite "no password" is worded as adding one. While the methods are unknown, the
  // button says "Change password".
  const label = facts.methods?.password === false ? 'Add password' : 'Change password';
  return makeButton('mini-btn', () => openChangePassword(sync, () => notePassword(facts, true)), label);
}

function passwordRow(drawing: Drawing): Child {
  const { sync, facts } = drawing;
  const { methods, passwordTrouble } = facts;
  // The promise doesn't reject, because a failure is turned into a text in the facts. That is why
  // the caller can drop it.
  const remove = () =>
    sync.removePassword().then(
      () => notePassword(facts, false),
      () => noteSignInFacts({ passwordTrouble: 'Couldn’t remove the password. Try again in a minute.' }),
    );
  // A trouble with removing takes the place of "Set", so that the person sees it where they
  // pressed. "Remove password" needs both methods: without Google, removing the password would
  // leave neither of the two ways to sign in.
  const row = explainedRow(
    'Password',
    methods ? (passwordTrouble ?? (methods.password ? 'Set' : 'Not set')) : waiting,
    makeDiv(
      'gs-actions',
      methods?.password &&
        methods.google &&
        confirmButton({
          label: 'Remove password',
          confirm: 'Google only from now on',
          onConfirm: () => void remove(),
        }),
      changeButton(drawing),
    ),
  );
  row.dataset.record = 'setting:password';
  return row;
}

/** The ways to sign in. If they can't be determined, there is only the button for the password. */
function signInMethods(drawing: Drawing): Child {
  // Null must be tested exactly. Undefined goes on to the two rows, which show that they are
  // waiting.
  if (drawing.facts.methods === null) return looseOnCard(changeButton(drawing));
  return [configSectionHead('Sign-in methods'), googleRow(drawing), passwordRow(drawing)];
}

function twoStepRow({ sync, facts: { twoStep } }: Drawing): Child {
  // Undefined and null are sorted out first, so a missing answer isn't shown as "off", with a
  // button to turn it on.
  if (twoStep === undefined) return settingsRow('Two-step sign-in: checking…', undefined);
  if (twoStep === null) return settingsRow('Two-step sign-in: can’t check right now', undefined);
  // The fact changes in the callback of the sheet, so closing the sheet without finishing leaves
  // the row as it was.
  const turnOn = () => void openTurnOnTwoStep(sync, () => noteSignInFacts({ twoStep: true }));
  const turnOff = () => openTurnOffTwoStep(sync, () => noteSignInFacts({ twoStep: false }));
  return twoStep
    ? settingsRow('Two-step sign-in: on (authenticator app)', makeButton('mini-btn', turnOff, 'Turn off'))
    : settingsRow('Two-step sign-in: off', makeButton('mini-btn', turnOn, 'Turn on'));
}

/** Downloads the copy of the plan that was kept after a conflict. It can be restored like any backup. */
function downloadCopy(key: string): void {
  // The button may outlast the stored copy, so the copy is read at the press and its absence is
  // told. The file gets "-kept" before its ending, which sets it apart from an ordinary backup.
  const plan = readStoredJson<PlanDocument>(key);
  if (plan) downloadJson(makeBackup(plan), backupFileName().replace('.json', '-kept.json'));
  else showLightToast('That copy is not there any more.');
}

function planRow(sync: AccountSync): HTMLElement {
  const { detail, keptCopyKey } = sync.status;
  const { facts } = sync;
  // The tone and the words come from the facts in two states, pending and wrong clock. In the
  // others the engine's own detail is shown, still with the tone of the state.
  const state = channelState('orvane', facts);
  // The plan may be saved while a photo still waits.
  const says = state === 'pending' || state === 'wrong-clock' ? channelStateWords(state, facts) : detail;
  return explainedRow(
    sync.email ?? '',
    [
      syncLine(channelTone(state), says),
      keptCopyKey && makeDiv('', 'Another device changed things at the same time. A copy of yours was kept.'),
    ],
    keptCopyKey && makeButton('mini-btn', () => downloadCopy(keptCopyKey), 'Download copy'),
  );
}

/** The card with the sync state of the plan and the ways to sign in. */
export function securityCard(sync: AccountSync): HTMLElement {
  // The facts are read here once and handed to the rows. Callbacks keep this reading, so a row
  // shows a later change only when the card is drawn again.
  const drawing: Drawing = { sync, facts: signInFacts(sync) };
  return settingsCard(
    configSectionHead('Your account'),
    planRow(sync),
    signInMethods(drawing),
    twoStepRow(drawing),
  );
}
