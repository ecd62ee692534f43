import { backendSettings } from '#cloud/backend-settings.ts';
import {
  comesWithSession,
  completeSession,
  type Session,
  sessionKey,
  storedSession,
} from '#cloud/session.ts';
import { SignInWays } from '#cloud/sign-in-ways.ts';
import { writeStoredJson } from '#foundation/device-storage.ts';
import { returnToShareAfterSignIn } from '#shell/after-sign-in.ts';
import { appElement, showCard } from './gate-page.ts';
import { signInCard } from './sign-in-card.ts';
import { termsChecking } from './terms-card.ts';

/** What goes on with a session once the application is there. */
interface SessionKeeper {
  signedIn(session: Session): Promise<void>;
}

let takeOver: (keeper: SessionKeeper) => void = () => {};
const keeper = new Promise<SessionKeeper>((resolve) => {
  takeOver = resolve;
});

/** Signs somebody in while the application still loads, which goes on from there. */
class EarlyAccount extends SignInWays {
  readonly email = undefined;

  async signedIn(session: Session): Promise<void> {
    // Kept at once: whoever loads the page anew in the meantime does not have to sign in again.
    const complete = completeSession(session);
    if (complete) {
      writeStoredJson(sessionKey, complete);
      if (!isOpen) put(termsChecking());
    }
    await (await keeper).signedIn(session);
  }
}

let isOpen = false;
let card: HTMLElement | undefined;

function put(next: HTMLElement): void {
  card = next;
  showCard(appElement(), next);
}

/** Whether somebody has to sign in before there is anything else to see. */
export function nobodyIsIn(): boolean {
  return !backendSettings() || !storedSession();
}

/** Shows the sign-in card ahead of the application to whoever has to sign in anyway. */
export function openFrontDoor(): void {
  if (!nobodyIsIn() || comesWithSession()) return;
  put(signInCard(new EarlyAccount()));
  returnToShareAfterSignIn();
}

/** Asks whoever has nothing to see yet to wait. */
export function askToWait(): void {
  if (!card) put(termsChecking());
}

/** The card that stands already: that of signing in, with all that was typed there, or the one that asks to wait. */
export function cardAtDoor(): HTMLElement | undefined {
  return card?.isConnected ? card : undefined;
}

/** Goes on with whoever signs in, or has already, on the card that stood before the application was there. */
export function letInFromDoor(application: SessionKeeper): void {
  isOpen = true;
  takeOver(application);
}
