import { afterEach, expect, test, vi } from 'vitest';

const hour = 60 * 60_000;

// The page gets the plug-in once, whatever the phone app then answers.
const plugin = { confirm: vi.fn(), checkWeb: vi.fn(), info: vi.fn(), installApk: vi.fn() };
let starts = 0;

let forgetPage = () => {};

afterEach(() => {
  forgetPage();
  vi.useRealTimers();
  vi.restoreAllMocks();
  localStorage.clear();
  globalThis.phoneBridge = undefined;
  for (const toast of document.querySelectorAll('.toast')) toast.remove();
});

/** A fresh page inside a phone app that was built from "old", while another app can be downloaded. */
async function startInPhoneApp({ published = 'new', web = 'fine' } = {}) {
  vi.useFakeTimers();
  plugin.confirm.mockReset().mockResolvedValue(undefined);
  plugin.checkWeb.mockReset().mockResolvedValue({ status: web });
  plugin.info.mockReset().mockResolvedValue({ apkCommit: 'old' });
  globalThis.phoneBridge = {
    isNativePlatform: () => true,
    isPluginAvailable: (name) => name === 'AppUpdate',
    registerPlugin: () => plugin,
  };
  const answer = { ok: true, json: async () => ({ commit: published }) };
  vi.spyOn(window, 'fetch').mockResolvedValue(answer as Response);
  forgetPage();
  const listen = vi.spyOn(document, 'addEventListener');
  forgetPage = () => {
    for (const [type, listener] of listen.mock.calls) document.removeEventListener(type, listener);
  };
  starts += 1;
  const page: typeof import('./app-update.ts') = await import(
    /* @vite-ignore */ `./app-update.ts?start=${starts}`
  );
  page.startUpdateChecks();
  page.startUpdateChecks();
  await vi.advanceTimersByTimeAsync(4_100);
  return page;
}

const toast = () => document.querySelector('.toast')?.textContent;
const press = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.toast button')]
    .find((each) => each.textContent === name)
    ?.click();
const comeBack = () => document.dispatchEvent(new Event('visibilitychange'));

test('a newer app is offered until it is put off, and then no more', async () => {
  await startInPhoneApp();
  expect([toast(), plugin.confirm.mock.calls.length]).toEqual(['Update availableUpdateLater', 1]);
  await vi.advanceTimersByTimeAsync(hour);
  expect(toast()).toBeDefined();
  press('Later');
  await startInPhoneApp();
  expect(toast()).toBeUndefined();
  await startInPhoneApp({ published: 'newest' });
  expect(toast()).toBeDefined();
});

test('an app that is up to date is left alone, and looked at again an hour later at most', async () => {
  await startInPhoneApp({ published: 'old' });
  expect(toast()).toBeUndefined();
  await vi.advanceTimersByTimeAsync(59 * 60_000);
  comeBack();
  expect(plugin.checkWeb).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(2 * 60_000);
  comeBack();
  expect(plugin.checkWeb).toHaveBeenCalledTimes(2);
});

test('an app too old for the page is offered in passing, and putting it off is not remembered', async () => {
  await startInPhoneApp({ web: 'needs-app' });
  expect(toast()).toBeDefined();
  await vi.advanceTimersByTimeAsync(15_000);
  expect([toast(), localStorage.length]).toEqual([undefined, 0]);
});

test('installing tells what stands in its way', async () => {
  const { installAppUpdate } = await startInPhoneApp({ published: 'old' });
  plugin.installApk.mockResolvedValue({ status: 'needs-permission' });
  const said: string[] = [];
  await installAppUpdate((text) => said.push(text));
  plugin.installApk.mockRejectedValue(new Error('offline'));
  await installAppUpdate((text) => said.push(text));
  expect(said).toEqual([
    'Downloading the update…',
    'Allow Orvane to install apps, then tap Update again',
    'Downloading the update…',
    'Couldn’t download the update. Try again on Wi\u2011Fi.',
  ]);
});
