import { phonePlugin } from '#foundation/phone-app.ts';

/** The address with which Google's sign-in returns to the phone app. */
export const signInDeepLink = 'app.orvane.android://auth';

interface BrowserPlugin {
  open(page: { url: string; presentationStyle: 'fullscreen' }): Promise<unknown>;
  close(): Promise<unknown>;
}

interface AppPlugin {
  addListener(event: 'appUrlOpen', listener: (opened: { url: string }) => void): unknown;
}

/** Opens an address in a browser window above the phone app. */
export async function openInAppBrowser(url: string): Promise<void> {
  const browser = phonePlugin<BrowserPlugin>('Browser');
  if (!browser) throw new Error('There is no browser inside this page.');
  await browser.open({ url, presentationStyle: 'fullscreen' });
}

let listening = false;

/** Handles the return from signing in with Google: the page reloads with the tokens. */
export function listenForAuthDeepLink(): void {
  try {
    const app = phonePlugin<AppPlugin>('App');
    if (!app || listening) return;
    app.addListener('appUrlOpen', ({ url }) => void comeBack(url));
    listening = true;
  } catch {
    // Without this plug-in, people can still sign in by e-mail.
  }
}

async function comeBack(url: string): Promise<void> {
  if (!url.startsWith(signInDeepLink)) return;
  const tokens = url.split('#').slice(1).join('#');
  try {
    await phonePlugin<BrowserPlugin>('Browser')?.close();
  } catch {
    // The browser window couldn't be closed, so the person has to close it.
  }
  if (!tokens.includes('access_token')) return;
  history.replaceState(null, '', `${location.pathname}${location.search}#${tokens}`);
  location.reload();
}
