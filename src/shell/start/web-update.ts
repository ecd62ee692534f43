import { buildConfig } from '#foundation/build-settings.ts';
import { isLoadingInVain } from '#foundation/load-patiently.ts';
import { loadBuild, newerBuild } from '#foundation/newer-build.ts';
import { isNativeApp } from '#foundation/phone-shell.ts';
import { typingInProgress } from '#shell/typing.ts';

const checkEveryMs = 15 * 60_000;
const idleAfterMs = 60_000;

/**
 * Looks for a newer build from time to time, and loads it as soon as the person is not at work. What is due is done
 * first, so that nothing unsaved goes with the page.
 */
export function watchForNewBuild(beforeReload: () => Promise<void>): void {
  // While developing there is no build; the phone app brings its pages itself.
  if (!buildConfig.builtAt || isNativeApp()) return;
  let lastActive = Date.now();
  let due: string | undefined;
  for (const event of ['pointerdown', 'keydown', 'wheel', 'touchmove']) {
    addEventListener(event, () => (lastActive = Date.now()), { passive: true, capture: true });
  }

  const isAtWork = () =>
    typingInProgress() ||
    // Whoever waits for a part that the server has no more can't go on without the next build.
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
