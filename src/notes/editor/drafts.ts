import { untilSave } from '#foundation/ui/fields.ts';
import { beforePageEnds } from '#foundation/ui/page-end.ts';
import type { TextHistory } from '#foundation/ui/text-history.ts';

/** A text in its element, which may no longer be on the page. */
export interface DraftText {
  readonly history: TextHistory;
  /** The current markup, not cleaned yet. */
  markup(): string;
  /** The markup that was last saved. */
  readonly saved: string;
  /** The offsets of the selection, or [−1, −1]. */
  selection(): [start: number, end: number];
}

/**
 * The text that is being written in the editor with a certain key. It outlives its element: after a redraw, the new
 * editor continues with it.
 */
export interface RichDraft {
  /** If there are two editors with this key, the one in which something was written last. */
  text: DraftText;
  focused: boolean;
}

interface PendingSave {
  timer: ReturnType<typeof setTimeout>;
  run: () => void;
  /** When the first change was made that isn't saved. */
  since: number;
}

/** The drafts by the keys of their editors. */
export const richDrafts = new Map<string, RichDraft>();

const pendingRichSaves = new Map<string, PendingSave>();

/** Saves the draft of a key when the person pauses, or after a few seconds if they don't. */
export function saveSoon(key: string, run: () => void): void {
  const { since = Date.now() } = pendingRichSaves.get(key) ?? {};
  cancelSave(key);
  // If another editor has taken over the key by then, it does the saving.
  const timer = setTimeout(() => pendingRichSaves.get(key)?.run(), untilSave(since));
  pendingRichSaves.set(key, { timer, run, since });
}

/** Makes a new editor do the pending save of its key. */
export function takeOverSave(key: string, run: () => void): void {
  const pending = pendingRichSaves.get(key);
  if (pending) pending.run = run;
}

/** Cancels the pending save of a key. */
export function cancelSave(key: string): void {
  clearTimeout(pendingRichSaves.get(key)?.timer);
  pendingRichSaves.delete(key);
}

/** Saves the draft of a key immediately. To be called before its editor is removed. */
export function flushRichSave(key: string): void {
  const draft = richDrafts.get(key);
  if (draft) draft.focused = false;
  pendingRichSaves.get(key)?.run();
  richDrafts.delete(key);
}

/** Saves all drafts immediately. Editors keep the focus. */
export function flushAllRichSaves(): void {
  for (const { run } of [...pendingRichSaves.values()]) run();
}

// Closing a tab doesn't blur the field.
beforePageEnds(flushAllRichSaves);
