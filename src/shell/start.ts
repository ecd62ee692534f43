import { setAccountForAccess } from '#cloud/account-access.ts';
import { answerCopyToDev, setCopyEmailSource } from '#cloud/developer-copy.ts';
import { SyncEngine } from '#cloud/sync-engine.ts';
import { coordinateTabs } from '#cloud/tabs.ts';
import { isDemoHost } from '#foundation/build-settings.ts';
import { isNativeApp } from '#foundation/phone-shell.ts';
import { watchSelects } from '#foundation/ui/select-buttons.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { DeviceRepository } from '#store/device-repository.ts';
import { emptyPlan } from '#store/model/empty-plan.ts';
import { upgradePlan } from '#store/model/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';
import { AppShell, appElement } from './app-shell.ts';
import { startDemo } from './demo.ts';
import { captureErrors } from './error-capture.ts';
import { ensureFirstTouch } from './first-touch.ts';
import { applyPreferences, followThemeHours } from './preferences.ts';
import { showRecoveryScreen } from './recovery-screen.ts';
import { startSiteAnalytics } from './site-analytics.ts';
import { askAboutTimeZone } from './time-zone-question.ts';
import { drawBetweenFields } from './typing.ts';
import { startUsageEvents } from './usage-events.ts';
import { openTimePickerOnClick, trackVisualViewport } from './viewport.ts';

const zoneQuestionAfterMs = 5_000;
const nameClashMs = 4_200;
const nothingToUndoMs = 2_000;

/** Brings the application from an empty page to a running shell, or to what stands in its place. */
export async function startApp(): Promise<void> {
  trackVisualViewport();
  openTimePickerOnClick();
  if (isDemoHost()) {
    startDemo();
    return;
  }
  ensureFirstTouch();

  const repo = new DeviceRepository();
  const found = await repo.load();
  if (found.kind === 'unreadable') {
    showRecoveryScreen(repo, found.reason, found.raw);
    return;
  }
  const store = new PlanStore(upgradePlan(found.kind === 'data' ? found.data : emptyPlan()), repo);
  let shell: AppShell | undefined;
  const requestRender = drawBetweenFields(() => shell?.render());
  const sync = new SyncEngine(store, () => {
    requestRender();
    answerCopyToDev(store, sync);
  });
  coordinateTabs(store, repo, sync, requestRender);
  setCopyEmailSource(() => sync.email);
  setAccountForAccess(sync);

  // What the upgrade made of the plan is safe before anything is built on it.
  try {
    await repo.save(store.data);
  } catch (error) {
    store.saveError = error instanceof Error ? error.message : String(error);
    store.saveErrorAt = new Date().toISOString();
  }
  applyPreferences(store.data.settings);
  watchSelects();
  store.onNameClash = (message) => showLightToast(message, nameClashMs);
  store.onNothingToUndo = () => showLightToast('Can’t undo', nothingToUndoMs);

  shell = new AppShell(store, appElement(), sync);
  shell.start();
  followThemeHours(store, shell.rerender);
  const askForZone = () => askAboutTimeZone(store, () => shell?.render());
  setTimeout(askForZone, zoneQuestionAfterMs);
  addEventListener('focus', askForZone);

  startSiteAnalytics();
  startUsageEvents(sync, isNativeApp() ? 'android' : 'web');
  captureErrors();
  await sync.start();
}
