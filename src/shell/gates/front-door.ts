import {
  comesWithSession,
  completeSession,
  type Session,
  sessionKey,
  storedSession,
} from '#cloud/account/session.ts';
import { SignInWays } from '#cloud/account/sign-in-ways.ts';
import { backendSettings } from '#cloud/backend-settings.ts';
import { writeStoredJson } from '#foundation/device-storage.ts';
import { returnToShareAfterSignIn } from '#shell/after-sign-in.ts';
import { appElement, showCard } from './gate-page.ts';
import { signInCard } from './sign-in-card.ts';
import { termsChecking } from './terms-card.ts';

/** Continues with a new session once the application has loaded. */
interface SessionKeeper {
  signedIn(session: Session): Promise<void>;
}

let takeOver: (keeper: SessionKeeper) => void = () => {};
const keeper = new Promise<SessionKeeper>((resolve) => {
  takeOver = resolve;
});

/** Signs a person in while the application is still loading. The application then continues with the session. */
class EarlyAccount extends SignInWays {
  readonly email = undefined;

  async signedIn(session: Session): Promise<void> {
    // The session is stored at once, so that reloading the page doesn't require another sign-in.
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

/** Whether a person has to sign in before anything else can be shown. */
export function nobodyIsIn(): boolean {
  return !backendSettings() || !storedSession();
}

/** Shows the sign-in card before the application has loaded, if the person has to sign in. */
export function openFrontDoor(): void {
  if (!nobodyIsIn() || comesWithSession()) return;
  put(signInCard(new EarlyAccount()));
  returnToShareAfterSignIn();
}

/** Shows a card with a waiting message, unless there is already another card. */
export function askToWait(): void {
  if (!card) put(termsChecking());
}

/** The card that is already on the page: the sign-in card with everything typed in it, or the waiting message. */
export function cardAtDoor(): HTMLElement | undefined {
  return card?.isConnected ? card : undefined;
}

/**
 * Hands over to the application once it has loaded. It continues with the session from the sign-in card, if there is
 * one.
 */
export function letInFromDoor(application: SessionKeeper): void {
  isOpen = true;
  takeOver(application);
}
