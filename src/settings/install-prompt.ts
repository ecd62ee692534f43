import { Trigger, track } from '#foundation/signals.ts';

/** The event with which a browser offers to install the page as an application. */
interface InstallPrompt extends Event {
  prompt(): Promise<unknown>;
  readonly userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>;
}

let kept: InstallPrompt | undefined;
const offers = new Trigger();

// Browsers fire this event once, soon after the page has loaded. It is stored until the person presses "Install".
addEventListener('beforeinstallprompt', (event) => {
  event.preventDefault();
  kept = event as InstallPrompt;
  offers.note();
});
addEventListener('appinstalled', () => {
  kept = undefined;
});

/** Whether the page runs as an installed application, in its own window. */
export function runsInstalled(): boolean {
  return matchMedia('(display-mode: standalone)').matches;
}

/** Whether the browser can install the page now. */
export function canInstall(): boolean {
  track(offers);
  return kept !== undefined && !runsInstalled();
}

/** Asks the browser to install the page. Resolves to whether the person has agreed. */
export async function installPage(): Promise<boolean> {
  const offer = kept;
  if (!offer) return false;
  await offer.prompt();
  const isAccepted = (await offer.userChoice).outcome === 'accepted';
  if (isAccepted) kept = undefined;
  return isAccepted;
}
