import { showSystemNotification, webNotificationPermission } from '#device/notifications.ts';
import { minutesNow } from '#foundation/dates.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import { focusedTask } from '#plan/planning/focus-session.ts';
import { makeReminder } from '#plan/reminders/make-reminder.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { focusScreen } from './focus-state.ts';

/** Tells the person that the time of a session is over, also on another page or in another window. */
export function tellTimeIsUp({ data }: PlanStore, session: SavedFocusSession): void {
  const { taskId, day } = session;
  const title = focusedTask(data, session)?.title ?? '';
  playSound('complete', data.settings);
  const open = () => {
    focusScreen.value = 'run';
  };
  const remind = () => actionToast(`Time is up: ${title}`, 'Open', open);
  if (document.hidden && webNotificationPermission() === 'granted') {
    const notice = makeReminder({
      // As a reminder of the task, it would be closed when that is over.
      key: `focus:${taskId}`,
      kind: 'task',
      objectId: taskId,
      date: day,
      atMinutes: minutesNow(),
      exact: true,
      title,
      body: 'The time of your focus session is up.',
      url: `#today?focus=${encodeURIComponent(taskId)}`,
    });
    void showSystemNotification(notice, { remind, open });
  } else if (focusScreen.value !== 'run') remind();
}
