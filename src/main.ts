import { isDemoHost } from '#foundation/build-settings.ts';
import { loadPatiently } from '#foundation/load-patiently.ts';
import { loadBuild, newerBuild } from '#foundation/newer-build.ts';
import { askToWait, openFrontDoor } from '#shell/gates/front-door.ts';
import { captureConnectAsk } from '#shell/start/connect-ask.ts';
import { tellLoadTrouble } from '#shell/start/load-trouble.ts';
import { ensureFirstTouch } from '#shell/usage/first-touch.ts';

/** So long the page may be empty, which it hardly ever is where it was open before. */
const patienceMs = 3_000;

async function loadApplication() {
  try {
    return await import('./application.ts');
  } catch (error) {
    // Another build may have taken the place of this one on the server.
    const newer = await newerBuild();
    if (newer) loadBuild(newer);
    throw error;
  }
}

// All that is imported here comes before anything is to be seen, also on the worst line: the build holds it to a size.

if (!isDemoHost()) {
  // Told by the address and the way here, which signing in with Google leaves behind.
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
