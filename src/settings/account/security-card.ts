import type { AccountSync } from '#cloud/engines.ts';
import { readStoredJson } from '#foundation/device-storage.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { downloadJson } from '#foundation/ui/download.ts';
import { type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { backupFileName, makeBackup } from '#plan/backup/backup.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { channelState, channelTone } from '#plan/sync/sync-facts.ts';
import { explainedRow, settingsCard } from '#settings/settings-card.ts';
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

const waiting = '…';

function googleRow({ sync, facts: { methods, googleEnabled } }: Drawing): Child {
  if (methods === null) return undefined;
  if (!methods) return explainedRow('Google', waiting, undefined);
  if (methods.google) return explainedRow('Google', 'Linked', undefined);
  const address = sync.googleUrl();
  if (!address || !googleEnabled) return undefined;
  const link = googleLink(sync, address, 'mini-btn acc-google', 'Link Google');
  link.addEventListener('click', leaveToSignIn);
  const { email, refusedGoogle } = sync;
  const about = refusedGoogle
    ? `Nothing was linked: you chose ${refusedGoogle} at Google, and this account is ${email}. Choose the Google account with the same address.`
    : `Not linked. Use the Google account for ${email ?? 'this email'}.`;
  return explainedRow('Google', about, link);
}

function passwordRow({ sync, facts: { methods, passwordTrouble } }: Drawing): Child {
  const note = (password: boolean) =>
    methods && noteSignInFacts({ methods: { ...methods, password }, passwordTrouble: undefined });
  const remove = () =>
    sync.removePassword().then(
      () => note(false),
      () => noteSignInFacts({ passwordTrouble: 'Couldn’t remove the password. Try again in a minute.' }),
    );
  const isMissing = methods?.password === false;
  const row = explainedRow(
    'Password',
    methods ? (passwordTrouble ?? (isMissing ? 'Not set' : 'Set')) : methods === undefined && waiting,
    makeDiv(
      'gs-actions',
      methods?.password &&
        methods.google &&
        confirmButton({
          label: 'Remove password',
          confirm: 'Google only from now on',
          onConfirm: () => void remove(),
        }),
      makeButton(
        'mini-btn',
        () => openChangePassword(sync, () => note(true)),
        isMissing ? 'Add password' : 'Change password',
      ),
    ),
  );
  row.dataset.record = 'setting:password';
  return row;
}

function twoStepRow({ sync, facts: { twoStep } }: Drawing): Child {
  const name = 'Two-step sign-in';
  if (twoStep === undefined) return explainedRow(name, waiting, undefined);
  if (twoStep === null) return explainedRow(name, 'Can’t check right now', undefined);
  const turnOn = () => void openTurnOnTwoStep(sync, () => noteSignInFacts({ twoStep: true }));
  const turnOff = () => openTurnOffTwoStep(sync, () => noteSignInFacts({ twoStep: false }));
  return explainedRow(
    name,
    twoStep ? 'On: an authenticator app' : 'Off. An authenticator app on your phone keeps others out.',
    makeButton('mini-btn', twoStep ? turnOff : turnOn, twoStep ? 'Turn off' : 'Turn on'),
  );
}

/** Downloads the copy of the plan that was kept after a conflict. It can be restored like any backup. */
function downloadCopy(key: string): void {
  const plan = readStoredJson<PlanDocument>(key);
  if (plan) downloadJson(makeBackup(plan), backupFileName().replace('.json', '-kept.json'));
  else showLightToast('That copy is not there any more.');
}

function planRow(sync: AccountSync): HTMLElement {
  const { detail, keptCopyKey } = sync.status;
  return explainedRow(
    'Your plan',
    [
      syncLine(channelTone(channelState('orvane', sync.facts)), detail),
      keptCopyKey && makeDiv('', 'Another device changed things at the same time. A copy of yours was kept.'),
    ],
    keptCopyKey && makeButton('mini-btn', () => downloadCopy(keptCopyKey), 'Download copy'),
  );
}

/** The card with the sync state of the plan and the ways to sign in. */
export function securityCard(sync: AccountSync): HTMLElement {
  const drawing: Drawing = { sync, facts: signInFacts(sync) };
  return settingsCard(planRow(sync), googleRow(drawing), passwordRow(drawing), twoStepRow(drawing));
}
