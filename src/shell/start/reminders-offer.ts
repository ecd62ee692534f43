import { turnRemindersOn } from '#device/turn-reminders-on.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { afterNextToast, choicesToast } from '#foundation/ui/toasts.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { reminderSettings } from '#plan/reminders/reminder-settings.ts';
import { ringOfTask } from '#plan/reminders/ring-obstacles.ts';
import type { PlanStore } from '#store/plan-store.ts';

const declinedKey = 'orvane.remindersOff.v1';
const offerMs = 20_000;

const ringingTasks = derivedGroups('tasks', (plan) => (task) => {
  const ring = task.status === 'open' ? ringOfTask(plan, task) : undefined;
  return ring ? ['rings'] : [];
});
const ringingEvents = derivedGroups('events', () => ({ sourceId, reminders }) => {
  return reminders?.length && isLocalCalendarId(sourceId) ? ['rings'] : [];
});

/** The number of open tasks, events and habits that ask for a reminder. */
function countRinging(plan: PlanDocument): number {
  const groups = [ringingTasks(plan), ringingEvents(plan)].map((group) => group.get('rings')?.length ?? 0);
  return groups.reduce((sum, count) => sum + count, plan.habits.filter(({ remind }) => remind).length);
}

/**
 * If the person adds something that is to ring while reminders are off, tells them that nothing will, and offers to
 * turn them on, after the message about what was added. It happens once per start, and never again after the person has
 * declined.
 */
export function offerReminders(store: PlanStore): void {
  let { data: plan } = store;
  let count = countRinging(plan);
  let isTold = false;
  const isNeeded = () => !reminderSettings(store.data).enabled && !readStoredText(declinedKey);
  const offer = () => {
    if (!isNeeded()) return;
    const choices = [
      { label: 'Turn on', run: () => void turnRemindersOn(store) },
      { label: 'Keep off', run: () => writeStoredText(declinedKey, 'yes') },
    ];
    choicesToast('Reminders are off: nothing will ring.', choices, offerMs);
  };
  store.subscribe(() => {
    const before = plan === store.data ? count : Number.POSITIVE_INFINITY;
    plan = store.data;
    count = countRinging(plan);
    if (count <= before || isTold || !isNeeded()) return;
    isTold = true;
    afterNextToast(offer);
  });
}
