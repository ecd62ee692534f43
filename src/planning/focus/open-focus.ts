import { recordById } from '#foundation/records.ts';
import { focusSession } from '#plan/planning/focus-session.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import { focusScreen, skippedTasks } from './focus-state.ts';
import { startFocus } from './session-changes.ts';

/** Opens focus mode with the running session, or otherwise with the choice of a task. */
export function openFocusMode({ store }: PlanningContext): void {
  skippedTasks.value = new Set();
  focusScreen.value = focusSession(store.data) ? 'run' : 'pick';
}

/** Opens focus mode for a task. If a session is already running, it shows that instead. */
export function openFocusForTask(context: PlanningContext, taskId: string): void {
  const task = recordById(context.store.data.tasks, taskId);
  if (task?.status !== 'open') return;
  if (focusSession(context.store.data)) openFocusMode(context);
  else startFocus(context, task);
}

/** Opens focus mode for the task in an address such as "#today?focus=<id>", now and whenever the address changes. */
export function followFocusLinks(context: PlanningContext): void {
  const follow = () => {
    const [page, search] = location.hash.split('?', 2);
    const taskId = new URLSearchParams(search).get('focus');
    if (page !== '#today' || !taskId) return;
    history.replaceState(history.state, '', page);
    openFocusForTask(context, taskId);
  };
  addEventListener('hashchange', follow);
  follow();
}
