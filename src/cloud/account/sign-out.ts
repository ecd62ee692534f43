import type { AccountSync } from '#cloud/engines.ts';
import { hasUnsentEvents } from '#cloud/google/unsent-events.ts';
import { settleImages } from '#cloud/image-store.ts';
import { waitingPhotos } from '#cloud/photo-storage.ts';
import { sendSharesNow } from '#cloud/sharing/next-try.ts';
import { hasUnsentShares } from '#cloud/sharing/share-storage.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { planIsEmpty } from '#plan/document/empty-plan.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { changesWaiting } from '#plan/sync/sync-summary.ts';
import { newPlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { hasBegunSomething } from './begun-texts.ts';

const hasUnsentChanges = () => hasUnsentShares() || hasUnsentEvents() || waitingPhotos().count > 0;

type SignOutSync = Pick<AccountSync, 'hasUnsynced' | 'run' | 'signOut' | 'status'>;

const lossWarning = 'Sign out now and they are lost.';

/** Why there are still unsynced changes after a sync. */
function whatWaits({ hasUnsynced, status: { state, detail } }: SignOutSync): string {
  const photos = waitingPhotos().count;
  if (!hasUnsynced && !hasUnsentShares() && !photos) return 'Google Calendar has yet to be told.';
  if (hasUnsynced || state !== 'synced') return detail;
  return hasUnsentShares()
    ? 'Your changes to what others share are on their way.'
    : `${changesWaiting(photos)}.`;
}

/** Runs `proceed`, which signs out. If that loses something that was begun, it asks first. */
function confirmBegun(proceed: () => void): void {
  if (!hasBegunSomething()) {
    proceed();
    return;
  }
  const leave = () => {
    close();
    proceed();
  };
  const cancel = makeButton('mini-btn', () => close(), 'Cancel');
  const close = openSheet({
    kind: 'unsynced-back',
    head: buildElement('h2', null, 'What you began isn’t added or sent yet'),
    body: [
      buildElement('p', null, 'Sign out now and it is lost.'),
      makeDiv('key-sheet-foot', cancel, makeButton('mini-btn is-danger', leave, 'Sign out anyway')),
    ],
    focus: cancel,
  });
}

/** Warns that signing out loses changes that aren't in the account yet. `proceed` goes on with it. */
function confirmUnsynced(sync: SignOutSync, proceed: () => void): void {
  const text = buildElement('p', { role: 'status' }, lossWarning);
  const leave = () => {
    close();
    proceed();
  };
  const syncFirst = async () => {
    syncButton.textContent = 'Syncing…';
    await sync.run();
    if (sync.status.state !== 'offline') await sendSharesNow();
    if (sync.status.state === 'synced') await settleImages();
    // The person has closed the window in the meantime, so they don't want to sign out.
    if (!text.isConnected) return;
    if (!sync.hasUnsynced && !hasUnsentChanges()) leave();
    else {
      syncButton.textContent = 'Sync now';
      // The reason may say that everything is saved on this device, which only holds without signing out.
      text.textContent = `Still not synced — ${whatWaits(sync)} ${lossWarning}`;
    }
  };
  const syncButton = makeButton('mini-btn is-main', () => void syncFirst(), 'Sync now');
  const close = openSheet({
    kind: 'unsynced-back',
    head: buildElement('h2', null, 'You have changes that haven’t synced yet'),
    body: [
      text,
      makeDiv(
        'key-sheet-foot',
        makeButton('mini-btn', () => close(), 'Cancel'),
        makeButton('mini-btn is-danger', leave, 'Sign out anyway'),
        syncButton,
      ),
    ],
    focus: syncButton,
  });
}

const madeByPeople = [
  'pillars',
  'lists',
  'events',
  'dashboards',
  'filters',
  'shortcuts',
  'notepads',
  'spaces',
  'boardFolders',
  'viewFolders',
  'templates',
  'habitMarks',
  'checkIns',
] as const;

/** Whether a plan is the same as that of a new account, so that nothing is lost with it. */
function isStarterPlan(plan: PlanDocument, starter: PlanDocument): boolean {
  return planIsEmpty(plan) && madeByPeople.every((name) => !plan[name]?.[starter[name]?.length ?? 0]);
}

/** Signs out and leaves an empty plan on the device, even if there are unsynced changes. */
export function leaveAccount(sync: Pick<AccountSync, 'signOut'>, store: PlanStore): void {
  sync.signOut(() => store.replaceAll(newPlan()));
}

/**
 * Signs out and leaves an empty plan on the device, then calls `done`. If something would be lost, the person is asked
 * first.
 */
export function signOutChecked(sync: SignOutSync, store: PlanStore, done?: () => void): void {
  const signOut = () => {
    leaveAccount(sync, store);
    done?.();
  };
  const goOn = () => confirmBegun(signOut);
  const isAtRisk = sync.hasUnsynced && !isStarterPlan(store.data, newPlan());
  if (isAtRisk || hasUnsentChanges()) confirmUnsynced(sync, goOn);
  else goOn();
}
