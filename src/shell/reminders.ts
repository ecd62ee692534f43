import type { AccountSync } from '#cloud/engines.ts';
import { takeFromBell } from '#device/missed-reminders.ts';
import { openCards, showReminderCard } from '#device/reminder-card.ts';
import { startReminderLoop } from '#device/reminder-loop.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { openReminder } from '#plan/reminders/due-reminders.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-occurrence.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openScreen } from './openers.ts';
import { shellToast } from './toast.ts';

/** Runs a function after the page has moved to an address, or at once if it is already there. */
function afterMove(url: string, run: () => void): void {
  const isThere = location.hash === url;
  moveToHash(url);
  if (isThere) run();
  // The shell gets this event first, and closes everything that was open on the previous page.
  else addEventListener('hashchange', run, { once: true });
}

function openReminded(store: PlanStore, { kind, objectId, url, subjectAt }: ReminderOccurrence): void {
  // An event may be days after its reminder.
  if (kind === 'event' && subjectAt) openScreen('setCalendarCursor', subjectAt.slice(0, 10));
  afterMove(url, () => {
    if (kind === 'task') openScreen('openTaskWindow', store, objectId);
  });
}

const showCard = (store: PlanStore, reminder: ReminderOccurrence): void =>
  showReminderCard(store, reminder, () => openReminded(store, reminder));

/** Shows the card of a reminder that waits under the bell, given by its key, so that the person can answer it. */
export function showReminderAgain(store: PlanStore, key: string): void {
  const reminder = openReminder(store.data, key, new Date());
  if (!reminder) return;
  takeFromBell(key);
  showCard(store, reminder);
  openCards().at(-1)?.querySelector<HTMLElement>('.rc-title')?.focus();
}

/** Shows reminders when they are due. */
export function showReminders(
  store: PlanStore,
  { sync }: { sync?: Pick<AccountSync, 'run' | 'accessToken' | 'facts'> | undefined },
): void {
  const open = (reminder: ReminderOccurrence) => {
    store.closeReminder(reminder);
    openReminded(store, reminder);
  };
  const remind = (reminder: ReminderOccurrence) => showCard(store, reminder);
  const isBehindGate = () => document.documentElement.classList.contains('is-gated');
  startReminderLoop(store, { remind, open, toast: shellToast(store), isBehindGate, account: sync });
}
