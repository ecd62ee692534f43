import { buildConfig } from '#foundation/build-settings.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import type { ShellCore } from '#shell/shell-core.ts';

const consentMs = 9_000;

/** Creates the sync with Google. Undefined if the build has no access to Google. */
export async function openGoogle(shell: ShellCore): Promise<{ start(): void } | undefined> {
  if (!buildConfig.googleClientId) return undefined;
  const { makeGoogleSync } = await import('#cloud/google/sync-engine.ts');
  const google = makeGoogleSync(shell.store);
  google.onConsentNeeded = (message) => showPlainToast(message, consentMs);
  google.catchUp = async () => shell.sync?.run();
  shell.google = google;
  return google;
}
