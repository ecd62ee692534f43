import type { TextHistory } from './text-history.ts';

/** A text as it stands in its element, which may have left the page. */
export interface DraftText {
  readonly history: TextHistory;
  /** Its markup as it was last typed, not cleaned yet. */
  markup(): string;
  /** Its markup as it was last stored. */
  readonly saved: string;
  /** Where the selection begins and ends, or [−1, −1]. */
  selection(): [start: number, end: number];
}

/**
 * What is being written under a key. It outlives the element it is written in: a redraw makes a new one, which goes on
 * from there.
 */
export interface RichDraft {
  /** Of two elements for the key the one that was written in last. */
  text: DraftText;
  focused: boolean;
}

interface PendingSave {
  timer: ReturnType<typeof setTimeout>;
  run: () => void;
}

const saveAfterMs = 600;

/** The drafts by the key of their editor. */
export const richDrafts = new Map<string, RichDraft>();

const pendingRichSaves = new Map<string, PendingSave>();

/** Saves what is written under a key once the person pauses. */
export function saveSoon(key: string, run: () => void): void {
  cancelSave(key);
  // Whichever editor has the key by then saves.
  const timer = setTimeout(() => pendingRichSaves.get(key)?.run(), saveAfterMs);
  pendingRichSaves.set(key, { timer, run });
}

/** Lets the editor that takes over a key do the save that is due there. */
export function takeOverSave(key: string, run: () => void): void {
  const pending = pendingRichSaves.get(key);
  if (pending) pending.run = run;
}

/** Forgets the save that is due under a key. */
export function cancelSave(key: string): void {
  clearTimeout(pendingRichSaves.get(key)?.timer);
  pendingRichSaves.delete(key);
}

/** Saves what is written under a key now: for whoever is about to take its editor away. */
export function flushRichSave(key: string): void {
  const draft = richDrafts.get(key);
  if (draft) draft.focused = false;
  pendingRichSaves.get(key)?.run();
  richDrafts.delete(key);
}

/** Saves all that is written anywhere now; the person goes on writing where they are. */
export function flushAllRichSaves(): void {
  for (const { run } of [...pendingRichSaves.values()]) run();
}

// Whoever closes the tab leaves no field. In front of the shell, which saves the plan then.
for (const event of ['pagehide', 'beforeunload']) window.addEventListener(event, flushAllRichSaves, true);
window.addEventListener(
  'visibilitychange',
  () => {
    if (document.hidden) flushAllRichSaves();
  },
  true,
);
