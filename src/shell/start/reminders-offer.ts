import { turnRemindersOn } from '#device/turn-reminders-on.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { afterToasts, choicesToast } from '#foundation/ui/toasts.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { reminderSettings } from '#plan/reminders/reminder-settings.ts';
import type { PlanStore } from '#store/plan-store.ts';

const declinedKey = 'orvane.remindersOff.v1';
const offerMs = 20_000;

const remindedTasks = derivedGroups(
  'tasks',
  () =>
    ({ remindAt }) =>
      remindAt ? ['reminded'] : [],
);
const remindedEvents = derivedGroups('events', () => ({ sourceId, reminders }) => {
  return reminders?.length && isLocalCalendarId(sourceId) ? ['reminded'] : [];
});

/** The number of tasks and events with a reminder that the person has set. */
function countReminded(plan: PlanDocument): number {
  const groups = [remindedTasks(plan), remindedEvents(plan)].map(
    (group) => group.get('reminded')?.length ?? 0,
  );
  return groups.reduce((sum, count) => sum + count, plan.habits.filter(({ remind }) => remind).length);
}

/**
 * If the person has set reminders while notifications are off, tells them that nothing will appear, and offers to turn
 * them on. This happens at most once per start, and never again after the person has declined.
 */
export function offerReminders(store: PlanStore): void {
  if (readStoredText(declinedKey)) return;
  let { data: plan } = store;
  let count = countReminded(plan);
  const stop = store.subscribe(() => {
    const before = plan === store.data ? count : Number.POSITIVE_INFINITY;
    plan = store.data;
    count = countReminded(plan);
    if (count <= before || reminderSettings(plan).enabled) return;
    stop();
    afterToasts(() => {
      if (reminderSettings(store.data).enabled) return;
      choicesToast(
        'Reminders are off: nothing will ring.',
        [
          { label: 'Turn on', run: () => void turnRemindersOn(store) },
          { label: 'Keep off', run: () => writeStoredText(declinedKey, 'yes') },
        ],
        offerMs,
      );
    });
  });
}
