import { buildConfig } from '#foundation/build-settings.ts';
import { phonePlugin } from '#foundation/phone-app.ts';
import { afterNextToast, choicesToast, showPlainToast } from '#foundation/ui/toasts.ts';

/** What the installed phone app reports about itself. */
export interface InstalledApp {
  /** The commit that it was built from. */
  apkCommit?: string | undefined;
  nativeLevel?: number | string | undefined;
}

/**
 * The phone app's plug-in for updates. The web page in it updates itself, but the app around it has to be installed
 * again.
 */
interface AppUpdatePlugin {
  /** Reports that this build of the web page has started successfully. */
  confirm(): Promise<unknown>;
  checkWeb(live: { base: string }): Promise<{ status: string }>;
  info(): Promise<InstalledApp>;
  installApk(app: { url: string }): Promise<{ status: string }>;
}

const apkBucket = `${buildConfig.backendUrl}/storage/v1/object/public/apk`;

/** Where the phone app can be downloaded. */
export const appDownloadUrl = `${apkBucket}/orvane.apk`;

const publishedPatienceMs = 10_000;
const skippedKey = 'orvane.appUpdate.skipped';
const firstCheckMs = 4_000;
const checkEveryMs = 60 * 60_000;
const offerMs = 15_000;
const statusMs = 6_000;

let hasStarted = false;
let lastCheckAt = 0;
let wasOffered = false;

const updater = () => phonePlugin<AppUpdatePlugin>('AppUpdate');

/** The report of the installed phone app. Undefined in a browser. */
export async function installedAppInfo(): Promise<InstalledApp | undefined> {
  try {
    return await updater()?.info();
  } catch {
    return undefined;
  }
}

/** The phone app that can currently be downloaded. */
export interface PublishedApp {
  /** The commit that it was built from. */
  readonly commit: string;
  readonly builtAt?: unknown;
}

/** Loads the description of the phone app that can currently be downloaded. */
export async function publishedApp(): Promise<PublishedApp | undefined> {
  const answer = await fetch(`${apkBucket}/version.json?t=${Date.now()}`, {
    cache: 'no-store',
    signal: AbortSignal.timeout(publishedPatienceMs),
  });
  const app = answer.ok ? await answer.json() : undefined;
  return typeof app?.commit === 'string' ? app : undefined;
}

function skippedCommit(): string | null {
  try {
    return localStorage.getItem(skippedKey);
  } catch {
    return null;
  }
}

function skipCommit(commit: string): void {
  try {
    localStorage.setItem(skippedKey, commit);
  } catch {
    // It is offered again at the next start.
  }
}

/** Downloads the latest phone app. The system then asks the person to install it. */
export async function installAppUpdate(
  say: (text: string) => void = (text) => showPlainToast(text, statusMs),
): Promise<void> {
  const plugin = updater();
  if (!plugin) return;
  say('Downloading the update…');
  try {
    const { status } = await plugin.installApk({ url: appDownloadUrl });
    if (status === 'needs-permission') say('Allow Orvane to install apps, then tap Update again');
    else if (status === 'busy') say('Already downloading');
  } catch {
    say('Couldn’t download the update. Try again on Wi\u2011Fi.');
  }
}

/**
 * Offers a newer app, at most once per page. If the person postpones it, this version isn't offered again. Without a
 * commit, the offer disappears after a while and nothing is remembered.
 */
function offerAppUpdate(commit?: string): void {
  if (wasOffered) return;
  wasOffered = true;
  showOffer(commit);
}

function showOffer(commit: string | undefined): void {
  const later = () => {
    if (commit) skipCommit(commit);
  };
  choicesToast(
    'Update available',
    [
      { label: 'Update', run: () => void installAppUpdate() },
      { label: 'Later', run: later },
    ],
    commit ? Number.POSITIVE_INFINITY : offerMs,
    () => {
      if (commit) afterNextToast(() => showOffer(commit));
    },
  );
}

async function needsNewerApp(plugin: AppUpdatePlugin): Promise<boolean> {
  try {
    return (await plugin.checkWeb({ base: buildConfig.appOrigin })).status === 'needs-app';
  } catch {
    return false;
  }
}

/** Checks once whether there is a newer phone app, and offers it. */
async function checkForAppUpdate(): Promise<void> {
  const plugin = updater();
  if (!plugin) return;
  lastCheckAt = Date.now();
  if (await needsNewerApp(plugin)) {
    offerAppUpdate();
    return;
  }
  try {
    const [installed, published] = await Promise.all([installedAppInfo(), publishedApp()]);
    const isNewer = installed?.apkCommit && published && published.commit !== installed.apkCommit;
    if (isNewer && published.commit !== skippedCommit()) offerAppUpdate(published.commit);
  } catch {
    // Checked again when the person returns after an hour.
  }
}

/** Starts checking for newer phone apps. Does nothing in a browser. */
export function startUpdateChecks(): void {
  const plugin = updater();
  if (!plugin || hasStarted) return;
  hasStarted = true;
  requestAnimationFrame(() => {
    plugin.confirm().catch(() => {});
  });
  setTimeout(checkForAppUpdate, firstCheckMs);
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible' && Date.now() - lastCheckAt > checkEveryMs) {
      void checkForAppUpdate();
    }
  });
}
