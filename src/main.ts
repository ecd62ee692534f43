import { isDemoHost } from '#foundation/build-settings.ts';
import { loadPatiently } from '#foundation/load-patiently.ts';
import { loadBuild, newerBuild } from '#foundation/newer-build.ts';
import { askToWait, openFrontDoor } from '#shell/gates/front-door.ts';
import { captureConnectAsk } from '#shell/start/connect-ask.ts';
import { tellLoadTrouble } from '#shell/start/load-trouble.ts';
import { ensureFirstTouch } from '#shell/usage/first-touch.ts';

/**
 * How long the page may stay empty before a waiting message appears, in milliseconds. If the page was open before, it
 * rarely takes that long.
 */
const patienceMs = 3_000;

async function loadApplication() {
  try {
    return await import('./application.ts');
  } catch (error) {
    // This build may have been replaced by a newer one on the server.
    const newer = await newerBuild();
    if (newer) loadBuild(newer);
    throw error;
  }
}

// Everything that is imported here is loaded before anything is visible, even on the slowest connection. The build
// checks the total size.

if (!isDemoHost()) {
  // These read the address and the referrer, which are lost when the person signs in with Google.
  captureConnectAsk();
  ensureFirstTouch();
  openFrontDoor();
}
tellLoadTrouble();
const waiting = setTimeout(askToWait, patienceMs);
void loadPatiently(loadApplication).then(({ startApp }) => {
  clearTimeout(waiting);
  void startApp();
});
