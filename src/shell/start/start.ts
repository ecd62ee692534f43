import { setAccountForAccess } from '#cloud/account-access.ts';
import { answerCopyToDev, setCopyEmailSource } from '#cloud/developer-copy.ts';
import { type OpenPlan, openPlan } from '#cloud/open-plan.ts';
import { listenForAuthDeepLink } from '#cloud/phone-sign-in.ts';
import { SharedRepository, whileNoTabSaves } from '#cloud/tabs.ts';
import { isDemoHost } from '#foundation/build-settings.ts';
import { isNativeApp } from '#foundation/phone-shell.ts';
import { watchSelects } from '#foundation/ui/select-buttons.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { emptyPlan } from '#plan/document/empty-plan.ts';
import { AppShell, appElement } from '#shell/app-shell.ts';
import { applyPreferences, followThemeHours } from '#shell/preferences.ts';
import { drawBetweenFields } from '#shell/typing.ts';
import { captureErrors } from '#shell/usage/error-capture.ts';
import { ensureFirstTouch } from '#shell/usage/first-touch.ts';
import { startSiteAnalytics } from '#shell/usage/site-analytics.ts';
import { startUsageEvents } from '#shell/usage/usage-events.ts';
import { openTimePickerOnClick, trackVisualViewport } from '#shell/viewport.ts';
import { DeviceRepository } from '#store/device-repository.ts';
import { type PlanPicture, takePicture } from '#store/plan-picture.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { captureConnectAsk } from './connect-ask.ts';
import { showRecoveryScreen } from './recovery-screen.ts';
import { askAboutTimeZone } from './time-zone-question.ts';

const zoneQuestionAfterMs = 5_000;
const nameClashMs = 4_200;
const nothingToUndoMs = 2_000;

type Redraw = () => void;

interface FoundPlan extends OpenPlan {
  /** The plan as the device keeps it; none when it is new. */
  readonly kept: PlanPicture | undefined;
}

/** Opens the plan of this device, or shows that it can't be read. */
async function findPlan(repo: SharedRepository, render: Redraw): Promise<FoundPlan | undefined> {
  const found = await repo.load();
  if (found.kind === 'unreadable') {
    showRecoveryScreen(repo, found.reason, found.raw);
    return undefined;
  }
  const kept = found.kind === 'data' ? takePicture(found.data) : undefined;
  const opened = openPlan(repo, found, render, ({ store, sync }) => {
    render();
    answerCopyToDev(store, sync);
  });
  return { ...opened, kept };
}

/** Lets the makers look at the plan from the browser's console. */
function publishHandle(store: PlanStore, repo: SharedRepository): void {
  const reload = () => location.reload();
  const reset = () => store.reset(emptyPlan()).then(reload);
  const wipe = () => repo.clear().then(reload);
  Object.assign(globalThis, { orvane: { store, reset, wipe } });
}

/** Brings the application from an empty page to a running shell, or to what stands in its place. */
export async function startApp(): Promise<void> {
  trackVisualViewport();
  openTimePickerOnClick();
  if (isDemoHost()) {
    const { startDemo } = await import('./demo.ts');
    startDemo();
    return;
  }
  captureConnectAsk();
  ensureFirstTouch();

  let shell: AppShell | undefined;
  const requestRender = drawBetweenFields(() => shell?.render());
  const repo = new SharedRepository(new DeviceRepository());
  // Nothing is saved by another tab between the reading of the plan and the watch over what others save.
  const opened = await whileNoTabSaves(() => findPlan(repo, requestRender));
  if (!opened) return;
  const { store, sync, kept } = opened;
  setCopyEmailSource(() => sync.email);
  setAccountForAccess(sync);
  // What the upgrade has made of the plan is safe before anybody builds on it; a failure is shown by the shell.
  await store.persistSince(kept);

  applyPreferences(store.data.settings);
  watchSelects();
  store.onNameClash = (message) => showLightToast(message, nameClashMs);
  store.onNothingToUndo = () => showLightToast('Can’t undo', nothingToUndoMs);

  shell = new AppShell(store, appElement(), sync);
  const { rerender } = shell;
  shell.start();
  followThemeHours(store, rerender);
  const askForZone = () => askAboutTimeZone(store, rerender);
  setTimeout(askForZone, zoneQuestionAfterMs);
  addEventListener('focus', askForZone);

  startSiteAnalytics();
  startUsageEvents(sync, isNativeApp() ? 'android' : 'web');
  captureErrors();
  listenForAuthDeepLink();
  publishHandle(store, repo);
  await sync.start();
}
