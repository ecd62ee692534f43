import { setAccountForAccess } from '#cloud/account/account-access.ts';
import { listenForAuthDeepLink } from '#cloud/account/phone-sign-in.ts';
import { setGoogleSyncLoading } from '#cloud/google/engine-loading.ts';
import { keepOwnCalendarIn } from '#cloud/google/own-calendar-store.ts';
import { startImageStore } from '#cloud/image-store.ts';
import { openPlan, type PlanScreen } from '#cloud/open-plan.ts';
import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import type { SyncEngine } from '#cloud/sync-engine.ts';
import { registerServiceWorker } from '#device/service-worker.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { isDemoHost, isDevBuild } from '#foundation/build-settings.ts';
import { loadPatiently } from '#foundation/load-patiently.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { ignoreStrayFiles } from '#foundation/ui/file-drops.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { watchSelects } from '#foundation/ui/select-buttons.ts';
import { afterToasts, showLightToast } from '#foundation/ui/toasts.ts';
import { watchTips } from '#foundation/ui/tooltips.ts';
import { NewerPlanError, newPlan } from '#plan/upgrade/upgrade.ts';
import { AppShell } from '#shell/app-shell.ts';
import { showFocusMovedByKeys } from '#shell/focus-by-keys.ts';
import { letInFromDoor } from '#shell/gates/front-door.ts';
import { appElement } from '#shell/gates/gate-page.ts';
import {
  growFields,
  openMenusByKey,
  openTimePickerOnClick,
  scrollOverNumbers,
} from '#shell/native-fields.ts';
import { applyPreferences, followThemeHours } from '#shell/preferences.ts';
import { captureErrors } from '#shell/usage/error-capture.ts';
import { startSiteAnalytics } from '#shell/usage/site-analytics.ts';
import { startUsageEvents } from '#shell/usage/usage-events.ts';
import { trackVisualViewport } from '#shell/viewport.ts';
import { DeviceRepository } from '#store/device-repository.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { RecentDatabase } from '#store/recent-changes.ts';
import { openGoogle } from './google.ts';
import { showNewerPlanScreen, showRecoveryScreen } from './recovery-screen.ts';
import { offerReminders } from './reminders-offer.ts';
import { openSharing } from './sharing.ts';
import { askAboutTimeZone } from './time-zone-question.ts';

const zoneQuestionAfterMs = 5_000;
const nameClashMs = 4_200;
const nothingToUndoMs = 2_000;

/** Makes the plan available in the browser's console, for developers. */
function publishHandle(store: PlanStore, repo: DeviceRepository): void {
  const reload = () => location.reload();
  const reset = () => store.reset(newPlan()).then(reload);
  const wipe = () =>
    repo
      .clear()
      .then(() => store.forgetRecent())
      .then(reload);
  const handle = {
    store,
    get shares() {
      return getShareEngine();
    },
    reset,
    wipe,
  };
  Object.assign(globalThis, { orvane: handle });
}

/** Draws the first page, and keeps the screen up to date from then on. */
function showPlan(store: PlanStore, sync: SyncEngine): AppShell {
  applyPreferences(store.data.settings);
  watchSelects();
  watchTips();
  store.onNameClash = (message) => showLightToast(message, nameClashMs);
  store.onNothingToUndo = () => showLightToast('Can’t undo', nothingToUndoMs);

  keepOwnCalendarIn(store);
  const shell = new AppShell(store, appElement(), sync);
  shell.start();
  followThemeHours(store);
  return shell;
}

/** Explains why the stored plan can't be used. The plan isn't changed. */
async function showFailure(repo: DeviceRepository, error: unknown): Promise<void> {
  if (error instanceof NewerPlanError) {
    showNewerPlanScreen();
    return;
  }
  console.error(error);
  const found = await repo.load();
  const reason = error instanceof Error ? error.message : String(error);
  showRecoveryScreen(repo, reason, found.kind === 'empty' ? undefined : found.text);
}

/** Starts the application. If the plan can't be opened, a page with the reason is shown instead. */
export async function startApp(): Promise<void> {
  const phone = isNativeApp() ? import('./phone.ts') : undefined;
  trackVisualViewport();
  ignoreStrayFiles();
  openTimePickerOnClick();
  openMenusByKey();
  growFields();
  showFocusMovedByKeys();
  scrollOverNumbers();
  if (isDemoHost()) {
    const { startDemo } = await import('./demo.ts');
    startDemo();
    return;
  }

  let shell: AppShell | undefined;
  let shownPlan: string | undefined;
  const repo = new DeviceRepository();
  const screen: PlanScreen = {
    synced(store, sync) {
      const { planId } = sync.plan;
      // The next person must not see anything of the previous one's plan, even if something is being typed.
      if (shell && planId !== shownPlan) shell.startOver();
      shownPlan = planId;
      // The development copy may have opened this window.
      if (window.opener) {
        void loadPatiently(async () =>
          (await import('#cloud/developer-copy.ts')).answerCopyToDev(store, sync),
        );
      }
    },
  };
  let opened: Awaited<ReturnType<typeof openPlan>>;
  try {
    opened = await openPlan(repo, new RecentDatabase(), screen);
  } catch (error) {
    await showFailure(repo, error);
    return;
  }
  if (opened.kind === 'unreadable') {
    showRecoveryScreen(repo, opened.reason, opened.text);
    return;
  }
  const { store, sync } = opened;
  shownPlan = sync.plan.planId;
  setAccountForAccess(sync);
  // The upgraded plan is saved before anybody changes it. If that fails, the shell shows a warning.
  await opened.settle();
  try {
    shell = showPlan(store, sync);
  } catch (error) {
    store.stopSaving();
    await showFailure(repo, error);
    return;
  }
  const started = shell;
  // Only the development copy asks for the account.
  if (isDevBuild()) {
    aheadOfUse(async () => {
      const { setCopyEmailSource } = await import('#cloud/developer-copy.ts');
      setCopyEmailSource(() => sync.email);
    });
  }
  const google = aheadOfUse(() => openGoogle(started));
  const sharing = aheadOfUse(() => openSharing(store, sync));
  // This comes last, because it downloads all files that are missing for using the application without a network.
  aheadOfUse(registerServiceWorker);
  setGoogleSyncLoading(google);
  const askForZone = () => afterToasts(() => askAboutTimeZone(store));
  setTimeout(askForZone, zoneQuestionAfterMs);
  addEventListener('focus', askForZone);
  offerReminders(store);

  const photoAuth = { userId: () => sync.userId, token: () => sync.accessToken() };
  startImageStore(photoAuth, store);
  startSiteAnalytics();
  startUsageEvents(sync, isNativeApp() ? 'android' : 'web');
  captureErrors();
  listenForAuthDeepLink();
  void phone?.then(({ followOnPhone }) => followOnPhone(started));
  publishHandle(store, repo);
  sync.onSignOut = async (rest) => {
    if (phone) await (await import('#device/phone/phone-registration.ts')).forgetPhone(rest);
    else await (await import('#device/web-push.ts')).unsubscribePush(rest);
  };
  // The page that was open may be of something that the next person doesn't have.
  sync.onPlanLeft = () => moveToHash('today');
  sync.beginAnew = () => location.reload();
  sync.onCaughtUp = () =>
    void import('#device/phone/pressed-while-closed.ts').then(
      ({ claimFromPhones }) => claimFromPhones(store, sync),
      () => {},
    );
  const isFollowed = sync.start();
  letInFromDoor(sync);
  await isFollowed;
  void phone?.then(({ followAccountOnPhone }) => followAccountOnPhone(store, sync));
  void import('#device/widgets/widget-refresh.ts').then(
    ({ startWidgetRefresh }) => startWidgetRefresh(sync),
    () => {},
  );
  (await sharing().catch(() => undefined))?.start();
  // Google is compared with the plan from the account, so the account comes first. Otherwise, tasks would be created
  // twice.
  (await google())?.start();
}
