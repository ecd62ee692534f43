import { openInAppBrowser } from '#cloud/account/phone-sign-in.ts';
import type { AccountSync } from '#cloud/engines.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { gateBrand, googleMark } from './brand-marks.ts';
import { emailSignInSlot } from './sign-in-form.ts';
import { legalLink } from './terms-card.ts';

/** The link for signing in with Google. */
export function googleLink(
  sync: Pick<AccountSync, 'beginGoogle'>,
  address: string,
  className = 'gate-google',
  text = 'Continue with Google',
): HTMLAnchorElement {
  const label = makeSpan('', text);
  const open = (event: MouseEvent) => {
    sync.beginGoogle();
    if (!isNativeApp()) return;
    event.preventDefault();
    openInAppBrowser(address).catch(() => {
      label.textContent = 'Couldn’t open Google — try again';
    });
  };
  return buildElement('a', { class: className, href: address, onClick: open }, googleMark(), label);
}

/** The parts of the account that the card uses. */
type SignInAccount = Parameters<typeof emailSignInSlot>[0] &
  Pick<AccountSync, 'googleUrl' | 'googleEnabled' | 'beginGoogle'>;

/** The possible ways to sign in. The button for Google disappears if the backend doesn't accept Google accounts. */
function signInWays(sync: SignInAccount, address: string): HTMLElement[] {
  const google = googleLink(sync, address);
  void sync.googleEnabled().then((isOn) => {
    if (!isOn) google.remove();
  });
  return [google, emailSignInSlot(sync)];
}

/** The card for signing in. */
export function signInCard(sync: SignInAccount | undefined): HTMLElement {
  const google = sync?.googleUrl();
  return makeDiv(
    'gate-card',
    gateBrand(),
    buildElement('h1', { class: 'gate-title' }, 'Sign in'),
    buildElement('p', { class: 'gate-note gate-signed-out', role: 'status', hidden: true }),
    sync && google
      ? signInWays(sync, google)
      : buildElement('p', { class: 'gate-off' }, 'Sign-in isn’t set up in this build.'),
    buildElement(
      'p',
      { class: 'gate-legal' },
      legalLink('/privacy', 'Privacy'),
      ' · ',
      legalLink('/terms', 'Terms'),
    ),
  );
}

/**
 * Explains on the card that the account has ended the session, if that was the reason. The plan stays on the device
 * only as long as nobody else signs in, so changes that the account lacks are mentioned.
 */
export function tellSignedOut(card: HTMLElement, syncStatus: string, hasUnsynced = false): void {
  const note = card.querySelector<HTMLElement>('.gate-signed-out');
  if (!note) return;
  note.hidden = !/signed out/i.test(syncStatus);
  note.textContent = [
    'You were signed out. Sign in again — everything on this device is kept and syncs once you do.',
    ...(hasUnsynced
      ? ['Some of your changes are only here. They are lost if somebody else signs in first.']
      : []),
  ].join(' ');
}
