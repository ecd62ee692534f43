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
  remindedDays,
  toldMark,
  unansweredSince,
} from '#plan/reminders/due-reminders.ts';
import { type ReminderOccurrence, remindersForDay } from '#plan/reminders/reminder-rules.ts';
import { subjectTimeText } from '#plan/reminders/reminder-texts.ts';
import type { SyncFacts } from '#plan/sync/sync-facts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { localNotices } from './notices.ts';
import { closeCard, openCards } from './reminder-card.ts';

const idStart = 'reminder-';
/** The type of the notices for reminders that have rung. */
const rungType = 'reminder';
/** How the link of a notice begins that shows the card of a reminder again. The key of the reminder follows. */
export const reminderLink = 'reminder:';

/**
 * Adds a reminder to the notices, so that the person finds it when they return. `says` tells whether it was shown before.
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
 * The reminders that have rung and that nobody has answered or read under the bell, the newest first. Those whose subject
 * is over only stand there.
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

/** The marks of the reminders that this page has found in the plan after their minute. Undefined until it has looked. */
let known: Set<string> | undefined;

/** What reminders need to know about syncing. */
export type ReminderSync = Pick<SyncFacts, 'running' | 'lastSyncedAt'>;

const lookedAt = () => readStoredJson<number>(lookedKey) ?? Date.now();

/** Whether no page has looked for reminders for a while, because none was open or the device was asleep. */
export function wasInactive(): boolean {
  return Date.now() - lookedAt() > longestBlinkMs;
}

/** The reminders to show now. */
export function remindersToShow({ data }: PlanStore): ReminderOccurrence[] {
  const lookedOn = localDateKey(new Date(lookedAt()));
  return dueReminders(data, minutesNow(), todayKey(), addDays(lookedOn, -1));
}

/**
 * The time since which other devices may have set reminders that this page has just got, although it has looked since: in
 * the background or offline, it goes on looking at an old plan.
 */
function newsSince({ running, lastSyncedAt }: ReminderSync): Date | undefined {
  const synced = readStoredJson<IsoTime>(syncedKey);
  return known && synced && !running && synced !== lastSyncedAt ? new Date(synced) : undefined;
}

/** Remembers which reminders have come by now. While the plan is being synced, it may have some that are still news. */
function noteKnown(
  { data }: PlanStore,
  { running, lastSyncedAt }: ReminderSync,
  looked: Date,
  now: Date,
): void {
  if (!running) {
    known ??= new Set();
    writeStoredJson(syncedKey, lastSyncedAt);
  }
  const since = running || !lastSyncedAt ? looked : new Date(lastSyncedAt);
  const firstDay = nowStamp(since).slice(0, 10);
  for (const day of remindedDays(localDateKey(now)).filter((each) => each >= firstDay)) {
    for (const reminder of remindersForDay(data, day)) {
      const at = stampOf(reminder.date, reminder.fireAt);
      if (at <= nowStamp(now) && (!running || at > nowStamp(looked))) known?.add(toldMark(reminder));
    }
  }
}

/**
 * Adds reminders to the notices, if `isWanted` accepts them: those that became due while no page was active, and those that
 * another device has shown since a page here last looked, as long as nobody has answered them. With `sync`, also those
 * that weren't in the plan yet when it looked. Has to be called before the reminders that are due now are marked as shown.
 */
export function keepMissed(
  store: PlanStore,
  isWanted: (reminder: ReminderOccurrence) => boolean,
  sync?: ReminderSync,
): void {
  const { data } = store;
  const looked = new Date(lookedAt());
  const now = new Date();
  const shown = readStoredJson<MinuteStamp>(shownKey) ?? nowStamp(looked);
  const hasJumped = shown < nowStamp(looked);
  const missed = wasInactive() || hasJumped ? missedReminders(data, looked, now, shown) : [];
  const unanswered = unansweredSince(data, nowStamp(looked), now);
  const since = sync && newsSince(sync);
  if (since) {
    const isNews = (reminder: ReminderOccurrence) => !known?.has(toldMark(reminder));
    missed.push(...missedReminders(data, since, now).filter(isNews));
    unanswered.push(...unansweredSince(data, nowStamp(since), now).filter(isNews));
  }
  for (const reminder of missed) if (isWanted(reminder)) keepForBell(reminder, 'Missed reminder');
  for (const reminder of unanswered) if (isWanted(reminder)) keepForBell(reminder);
  if (sync) noteKnown(store, sync, looked, now);
  writeStoredJson(lookedKey, Date.now());
  writeStoredJson(shownKey, nowStamp());
}

/** Closes those notifications of the system that are over, given their tags. Those of reminders have their key as tag. */
export async function closeNotifications(isOver: (tag: string) => boolean): Promise<void> {
  const worker = await navigator.serviceWorker?.getRegistration().catch(() => undefined);
  for (const notification of (await worker?.getNotifications?.()) ?? []) {
    if (isOver(notification.tag)) notification.close();
  }
}

const keyOfReminder = /^(task|followup|habit|event|recap|plan):.+:\d{4}-\d\d-\d\d$/;

/**
 * Removes everything that shows a reminder which is no longer open: its notice, its card, and the system's
 * notification.
 */
export async function takeBackSettled({ data }: PlanStore): Promise<void> {
  const now = new Date();
  const isSettled = (key = '', isSeen = false) =>
    keyOfReminder.test(key) && !openReminder(data, key, now, isSeen);
  for (const { id, readAt } of localNotices.list()) {
    if (id.startsWith(idStart) && isSettled(id.slice(idStart.length), readAt !== null))
      localNotices.dismiss(id);
  }
  for (const card of openCards()) {
    if (isSettled(card.dataset.key)) closeCard(card);
  }
  await closeNotifications(isSettled);
}
