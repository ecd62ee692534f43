import { buildConfig } from '#foundation/build-settings.ts';
import { readSessionJson, writeSessionJson } from '#foundation/device-storage.ts';
import { isNativeApp } from '#foundation/phone-shell.ts';
import { typingInProgress } from '#shell/typing.ts';

const checkEveryMs = 15 * 60_000;
const idleAfterMs = 60_000;
/** The build for which this tab was last loaded anew: a cache that still holds the old one must not make a loop. */
const triedKey = 'orvane.triedBuild';

/** The time of the server's build when it is newer than the one that runs. */
async function newerBuild(): Promise<string | undefined> {
  try {
    const answer = await fetch('/build.json', { cache: 'no-store' });
    const { builtAt } = (await answer.json()) as { builtAt?: unknown };
    const isNew = typeof builtAt === 'string' && builtAt > buildConfig.builtAt;
    return isNew && builtAt !== readSessionJson(triedKey) ? builtAt : undefined;
  } catch {
    return undefined;
  }
}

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
    (document.visibilityState === 'visible' && document.hasFocus() && Date.now() - lastActive < idleAfterMs);
  const reloadIfIdle = async () => {
    if (!due || isAtWork()) return;
    await beforeReload();
    if (isAtWork()) return;
    writeSessionJson(triedKey, due);
    location.reload();
  };
  setInterval(async () => {
    due = (await newerBuild()) ?? due;
  }, checkEveryMs);
  setInterval(reloadIfIdle, idleAfterMs);
}
