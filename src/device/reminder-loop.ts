import { nowStamp, stampOf } from '#foundation/dates.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { recordById } from '#foundation/records.ts';
import { focusSession } from '#plan/planning/focus-session.ts';
import { toldMark } from '#plan/reminders/due-reminders.ts';
import { isReminderStillDue, type ReminderOccurrence } from '#plan/reminders/reminder-rules.ts';
import { reminderAllowedOn } from '#plan/reminders/reminder-settings.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  keepForBell,
  keepMissed,
  remindersToShow,
  takeBackSettled,
  takeFromBell,
  wasInactive,
} from './missed-reminders.ts';
import {
  followPermission,
  type ReminderHandlers,
  showSystemNotification,
  webNotificationPermission,
} from './notifications.ts';
import { closeCard, openCards } from './reminder-card.ts';
import { ReminderClearing } from './reminder-clearing.ts';
import { isAnyTabInSight, tellWhileInSight } from './tab-in-sight.ts';

const checkEveryMs = 30_000;
/** In milliseconds. Clearing old reminders isn't urgent, so it waits until a press has been handled. */
const settleAfterMs = 1_500;

/** In milliseconds. What is due doesn't wait any longer for other tabs or the account: one may hang, the other be away. */
const patienceMs = 5_000;

const withPatience = (work: Promise<unknown>): Promise<unknown> =>
  Promise.race([work, new Promise((done) => setTimeout(done, patienceMs))]);

type ReminderTest = (reminder: ReminderOccurrence) => boolean;

const neverRung: ReminderTest = () => false;

/** Returns a function that says whether the phone itself has rung for a reminder. */
async function askWhatHasRung(): Promise<ReminderTest> {
  return (await import('./phone/rung-alarms.ts')).rungByPhone();
}

/** How many cards fit on the page. When there are more, the oldest ones move to the bell. */
const mostCards = 3;

/** The reminders that this page has shown and nobody has answered, by key. */
const shown = new Map<string, ReminderOccurrence>();

function deliver(occurrence: ReminderOccurrence, handlers: ReminderHandlers): void {
  // Nobody is looking at the page, and a notification may disappear unread.
  if (document.hidden) keepForBell(occurrence);
  if (document.hidden && webNotificationPermission() === 'granted') {
    void showSystemNotification(occurrence, handlers);
    return;
  }
  shown.set(occurrence.key, occurrence);
  handlers.remind(occurrence);
  for (const card of openCards().slice(0, -mostCards)) {
    const older = shown.get(card.dataset.key ?? '');
    if (older) keepForBell(older);
    closeCard(card);
  }
}

const thisDevice = () => (isNativeApp() ? 'phone' : 'computer');

/** Whether a reminder only says that a task begins on which the person is already working, in focus mode. */
function isBegun({ data }: PlanStore, { kind, objectId, exact }: ReminderOccurrence): boolean {
  const session = kind === 'task' ? focusSession(data) : undefined;
  if (session?.taskId !== objectId || session.resumedAt === null) return false;
  return !exact || recordById(data.tasks, objectId)?.remindRule?.at === 'start';
}

/**
 * Shows the reminders that are due. Each one is first marked in the plan, even if it isn't wanted on this device or its
 * task is completed, so that no device shows it again. `isKnown` says whether the person already knows about it on this
 * device.
 */
function checkReminders(store: PlanStore, handlers: ReminderHandlers, isKnown: ReminderTest): void {
  const now = new Date();
  for (const occurrence of remindersToShow(store)) {
    const isWanted = isReminderStillDue(store.data, occurrence, now) && !isBegun(store, occurrence);
    store.markNotified(toldMark(occurrence));
    if (isWanted && !isKnown(occurrence) && reminderAllowedOn(store.data, occurrence.kind, thisDevice())) {
      deliver(occurrence, handlers);
    }
  }
}

/** The reminders that are still shown on the page. */
function unanswered(): ReminderOccurrence[] {
  const cards = new Set(openCards().map(({ dataset }) => dataset.key));
  return [...shown.values()].filter(({ key }) => cards.has(key));
}

/**
 * Moves unanswered reminders to the bell when the page is closed, reloaded or hidden, because a hidden page may be
 * closed by the system.
 */
function keepUnanswered(): void {
  for (const reminder of unanswered()) keepForBell(reminder);
}

let stopRunning: (() => void) | undefined;

/** Removes a reminder from the bell after the person has pressed its notification. */
function takeSeen({ data }: MessageEvent<{ pressed?: string }>): void {
  if (data.pressed) takeFromBell(data.pressed);
}

/** Does the same if the page was opened by pressing the notification. The service worker then adds it to the address. */
function takeOpened(): void {
  const pressed = new URLSearchParams(location.search).get('pressed');
  if (!pressed) return;
  takeFromBell(pressed);
  history.replaceState(history.state, '', location.pathname + location.hash);
}

/** Shows reminders when they become due, for as long as the page is open. Returns the function that stops this. */
export function startReminderLoop(store: PlanStore, handlers: ReminderHandlers): () => void {
  stopRunning?.();
  const clearing = new ReminderClearing(store, async () => handlers.account?.accessToken());
  let settling: ReturnType<typeof setTimeout> | undefined;
  const settle = () => {
    settling = undefined;
    void takeBackSettled(store);
    void clearing.clear();
  };
  const stopFollowing = store.subscribe(() => {
    clearTimeout(settling);
    settling = setTimeout(settle, settleAfterMs);
  });
  let seenSince = nowStamp();
  const check = async (hasRung: ReminderTest) => {
    let isDone = false;
    const show = () => {
      isDone = true;
      // If the person is looking at the page, the reminder is shown there even if the phone has rung, because they can
      // answer it at once.
      const isLate: ReminderTest = ({ date, fireAt }) =>
        document.hidden || stampOf(date, fireAt) <= seenSince;
      checkReminders(store, handlers, (reminder) => hasRung(reminder) && isLate(reminder));
    };
    // Another tab may have shown them, or may be about to.
    if (store.catchUp && remindersToShow(store).length > 0) {
      await withPatience(store.catchUp(show));
    }
    if (!isDone) show();
    if (!settling) clearing.look();
  };
  const look = async () => {
    if (handlers.isBehindGate?.()) return;
    // Otherwise, somebody who looks at another tab would not see the reminder.
    if (handlers.account && document.hidden && (await isAnyTabInSight())) return;
    // Meanwhile, other devices may have shown what is due.
    if (handlers.account && wasInactive()) {
      await withPatience(handlers.account.run());
    }
    const hasRung = isNativeApp() ? await askWhatHasRung() : neverRung;
    await check(hasRung);
    const isWanted: ReminderTest = (reminder) =>
      !hasRung(reminder) && reminderAllowedOn(store.data, reminder.kind, thisDevice());
    keepMissed(store, isWanted);
    // Some are over with their day, without any change to the plan.
    await takeBackSettled(store);
  };
  const lookAgain = () => {
    if (document.hidden) keepUnanswered();
    else {
      seenSince = nowStamp();
      // Their cards are still on the page, so they don't have to be under the bell.
      for (const { key } of unanswered()) takeFromBell(key);
    }
    void look();
  };
  const timer = setInterval(look, checkEveryMs);
  // Browsers run timers of hidden pages less often, so it also checks when the page becomes visible.
  document.addEventListener('visibilitychange', lookAgain);
  window.addEventListener('focus', look);
  window.addEventListener('pagehide', keepUnanswered);
  navigator.serviceWorker?.addEventListener('message', takeSeen);
  // The demo has no account. It shows another plan.
  const stopTelling = handlers.account && tellWhileInSight();
  const stop = () => {
    stopTelling?.();
    clearInterval(timer);
    clearTimeout(settling);
    shown.clear();
    stopFollowing();
    document.removeEventListener('visibilitychange', lookAgain);
    window.removeEventListener('focus', look);
    window.removeEventListener('pagehide', keepUnanswered);
    navigator.serviceWorker?.removeEventListener('message', takeSeen);
  };
  stopRunning = stop;
  takeOpened();
  void followPermission();
  void look();
  return stop;
}
