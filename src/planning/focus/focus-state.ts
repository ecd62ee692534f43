import { Remembered } from '#foundation/reads.ts';

// What focus mode remembers for as long as the application runs. The session itself is in the plan.

/** Choosing a task, working on it, or what comes after it. */
export type FocusScreen = 'pick' | 'run' | 'done';

/** What focus mode shows over the page; nothing while it is closed. */
export const focusScreen = new Remembered<FocusScreen | undefined>(undefined);

/** Tasks that were offered already and not wanted. */
export const skippedTasks = new Remembered<ReadonlySet<string>>(new Set());

/** Whether the lengths to choose from are shown. */
export const areLengthsOpen = new Remembered(false);

/** The task that was just marked done, and how long it took. */
export const focusedLast = new Remembered<{ title: string; minutes: number } | undefined>(undefined);
