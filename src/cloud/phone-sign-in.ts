import { phonePlugin } from '#foundation/phone-shell.ts';

/** The address by which signing in with Google comes back to the phone app. */
export const signInDeepLink = 'app.orvane.android://auth';

interface BrowserPlugin {
  open(page: { url: string; presentationStyle: 'fullscreen' }): Promise<unknown>;
  close(): Promise<unknown>;
}

interface AppPlugin {
  addListener(event: 'appUrlOpen', listener: (opened: { url: string }) => void): unknown;
}

/** Opens an address over the phone app. */
export async function openInAppBrowser(url: string): Promise<void> {
  const browser = phonePlugin<BrowserPlugin>('Browser');
  if (!browser) throw new Error('There is no browser inside this page.');
  await browser.open({ url, presentationStyle: 'fullscreen' });
}

let listening = false;

/** Takes the person in when they come back from signing in with Google: the page starts again with their tokens. */
export function listenForAuthDeepLink(): void {
  try {
    const app = phonePlugin<AppPlugin>('App');
    if (!app || listening) return;
    app.addListener('appUrlOpen', ({ url }) => void comeBack(url));
    listening = true;
  } catch {
    // Signing in by e-mail still works.
  }
}

async function comeBack(url: string): Promise<void> {
  if (!url.startsWith(signInDeepLink)) return;
  const tokens = url.split('#').slice(1).join('#');
  try {
    await phonePlugin<BrowserPlugin>('Browser')?.close();
  } catch {
    // The person closes it.
  }
  if (!tokens.includes('access_token')) return;
  history.replaceState(null, '', `${location.pathname}${location.search}#${tokens}`);
  location.reload();
}
