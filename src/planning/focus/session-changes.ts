import { minutesNow, todayKey } from '#foundation/dates.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import type { SavedFocusSession } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  focusClock,
  focusedTask,
  focusLength,
  focusSession,
  newFocusSession,
} from '#plan/planning/focus-session.ts';
import type { PlanningContext } from '#planning/planning-context.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { areLengthsOpen, focusedLast, focusScreen } from './focus-state.ts';

function save(store: PlanStore, session: SavedFocusSession): void {
  store.updateSettings({ focusSession: { ...session, at: Date.now(), day: todayKey() } });
}

function drop(store: PlanStore): void {
  areLengthsOpen.value = false;
  if (store.data.settings.focusSession) store.updateSettings({ focusSession: null });
}

/** The current times of a session. */
export const clockNow = (session: SavedFocusSession) => focusClock(session, Date.now(), minutesNow());

/** Removes a session that has ended with its day or its task, so that it can't start again. */
export function dropEndedSession(store: PlanStore): void {
  if (!focusSession(store.data)) drop(store);
}

/** Starts a session for a task, and shows it in focus mode. */
export function startFocus({ store }: PlanningContext, task: Task): void {
  areLengthsOpen.value = false;
  save(store, newFocusSession(task, Date.now(), minutesNow()));
  focusScreen.value = 'run';
}

export function pauseOrResumeFocus({ store }: PlanningContext, session: SavedFocusSession): void {
  const isPaused = session.resumedAt === null;
  save(store, {
    ...session,
    elapsedMs: clockNow(session).spentMs,
    resumedAt: isPaused ? Date.now() : null,
  });
}

/** Changes the length of a session, within its limits. */
export function setFocusLength({ store }: PlanningContext, session: SavedFocusSession, ms: number): void {
  save(store, { ...session, totalMs: focusLength(clockNow(session), ms) });
}

/** Accepts that something overlaps the session, so that there is no more warning about it. */
export function keepOverlap({ store }: PlanningContext, session: SavedFocusSession, title: string): void {
  save(store, { ...session, kept: [...new Set([...session.kept, title])] });
}

/** Ends a session. The toast's Undo restores it, with its clock running on as if it had never ended. */
export function endFocusSession({ store }: PlanningContext, session: SavedFocusSession): void {
  drop(store);
  focusScreen.value = undefined;
  actionToast('Focus session ended', 'Undo', () => {
    if (focusSession(store.data)) return;
    save(store, session);
  });
}

/** Marks the task of a session done, stores the time that it took, and ends the session. */
export function markFocusDone({ store }: PlanningContext, session: SavedFocusSession): void {
  const task = focusedTask(store.data, session);
  const minutes = Math.max(1, Math.round(clockNow(session).spentMs / 60_000));
  // The task may have been marked done elsewhere in the meantime.
  if (task?.status === 'open') {
    playSound('complete', store.data.settings);
    store.batch('Marked done', () => {
      store.toggleTaskDone(task.id);
      // Only now, because the next occurrence of a repeating task takes over its length.
      store.updateTask(task.id, { estimateMin: minutes });
    });
  }
  drop(store);
  focusedLast.value = task && { title: task.title, minutes };
  focusScreen.value = 'done';
}
