import { ChangeSignal, noteRead } from '#foundation/reads.ts';

/** What a browser offers that can install the page as an application. */
interface InstallPrompt extends Event {
  prompt(): Promise<unknown>;
  readonly userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>;
}

let kept: InstallPrompt | undefined;
const offers = new ChangeSignal();

// Browsers offer it once, soon after the page has loaded. It waits for the person to ask for it.
addEventListener('beforeinstallprompt', (event) => {
  event.preventDefault();
  kept = event as InstallPrompt;
  offers.note();
});
addEventListener('appinstalled', () => {
  kept = undefined;
});

/** Whether the page runs in a window of its own, as an installed application. */
export function runsInstalled(): boolean {
  return matchMedia('(display-mode: standalone)').matches;
}

/** Whether the browser can install the page now. */
export function canInstall(): boolean {
  noteRead(offers);
  return kept !== undefined && !runsInstalled();
}

/** Has the browser install the page, and tells whether the person agreed. */
export async function installPage(): Promise<boolean> {
  const offer = kept;
  if (!offer) return false;
  await offer.prompt();
  const isAccepted = (await offer.userChoice).outcome === 'accepted';
  if (isAccepted) kept = undefined;
  return isAccepted;
}
