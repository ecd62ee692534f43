/*
 * Follows a Google sign-in on the phone from opening the browser to the reload with the tokens.
 * The phone's bridge, `location` and `history` are replaced, and the captured `appUrlOpen`
 * listener is called as the phone would call it. The order of the steps matters, because the
 * module remembers that it is listening.
 */
import { expect, test, vi } from 'vitest';
import { listenForAuthDeepLink, openInAppBrowser } from './phone-sign-in.ts';

test('the page takes over the tokens from a sign-in in the phone’s browser', async () => {
  // Without the bridge there is no browser to open, and the call after this one leaves `listening`
  // false, so a later call can still register.
  await expect(openInAppBrowser('https://x.example')).rejects.toThrow();
  listenForAuthDeepLink();

  let open = (_: { url: string }): void => {};
  const browser = { open: vi.fn(), close: vi.fn().mockRejectedValue(new Error('It is closed.')) };
  const app = { addListener: vi.fn((_, listener) => (open = listener)) };
  vi.stubGlobal('phoneBridge', {
    isNativePlatform: () => true,
    isPluginAvailable: () => true,
    registerPlugin: (name: string) => ({ Browser: browser, App: app })[name],
  });
  vi.stubGlobal('location', { pathname: '/', search: '?a', reload: vi.fn() });
  vi.stubGlobal('history', { replaceState: vi.fn() });

  await openInAppBrowser('https://x.example');
  expect(browser.open).toHaveBeenCalledWith(expect.objectContaining({ url: 'https://x.example' }));
  listenForAuthDeepLink();
  listenForAuthDeepLink();
  expect(app.addListener).toHaveBeenCalledOnce();

  const come = async (url: string) => {
    open({ url });
    // The listener doesn't wait for `comeBack`, so a timer lets the rejected `close` be caught
    // before the checks.
    await new Promise((done) => setTimeout(done));
  };
  await come('app.orvane.android://task#access_token=a');
  expect(browser.close).not.toHaveBeenCalled();
  await come('app.orvane.android://auth');
  expect(browser.close).toHaveBeenCalledOnce();
  expect(location.reload).not.toHaveBeenCalled();
  await come('app.orvane.android://auth#access_token=a&refresh_token=b');
  expect(history.replaceState).toHaveBeenCalledWith(null, '', '/?a#access_token=a&refresh_token=b');
  expect(location.reload).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
});
