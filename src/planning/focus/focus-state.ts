import { Signal } from '#foundation/signals.ts';

// What focus mode remembers until the application is reloaded. The session itself is stored in the plan.

/** The screen for choosing a task, the running session, or the screen after a task is done. */
export type FocusScreen = 'pick' | 'run' | 'done';

/** The current screen of focus mode, or undefined while it is closed. */
export const focusScreen = new Signal<FocusScreen | undefined>(undefined);

/** The ids of suggested tasks that the person has skipped. */
export const skippedTasks = new Signal<ReadonlySet<string>>(new Set());

/** Whether the choice of session lengths is open. */
export const areLengthsOpen = new Signal(false);

/** The task that was just marked done, and the minutes that it took. */
export const focusedLast = new Signal<{ title: string; minutes: number } | undefined>(undefined);
