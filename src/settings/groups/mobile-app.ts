/*
 * Explains how to get the application on a phone or in a window of its own, and tells whether the
 * installed Android app is current. The Android card is returned at once and filled in when both
 * the newest version and the installed one are known. What is known of the newest version is kept
 * in the module, so that a later drawing can start with it. The cards that appear depend on
 * whether the server has the Android part and whether the page runs inside the phone app.
 */
import './mobile-app.css';
import {
  appDownloadUrl,
  type InstalledApp,
  installAppUpdate,
  installedAppInfo,
  type PublishedApp,
  publishedApp,
} from '#device/app-update.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import { buildElement, type Child, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { canInstall, installPage, runsInstalled } from '#settings/install-prompt.ts';
import { explainedRow, settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';

/**
 * Five minutes, which is 300,000 milliseconds. A drawing within that time gets the same promise
 * and sends no new request.
 */
const askedAnewAfterMs = 5 * 60_000;

/**
 * This keeps the promise and not its result, so that calls made while the request is still running
 * share it.
 */
let latest: { readonly askedAt: number; readonly app: Promise<PublishedApp | undefined> } | undefined;
/**
 * The settled answer, which a new card can show without waiting. It is undefined before the first
 * answer and after a failed one.
 */
let lastKnown: PublishedApp | undefined;

/** The newest version of the phone app. The answer is cached for some minutes, unless the request has failed. */
function latestApp(): Promise<PublishedApp | undefined> {
  // The age is counted from the moment of asking, not from the answer.
  if (latest && Date.now() - latest.askedAt < askedAnewAfterMs) return latest.app;
  // A failure becomes undefined here, so the promise doesn't reject and callers treat it as an
  // unknown version.
  const app = publishedApp().catch(() => undefined);
  const question = { askedAt: Date.now(), app };
  latest = question;
  void app.then((found) => {
    lastKnown = found;
    // A slow request can fail after a newer one has taken its place. If the first is asked at
    // minute 0 and fails at minute 6, and a second was asked at minute 5, the comparison keeps the
    // second in the cache.
    if (!found && latest === question) latest = undefined;
  });
  return app;
}

/**
 * This is for display: "abcdef0123" becomes "abcdef0". Versions are compared by their full
 * commits.
 */
const shortCommit = (commit: string) => commit.slice(0, 7);

function describeApp({ commit, builtAt }: PublishedApp): string {
  // A `builtAt` that isn't a string is turned into an invalid date, just like a string that can't
  // be read. In both cases `day` stays empty and the text names the commit alone.
  const built = new Date(typeof builtAt === 'string' ? builtAt : Number.NaN);
  const day = Number.isNaN(built.getTime())
    ? ''
    : built.toLocaleDateString(undefined, { month: 'short', day: 'numeric', year: 'numeric' });
  return ['Latest build ' + shortCommit(commit), day].filter(Boolean).join(' · ');
}

function copyLinkButton(): HTMLElement {
  const button = makeButton(
    'mini-btn',
    async () => {
      try {
        await navigator.clipboard.writeText(appDownloadUrl);
        // This line is reached only after the clipboard has taken the link, because a refused
        // write throws.
        button.textContent = 'Link copied';
      } catch {
        // The button doesn't change. The person can still copy the link from the download button.
      }
    },
    'Copy link',
  );
  return button;
}

/** The update button, or "Up to date". Null if the newest version is unknown. */
function updateAction({ apkCommit }: InstalledApp, newest: PublishedApp | undefined): Child {
  // An installed app that doesn't give its commit can't be compared either, so nothing is claimed
  // and no update is offered.
  if (!newest || !apkCommit) return null;
  // The commits don't tell which version is older, so any difference leads to the update button.
  if (newest.commit === apkCommit) return 'Up to date';
  return makeButton('mini-btn is-main', () => void installAppUpdate(), 'Update');
}

function androidCard(): HTMLElement {
  // When the person returns to the section, the last known version stands here while the question
  // is asked again. The status role lets screen readers announce the text that replaces it.
  const status = makeDiv('', lastKnown ? describeApp(lastKnown) : 'Checking for the latest build…');
  status.role = 'status';
  const download = buildElement(
    'a',
    { class: 'mini-btn gs-link', href: appDownloadUrl, download: 'orvane.apk' },
    'Download for Android',
  );
  const actions = makeDiv('gs-actions', copyLinkButton(), download);
  // The card doesn't wait for these answers. It is returned first, and its elements are filled in
  // afterwards.
  void Promise.all([latestApp(), installedAppInfo()]).then(([newest, installed]) => {
    // An app without a commit is described as "This app build", since the word is shorter than
    // seven letters and isn't cut.
    const own = installed && `This app ${shortCommit(installed.apkCommit || 'build')}`;
    setChildren(
      status,
      makeDiv('', newest ? describeApp(newest) : 'Couldn’t check for the latest build'),
      own && makeDiv('', own),
    );
    // In the installed app, the update action takes the place of the buttons for copying and
    // downloading. Elsewhere they stay.
    if (installed) setChildren(actions, updateAction(installed, newest));
  });
  return settingsCard(explainedRow('Android', status, actions));
}

function stepList(...steps: string[]): HTMLElement {
  return buildElement(
    'ol',
    { class: 'gs-steps' },
    steps.map((step) => buildElement('li', null, step)),
  );
}

function androidSteps(): HTMLElement {
  return settingsCard(
    explainedRow('Set up Android', null, null),
    stepList(
      'On your phone, open this page and press Download for Android — or Copy link and send it to your phone.',
      'Open the downloaded file. When Android asks, allow installs from your browser, then Install.',
      'If Play Protect says the app is blocked, tap More details › Install anyway.',
      'Open Orvane and sign in.',
      'Global Settings › Notifications › Reminders › Notifications on this device › On.',
      'Android Settings › Apps › Orvane › Battery › Unrestricted. Without this, reminders can arrive late.',
      'Updates arrive by themselves. When the app itself needs one, it asks; tap Update.',
    ),
  );
}

function chromeCard(): HTMLElement {
  const status = makeDiv('', runsInstalled() && 'Installed');
  status.role = 'status';
  const install = makeButton(
    'mini-btn',
    async () => {
      // If the page wasn't installed, the button remains for another try.
      if (!(await installPage())) return;
      status.textContent = 'Installed';
      install.remove();
    },
    'Install',
  );
  // The button depends on what the browser can do right now, but the steps are shown in any case.
  return settingsCard(
    explainedRow('Chrome app', status, canInstall() && install),
    stepList(
      `Open ${buildConfig.appOrigin} in Chrome, on a computer or an Android phone.`,
      'Computer: Chrome menu ⋮ › Cast, save and share › Install page as app. Phone: ⋮ › Add to Home screen › Install.',
      'Orvane opens in its own window, from your dock, Start menu or home screen.',
      'Notifications are trickier this way: allow them when Chrome asks, turn on Global Settings › Notifications › Reminders › Notifications on this device, and allow Chrome in your computer’s notification settings. Reminders only arrive while Chrome is running' +
        (hasServerPart('apk') ? '; for reminders you can count on, use the Android app.' : '.'),
    ),
  );
}

function iphoneCard(): HTMLElement {
  return settingsCard(
    explainedRow('iPhone', 'The App Store app is coming. Until then, add Orvane to your Home Screen:', null),
    stepList(
      `Open ${buildConfig.appOrigin} in Safari and sign in.`,
      'Tap Share (the square with an arrow; on newer iPhones it’s under ⋯), then Add to Home Screen.',
      'Leave Open as Web App on and tap Add.',
      'Open Orvane from the new Home Screen icon, not from Safari.',
      'For reminders: Global Settings › Notifications › Reminders › Notifications on this device › On, then Allow. Needs iOS 16.4 or later.',
    ),
  );
}

/** How to get the application on a phone, and in a window of its own. */
export const mobileAppGroup: SettingsGroup = {
  id: 'mobileapp',
  section: 'mobile',
  label: 'Mobile app',
  // Without the Android part, the body has just the Chrome and iPhone cards in a browser, and the
  // summary names the same two.
  summary: () => (hasServerPart('apk') ? 'Android and Chrome' : 'Chrome and iPhone'),
  // Inside the phone app, the steps for setting up are left out, and what remains is the Android
  // card with its update action.
  body: () => [
    hasServerPart('apk') && androidCard(),
    !isNativeApp() && [hasServerPart('apk') && androidSteps(), chromeCard(), iphoneCard()],
  ],
};
