import { afterEach, expect, test, vi } from 'vitest';

const hour = 60 * 60_000;

// The page only requests the plug-in once, so all tests share this one.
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

/** Loads the page in a phone app that was built from the commit "old", while another version can be downloaded. */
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

test('a newer app is offered until the person postpones it', async () => {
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

test('if the app is up to date, nothing is offered, and the next check is at least an hour later', async () => {
  await startInPhoneApp({ published: 'old' });
  expect(toast()).toBeUndefined();
  await vi.advanceTimersByTimeAsync(59 * 60_000);
  comeBack();
  expect(plugin.checkWeb).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(2 * 60_000);
  comeBack();
  expect(plugin.checkWeb).toHaveBeenCalledTimes(2);
});

test('if the app is too old for the page, an update is offered for a moment, and postponing it isn’t remembered', async () => {
  await startInPhoneApp({ web: 'needs-app' });
  expect(toast()).toBeDefined();
  await vi.advanceTimersByTimeAsync(15_000);
  expect([toast(), localStorage.length]).toEqual([undefined, 0]);
});

test('if the installation fails, the reason is shown', async () => {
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
