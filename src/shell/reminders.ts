import type { AccountSync } from '#cloud/engines.ts';
import { showReminderCard } from '#device/reminder-card.ts';
import { startReminderLoop } from '#device/reminder-loop.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-rules.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openScreen } from './openers.ts';

/** Runs a function after the page has moved to an address, or at once if it is already there. */
function afterMove(url: string, run: () => void): void {
  const isThere = location.hash === url;
  moveToHash(url);
  if (isThere) run();
  // The shell gets this event first, and closes everything that was open on the previous page.
  else addEventListener('hashchange', run, { once: true });
}

/** Shows reminders when they are due. */
export function showReminders(
  store: PlanStore,
  { sync }: { sync?: Pick<AccountSync, 'run' | 'accessToken'> | undefined },
): void {
  const open = ({ kind, objectId, url, subjectAt }: ReminderOccurrence) => {
    // An event may be days after its reminder.
    if (kind === 'event' && subjectAt) openScreen('setCalendarCursor', subjectAt.slice(0, 10));
    afterMove(url, () => {
      if (kind === 'task') openScreen('openTaskWindow', store, objectId);
    });
  };
  const remind = (occurrence: ReminderOccurrence) =>
    showReminderCard(store, occurrence, () => open(occurrence));
  const isBehindGate = () => document.documentElement.classList.contains('is-gated');
  startReminderLoop(store, { remind, open, isBehindGate, account: sync });
}
