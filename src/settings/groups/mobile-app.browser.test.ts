/*
 * Opens the mobile settings as the phone app would, with a stubbed bridge and a stubbed `fetch`,
 * and compares the text of the Android row. The order of the cases matters: the failed check comes
 * first, and the second case passes only if that failure wasn't cached.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openRoomPage } from '#kit/room-page.ts';
import { makeStore } from '#kit/stores.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';

registerPages({ settings: renderSettingsPage });

const info = vi.fn(async () => ({ apkCommit: 'abcdef0123' }));

function answerWith(answer: () => Promise<Response>): void {
  vi.stubGlobal('fetch', answer);
}

afterEach(() => vi.unstubAllGlobals());

/**
 * The text of the nested elements is joined without spaces, which is why the expected strings
 * below run together.
 */
const android = () => document.querySelector('.sw-row')?.textContent;

test('the phone app says that it is up to date only if the newest version is known', async () => {
  vi.stubGlobal('phoneBridge', {
    isNativePlatform: () => true,
    isPluginAvailable: (name: string) => name === 'AppUpdate',
    registerPlugin: () => ({ info }),
  });
  const page = openRoomPage(makeStore(), 'settings', 'about');
  const builds = [
    [
      async () => new Response('{', { status: 200 }),
      'AndroidCouldn’t check for the latest buildThis app abcdef0',
    ],
    [
      async () => Response.json({ commit: '9876543210' }),
      'AndroidLatest build 9876543This app abcdef0Update',
    ],
  ] as const;
  for (const [answer, says] of builds) {
    answerWith(answer);
    page.go('settings', 'mobile');
    await vi.waitFor(() => expect(android()).toBe(says));
  }
  // Now the installed app has the same commit as the newest version. Coming back to the section
  // asks the app again, while the newest version can still come from the cache.
  info.mockResolvedValue({ apkCommit: '9876543210' });
  page.go('settings', 'about');
  page.go('settings', 'mobile');
  await vi.waitFor(() => expect(android()).toMatch(/Up to date$/));
});
