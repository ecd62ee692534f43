import type { IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import {
  addDays,
  localDateKey,
  minutesNow,
  nowStamp,
  stampOf,
  stampToLocalDate,
  todayKey,
} from '#foundation/dates.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { isSameThing } from '#plan/reminders/alarm-rules.ts';
import {
  dueReminders,
  missedReminders,
  openReminder,
  unansweredSince,
} from '#plan/reminders/due-reminders.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-occurrence.ts';
import { subjectTimeText } from '#plan/reminders/reminder-texts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { localNotices } from './notices.ts';
import { closeCard, openCards } from './reminder-card.ts';

const idStart = 'reminder-';
/** The type of the notices for reminders that have rung. */
const rungType = 'reminder';
/** How the link of a notice begins that shows the card of a reminder again. The key of the reminder follows. */
export const reminderLink = 'reminder:';

/**
 * Adds a reminder to the notices, so that the person finds it later. `says` tells whether it was shown before.
 */
export function keepForBell(
  reminder: ReminderOccurrence,
  says: 'Reminder' | 'Missed reminder' = 'Reminder',
): void {
  const { key, kind, date, fireAt, title, url, subjectAt } = reminder;
  const link = kind === 'event' && subjectAt ? `calendar?q=${subjectAt.slice(0, 10)}` : url;
  // Of several reminders of the same thing, the last one is enough.
  for (const { id } of localNotices.list()) {
    if (id !== idStart + key && isSameThing(id.slice(idStart.length), reminder)) localNotices.dismiss(id);
  }
  localNotices.add({
    id: `${idStart}${key}`,
    type: says === 'Reminder' ? rungType : 'missed-reminder',
    text: `${says}: ${title} (${subjectTimeText(reminder)})`,
    link: kind === 'task' ? reminderLink + key : link,
    createdAt: stampToLocalDate(stampOf(date, fireAt)).toISOString(),
  });
}

/** Removes a reminder from the notices. */
export function takeFromBell(key: string): void {
  localNotices.dismiss(idStart + key);
}

/**
 * The reminders that have rung and that nobody has answered or read under the bell, the newest first. Those whose
 * subject is over only stand there.
 */
export function unansweredReminders({ data }: PlanStore): ReminderOccurrence[] {
  const now = new Date();
  return localNotices.list().flatMap(({ id, type, readAt }) => {
    const isWaiting = type === rungType && !readAt && id.startsWith(idStart);
    return (isWaiting && openReminder(data, id.slice(idStart.length), now, true)) || [];
  });
}

const lookedKey = 'orvane.reminders.looked.v1';
/** In milliseconds. After a shorter pause, nothing was missed: browsers let hidden pages look only once a minute. */
const longestBlinkMs = 2 * 60_000;

/** The minute that the plan's clock showed at that time. */
const shownKey = 'orvane.reminders.shown.v1';

/** When the plan that a page last looked at had been synced. */
const syncedKey = 'orvane.reminders.synced.v1';

const lookedAt = () => readStoredJson<number>(lookedKey) ?? Date.now();

/** Whether no page has looked for reminders for a while, because none was open or the device was asleep. */
export function wasInactive(): boolean {
  return Date.now() - lookedAt() > longestBlinkMs;
}

/** The reminders to show now. */
export function remindersToShow({ data }: PlanStore): ReminderOccurrence[] {
  // What others set while this device was offline only comes with the next sync.
  const knownUntil = localDateKey(new Date(readStoredJson<IsoTime>(syncedKey) || lookedAt()));
  return dueReminders(data, minutesNow(), todayKey(), addDays(knownUntil, -1));
}

/**
 * Adds reminders to the notices, if `isWanted` accepts them: those that no device has shown in time, and those that
 * another one has shown since a page here last looked, as long as nobody has answered them. Has to be called before the
 * reminders that are due now are marked as shown.
 */
export function keepMissed(
  { data }: PlanStore,
  isWanted: (reminder: ReminderOccurrence) => boolean,
  lastSyncedAt: IsoTime = '',
): void {
  const looked = new Date(lookedAt());
  const now = new Date();
  const shown = readStoredJson<MinuteStamp>(shownKey) ?? nowStamp(looked);
  // In the background or offline, a page looks at an old plan. The next sync brings those that others set meanwhile.
  const synced = readStoredJson<IsoTime>(syncedKey);
  const since = synced && synced < lastSyncedAt ? new Date(synced) : looked;
  for (const reminder of missedReminders(data, since, now, shown)) {
    if (isWanted(reminder)) keepForBell(reminder, 'Missed reminder');
  }
  for (const reminder of unansweredSince(data, nowStamp(looked), now)) {
    if (isWanted(reminder)) keepForBell(reminder);
  }
  writeStoredJson(lookedKey, Date.now());
  writeStoredJson(shownKey, nowStamp());
  writeStoredJson(syncedKey, lastSyncedAt);
}

/** Closes those notifications of the system that are over, by their tags. The tag of a reminder is its key. */
export async function closeNotifications(isOver: (tag: string) => boolean): Promise<void> {
  const worker = await navigator.serviceWorker?.getRegistration().catch(() => undefined);
  for (const notification of (await worker?.getNotifications?.()) ?? []) {
    if (isOver(notification.tag)) notification.close();
  }
}

const keyOfReminder = /^(task|followup|habit|event|recap|plan):.+:\d{4}-\d\d-\d\d$/;

const isSettled = ({ data }: PlanStore, key = '', isSeen = false): boolean =>
  keyOfReminder.test(key) && !openReminder(data, key, new Date(), isSeen);

/** Removes the cards of reminders that are no longer open. */
export function closeSettledCards(store: PlanStore): void {
  for (const card of openCards()) if (isSettled(store, card.dataset.key)) closeCard(card);
}

/**
 * Removes everything that shows a reminder which is no longer open: its notice, its card, and the system's
 * notification.
 */
export async function takeBackSettled(store: PlanStore): Promise<void> {
  for (const { id, readAt } of localNotices.list()) {
    if (id.startsWith(idStart) && isSettled(store, id.slice(idStart.length), readAt !== null))
      localNotices.dismiss(id);
  }
  closeSettledCards(store);
  await closeNotifications((tag) => isSettled(store, tag));
}
