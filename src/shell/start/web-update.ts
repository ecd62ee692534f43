import { buildConfig } from '#foundation/build-settings.ts';
import { isLoadingInVain } from '#foundation/load-patiently.ts';
import { loadBuild, newerBuild } from '#foundation/newer-build.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { typingInProgress } from '#shell/typing.ts';

const checkEveryMs = 15 * 60_000;
const idleAfterMs = 60_000;

/**
 * Regularly checks for a newer build, and loads it while the person isn't using the page. `beforeReload` saves
 * everything first.
 */
export function watchForNewBuild(beforeReload: () => Promise<void>): void {
  // There is no build during development, and the phone app updates its pages itself.
  if (!buildConfig.builtAt || isNativeApp()) return;
  let lastActive = Date.now();
  let due: string | undefined;
  for (const event of ['pointerdown', 'keydown', 'wheel', 'touchmove']) {
    addEventListener(event, () => (lastActive = Date.now()), { passive: true, capture: true });
  }

  const isAtWork = () =>
    typingInProgress() ||
    // If the person is waiting for code that is no longer on the server, only the new build can help.
    (!isLoadingInVain() &&
      document.visibilityState === 'visible' &&
      document.hasFocus() &&
      Date.now() - lastActive < idleAfterMs);
  const reloadIfIdle = async () => {
    if (!due || isAtWork()) return;
    await beforeReload();
    if (isAtWork()) return;
    loadBuild(due);
  };
  const look = async () => {
    due = (await newerBuild()) ?? due;
  };
  addEventListener('vite:preloadError', async () => {
    if (!due) await look();
    await reloadIfIdle();
  });
  setInterval(look, checkEveryMs);
  setInterval(reloadIfIdle, idleAfterMs);
}
