import { buildConfig } from '#foundation/build-settings.ts';
import {
  googleScopes,
  missingGoogleScopes,
  NeedsConsentError,
  ScopeError,
} from '#plan/calendar/google-access.ts';
import type { GoogleGrant } from './server-sign-in.ts';

/** The functions of Google's sign-in script that are used here. */
interface GoogleSignIn {
  initTokenClient(options: {
    client_id: string;
    scope: string;
    callback(answer: Partial<GoogleGrant> & { error?: string; error_description?: string }): void;
    error_callback(error: { type?: string; message?: string }): void;
  }): { requestAccessToken(options: { prompt: string }): void };
  revoke(token: string): void;
}

declare global {
  var google: { accounts?: { oauth2?: GoogleSignIn } } | undefined;
}

const signIn = () => globalThis.google?.accounts?.oauth2;

let loading: Promise<void> | undefined;

/**
 * Loads the script once. A failure is remembered as well, because whatever blocks the script does so until the page is
 * reloaded.
 */
function loadScript(): Promise<void> {
  loading ??= new Promise((done, fail) => {
    const script = document.createElement('script');
    script.src = buildConfig.services.googleSignIn;
    script.async = true;
    script.onload = () => done();
    script.onerror = () =>
      fail(new Error("Couldn't load Google's sign-in script. Check the network, or an ad blocker."));
    document.head.append(script);
  });
  return loading;
}

/** Lets Google ask the person for access. Used if the application's server has no part for Google. */
export async function askGoogleInPage(clientId: string): Promise<GoogleGrant> {
  if (!signIn()) await loadScript();
  const google = signIn();
  if (!google) throw new Error('Google sign-in loaded but did not initialise.');
  return new Promise((done, fail) => {
    const client = google.initTokenClient({
      client_id: clientId,
      scope: googleScopes.join(' '),
      callback({ access_token, expires_in, scope, error, error_description }) {
        const missing = missingGoogleScopes(scope);
        if (error || !access_token) {
          fail(new Error(error_description || error || 'Google declined the request.'));
        } else if (missing.length) fail(new ScopeError(missing));
        else done({ access_token, expires_in });
      },
      error_callback({ type, message }) {
        const blocked = type === 'popup_failed_to_open';
        const text = blocked ? 'Google needs you to connect again — press Reconnect.' : message;
        fail(new NeedsConsentError(text || undefined));
      },
    });
    client.requestAccessToken({ prompt: '' });
  });
}

/** Ends the access at Google if its script is loaded. */
export function revokeInPage(token: string): void {
  signIn()?.revoke(token);
}
