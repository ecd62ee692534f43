import { buildConfig, isDevBuild } from '#foundation/build-settings.ts';
import { downloadJson } from '#foundation/ui/download.ts';
import { backupFileName, makeBackup, secretSettings, withoutSecrets } from '#plan/backup/backup.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';

// For the developers of the application: the development copy opens the live application in a separate window, which
// sends the plan of the account that is signed in there. Nothing is ever changed on the live side.

const messageKind = 'orvane-copy-to-dev';
const requestHash = '#copy-to-dev';
const patienceMs = 90_000;
const closingMs = 300;

interface CopyMessage {
  kind: typeof messageKind;
  email: string;
  data: PlanDocument;
}

function isCopyMessage(value: unknown): value is CopyMessage {
  return (
    typeof value === 'object' &&
    value !== null &&
    'kind' in value &&
    value.kind === messageKind &&
    'data' in value
  );
}

let signedInEmail: () => string | undefined = () => undefined;

/** Sets the function that returns the e-mail address of the account on the development side. */
export function setCopyEmailSource(source: () => string | undefined): void {
  signedInEmail = source;
}

/**
 * Requests the person's plan from the live application, and replaces the plan here. `report` is called with the result.
 */
export function copyFromLive(store: PlanStore, report: (message: string) => void): void {
  const email = signedInEmail()?.toLowerCase();
  if (!email) {
    report('Sign in to dev first, then copy.');
    return;
  }
  const address = `${buildConfig.appOrigin}/${requestHash}?for=${encodeURIComponent(email)}`;
  if (!window.open(address, 'orvane-copy', 'width=520,height=640')) {
    report('The popup was blocked. Allow popups for this site and try again.');
    return;
  }

  const stopWaiting = () => {
    clearTimeout(timer);
    window.removeEventListener('message', receive);
  };
  const timer = setTimeout(() => {
    stopWaiting();
    const { host } = new URL(buildConfig.appOrigin);
    report(`Live did not answer. Make sure you are signed in on ${host}, then try again.`);
  }, patienceMs);
  const receive = ({ origin, data: message }: MessageEvent<unknown>) => {
    if (origin !== buildConfig.appOrigin || !isCopyMessage(message)) return;
    stopWaiting();
    if (String(message.email).toLowerCase() !== email) {
      report(`Live sent ${message.email}'s data, not yours (${email}). Nothing was copied.`);
      return;
    }
    const fileName = downloadJson(
      makeBackup(store.data),
      backupFileName().replace('.json', '-dev-before-copy.json'),
    );
    const plan = upgradePlan(withoutSecrets(message.data));
    delete plan.settings.experimental;
    const own = Object.entries(store.data.settings).filter(([key]) => secretSettings.includes(key));
    Object.assign(plan.settings, Object.fromEntries(own));
    store.replaceAll(plan);
    report(`Copied your live data into dev. Your old dev data was saved as ${fileName}.`);
  };
  window.addEventListener('message', receive);
}

/** What the live side needs to know about the account. */
interface SignedInAccount {
  readonly email?: string | undefined;
  readonly status: { readonly state: string };
}

let answered = false;

/** Sends the plan to the development copy that opened this window, after the account has synced. */
export function answerCopyToDev(store: PlanStore, account: SignedInAccount): void {
  const email = account.email?.toLowerCase() ?? '';
  const opener: Window | null = window.opener;
  if (answered || isDevBuild() || !opener || !location.hash.startsWith(requestHash)) return;
  if (account.status.state !== 'synced' || !buildConfig.testerEmails.includes(email)) return;
  answered = true;

  const [, query] = location.hash.split('?', 2);
  const requested = new URLSearchParams(query).get('for')?.toLowerCase();
  if (requested !== email) {
    document.title = 'Not copied';
    const wanted = requested || 'no account';
    document.body.replaceChildren(
      `Live is signed in as ${email}, but dev asked for ${wanted}. Nothing was copied.`,
    );
    return;
  }
  const data = JSON.parse(JSON.stringify(withoutSecrets(store.data)));
  const message: CopyMessage = { kind: messageKind, email, data };
  opener.postMessage(message, buildConfig.devOrigin);
  document.title = 'Copied to dev';
  setTimeout(() => window.close(), closingMs);
}
