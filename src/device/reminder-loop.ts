import { nowStamp, stampOf } from '#foundation/dates.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { recordById } from '#foundation/records.ts';
import { focusSession } from '#plan/planning/focus-session.ts';
import { parseReminderKey } from '#plan/reminders/alarm-rules.ts';
import { openReminder, toldMark, wasTold } from '#plan/reminders/due-reminders.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-occurrence.ts';
import { isReminderStillDue } from '#plan/reminders/reminder-rules.ts';
import { reminderAllowedOn } from '#plan/reminders/reminder-settings.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  closeNotifications,
  closeSettledCards,
  keepForBell,
  keepMissed,
  remindersToShow,
  takeBackSettled,
  takeFromBell,
  unansweredReminders,
  wasInactive,
} from './missed-reminders.ts';
import {
  followPermission,
  type ReminderHandlers,
  showOnPage,
  showSystemNotification,
  webNotificationPermission,
} from './notifications.ts';
import { openCards } from './reminder-card.ts';
import { ReminderClearing } from './reminder-clearing.ts';
import { isAnyTabInSight, tellWhileInSight } from './tab-in-sight.ts';

const checkEveryMs = 30_000;
/** In milliseconds. Clearing old reminders isn't urgent, so it waits until a press has been handled. */
const settleAfterMs = 1_500;

/** In milliseconds. What is due waits no longer for other tabs or the account: one may hang, the other be away. */
const patienceMs = 5_000;

const withPatience = (work: Promise<unknown>): Promise<unknown> =>
  Promise.race([work, new Promise((done) => setTimeout(done, patienceMs))]);

type ReminderTest = (reminder: ReminderOccurrence) => boolean;

const neverRung: ReminderTest = () => false;

/** Returns a function that says whether the phone itself has rung for a reminder. */
async function askWhatHasRung(): Promise<ReminderTest> {
  return (await import('./phone/rung-alarms.ts')).rungByPhone();
}

function deliver(occurrence: ReminderOccurrence, handlers: ReminderHandlers): void {
  if (!document.hidden) {
    showOnPage(occurrence, handlers);
    return;
  }
  // The card of a task is shown when somebody looks at the page again.
  keepForBell(occurrence);
  if (webNotificationPermission() === 'granted') void showSystemNotification(occurrence, handlers);
}

/** Puts what is on the page under the bell as well, because the page is closed or hidden, and may not come back. */
function keepCards({ data }: PlanStore): void {
  for (const { dataset } of openCards()) {
    const reminder = openReminder(data, dataset.key ?? '', new Date());
    if (reminder) keepForBell(reminder);
  }
}

/** How many cards fit on the page beside each other. */
const mostCards = 3;

/**
 * Shows the cards of tasks that have reminded while nobody looked at the page, or before it was loaded: the newest
 * ones, as many as fit. The others stay under the bell.
 */
function showUnanswered(store: PlanStore, handlers: ReminderHandlers): void {
  const room = Math.max(0, mostCards - openCards().length);
  const tasks = unansweredReminders(store).filter(({ kind }) => kind === 'task');
  const reminders = tasks.slice(0, room).reverse();
  for (const reminder of reminders) {
    takeFromBell(reminder.key);
    handlers.remind(reminder);
  }
  if (reminders.length) void closeNotifications((tag) => reminders.some(({ key }) => key === tag));
}

const thisDevice = () => (isNativeApp() ? 'phone' : 'computer');

/** Whether a reminder only says that a task begins on which the person is already working, in focus mode. */
function isBegun({ data }: PlanStore, { kind, objectId, exact }: ReminderOccurrence): boolean {
  const session = kind === 'task' ? focusSession(data) : undefined;
  if (session?.taskId !== objectId || session.resumedAt === null) return false;
  return !exact || recordById(data.tasks, objectId)?.remindRule?.at === 'start';
}

/**
 * The marks of what this page has shown while the clock of the device was wrong. Other devices still ring for it in
 * time.
 */
const shownHere = new Set<string>();
const wasShownHere: ReminderTest = (reminder) => shownHere.has(toldMark(reminder));

/**
 * Shows the reminders that are due. Each one is first marked in the plan, even if it isn't wanted on this device or its
 * task is completed, so that no device rings for it again. `isKnown` says whether the person already knows about it on
 * this device.
 */
function showDue(
  store: PlanStore,
  due: readonly ReminderOccurrence[],
  handlers: ReminderHandlers,
  isKnown: ReminderTest,
): void {
  const now = new Date();
  for (const occurrence of due) {
    const isWanted = isReminderStillDue(store.data, occurrence, now) && !isBegun(store, occurrence);
    if (handlers.account?.facts?.clockOff) shownHere.add(toldMark(occurrence));
    else store.markNotified(toldMark(occurrence));
    if (isWanted && !isKnown(occurrence) && reminderAllowedOn(store.data, occurrence.kind, thisDevice())) {
      deliver(occurrence, handlers);
    }
  }
}

let stopRunning: (() => void) | undefined;

/** Shows reminders when they become due, for as long as the page is open. Returns the function that stops this. */
export function startReminderLoop(store: PlanStore, handlers: ReminderHandlers): () => void {
  stopRunning?.();
  const clearing = new ReminderClearing(store, async () => handlers.account?.accessToken());
  /** The key of the last reminder that each task has had on a card here. */
  const lastOnCard = new Map<string, string>();
  // When an answer or a tick is taken back, the reminder has to come again. It was told, so it wouldn't by itself.
  const showReopened = () => {
    const onPage = openCards().map(({ dataset }) => parseReminderKey(dataset.key ?? '').objectId);
    for (const [taskId, key] of lastOnCard) {
      const reminder = onPage.includes(taskId) ? undefined : openReminder(store.data, key, new Date());
      if (reminder && wasTold(store.data, reminder)) handlers.remind(reminder);
    }
  };
  let settling: ReturnType<typeof setTimeout> | undefined;
  const settle = () => {
    settling = undefined;
    showReopened();
    void takeBackSettled(store);
    void clearing.clear();
  };
  const stopFollowing = store.subscribe(() => {
    for (const { dataset } of openCards()) {
      const { key = '' } = dataset;
      lastOnCard.set(parseReminderKey(key).objectId, key);
    }
    // At once: whoever then turns to the card of a task that they have just ticked would meet another one there.
    closeSettledCards(store);
    clearTimeout(settling);
    settling = setTimeout(settle, settleAfterMs);
  });
  let seenSince = nowStamp();
  // What still runs when the loop is stopped must not touch the cards of the next one, which may be for another plan.
  let isStopped = false;
  const leave = () => keepCards(store);
  const dueNow = () => remindersToShow(store).filter((reminder) => !wasShownHere(reminder));
  const check = async (hasRung: ReminderTest) => {
    let isDone = false;
    const show = () => {
      isDone = true;
      // If the person is looking at the page, the reminder is shown there even if the phone has rung, because they can
      // answer it at once.
      const isLate: ReminderTest = ({ date, fireAt }) =>
        document.hidden || stampOf(date, fireAt) <= seenSince;
      const due = dueNow();
      const isWanted: ReminderTest = (reminder) =>
        !hasRung(reminder) &&
        !wasShownHere(reminder) &&
        !isBegun(store, reminder) &&
        reminderAllowedOn(store.data, reminder.kind, thisDevice());
      // Other tabs wait meanwhile, so they don't take what this one shows for something that another device has shown.
      if (!isStopped) keepMissed(store, isWanted, handlers.account?.facts?.lastSyncedAt ?? undefined);
      showDue(store, due, handlers, (reminder) => hasRung(reminder) && isLate(reminder));
    };
    // Another tab may have shown them, or may be about to.
    if (store.catchUp && dueNow().length > 0) {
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
    if (isStopped) return;
    // Some are over with their day, without any change to the plan.
    await takeBackSettled(store);
    if (isStopped) return;
    if (!document.hidden) showUnanswered(store, handlers);
  };
  const lookAgain = () => {
    if (document.hidden) leave();
    else {
      seenSince = nowStamp();
      for (const { dataset } of openCards()) takeFromBell(dataset.key ?? '');
    }
    void look();
  };
  const timer = setInterval(look, checkEveryMs);
  // Browsers run timers of hidden pages less often, so it also checks when the page becomes visible.
  document.addEventListener('visibilitychange', lookAgain);
  window.addEventListener('focus', look);
  window.addEventListener('pagehide', leave);
  // The demo has no account. It shows another plan.
  const stopTelling = handlers.account && tellWhileInSight();
  const stop = () => {
    isStopped = true;
    stopTelling?.();
    clearInterval(timer);
    clearTimeout(settling);
    stopFollowing();
    document.removeEventListener('visibilitychange', lookAgain);
    window.removeEventListener('focus', look);
    window.removeEventListener('pagehide', leave);
  };
  stopRunning = stop;
  void followPermission();
  void look();
  return stop;
}
