import { isDemoHost } from '#foundation/build-settings.ts';
import { openFrontDoor } from '#shell/gates/front-door.ts';
import { captureConnectAsk } from '#shell/start/connect-ask.ts';
import { loadPatiently } from '#shell/start/load-patiently.ts';
import { ensureFirstTouch } from '#shell/usage/first-touch.ts';

// All that is imported here comes before anything is to be seen, also on the worst line: the build holds it to a size.

if (!isDemoHost()) {
  // Told by the address and the way here, which signing in with Google leaves behind.
  captureConnectAsk();
  ensureFirstTouch();
  openFrontDoor();
}
void loadPatiently(() => import('./application.ts')).then(({ startApp }) => startApp());
