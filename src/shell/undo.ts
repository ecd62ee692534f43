import { recordById } from '#foundation/records.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { StoredSketch } from '#plan/document/sketch-types.ts';
import { withSketch } from '#plan/notes/sketch/sketches.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { ShellCore } from './shell-core.ts';

/** Whether the record in the address exists. */
function showsRecord({ store, query }: Pick<ShellCore, 'store' | 'query'>): boolean {
  const { lists, goals, pillars, dashboards, notepads, boardFolders } = store.data;
  const id = query.replace(/^nb:/, '');
  return [lists, goals, pillars, dashboards, notepads, boardFolders].some(
    (records) => recordById<{ id: string }>(records, id) !== undefined,
  );
}

const sayUndone = (label: string | undefined): string =>
  label ? `Undone — ${label.charAt(0).toLowerCase()}${label.slice(1)}.` : 'Nothing to undo.';

/**
 * What has become of a change that was to be taken back. `undone` describes it, and is empty if the person sees it
 * anyway. `refused` says that it stays. Undefined if it had already gone.
 */
export type TakenBack = { undone: string } | { refused: string } | undefined;

/**
 * Changes that are no steps of the plan and have their own way to be undone, such as those of a text. Together with the
 * steps of the plan, Ctrl+Z takes them back in the order in which they were made, the newest first.
 */
export interface UndoSource {
  /** When the newest change was made that still stands, in milliseconds since the page was loaded; −∞ without one. */
  readonly newestAt: number;
  /** When the last change was made that still stands but isn't known any more. Nothing older is taken back. */
  forgottenAt?: number;
  /** Takes back the newest change. All others have been made before `since`, or are its own. */
  takeBack(since: number): TakenBack;
}

const sources = new Set<UndoSource>();

/** Lets Ctrl+Z take back changes that the plan doesn't know. Returns the function that ends this. */
export function addUndoSource(source: UndoSource): () => void {
  sources.add(source);
  return () => sources.delete(source);
}

/** What the person has done on shares, apart from texts. */
let onShares: { at: number; shareName: string }[] = [];

/** Notes that something was done on a share just now. Ctrl+Z leaves it as it is, and says so once. */
export function noteDoneOnShare(shareName: string): void {
  onShares.push({ at: performance.now(), shareName });
}

addUndoSource({
  get newestAt() {
    return onShares.at(-1)?.at ?? Number.NEGATIVE_INFINITY;
  },
  takeBack(since): TakenBack {
    const refused = `What you did on “${onShares.at(-1)?.shareName}” can’t be undone here.`;
    onShares = onShares.filter(({ at }) => at <= since);
    return { refused };
  },
});

/**
 * Takes back the newest change if it is no step of the plan. Returns false if it is one, or if there is none.
 */
function undoBesidePlan({ store, toast }: Pick<ShellCore, 'store' | 'toast'>): boolean {
  for (;;) {
    const planAt = store.newestUndo()?.at ?? Number.NEGATIVE_INFINITY;
    const [source, next] = [...sources].sort((one, other) => other.newestAt - one.newestAt);
    const newestAt = Math.max(planAt, source?.newestAt ?? planAt);
    const forgottenAt = Math.max(
      store.undoForgottenAt,
      ...[...sources].map((each) => each.forgottenAt ?? -1),
    );
    if (newestAt <= forgottenAt) {
      toast(sayUndone(undefined));
      return true;
    }
    if (!source || newestAt === planAt) return false;
    const taken = source.takeBack(Math.max(planAt, next?.newestAt ?? planAt));
    if (!taken) continue;
    const says = 'refused' in taken ? taken.refused : taken.undone && sayUndone(taken.undone);
    if (says) toast(says);
    return true;
  }
}

/**
 * Returns a function that puts back what was drawn in notes until they were as given, and is gone now. Undefined if all
 * is still there.
 */
function drawingReturner(store: PlanStore, before: readonly Note[]): (() => void) | undefined {
  const lost = before.flatMap(({ id, sketches = [] }) => {
    const note = recordById(store.data.notes, id);
    const isLost = (sketch: StoredSketch) => !sameJson(recordById(note?.sketches, sketch.id), sketch);
    return note ? sketches.filter(isLost).map((sketch) => ({ id, sketch })) : [];
  });
  if (lost.length === 0) return undefined;
  return () =>
    store.batch('Put a sketch back', () => {
      for (const { id, sketch } of lost) {
        const { sketches } = recordById(store.data.notes, id) ?? {};
        store.updateNote(id, { sketches: withSketch(sketches, sketch) });
      }
    });
}

/**
 * Undoes the latest change and shows a toast. If this removes the item on the current page, Today is opened. The toast
 * offers to put back what the step had added.
 */
export function undoNewest(shell: Pick<ShellCore, 'store' | 'current' | 'query' | 'go' | 'toast'>): void {
  const { store, current, query, go, toast } = shell;
  if (undoBesidePlan(shell)) return;
  const hadRecord = showsRecord(shell);
  const { trash } = store;
  const drawn = store.data.notes.filter(({ sketches }) => sketches);
  const label = store.undo();
  const [newest] = store.trash;
  const removed = recordById(trash, newest?.id) ? undefined : newest;
  const isPageGone = hadRecord && !showsRecord(shell);
  if (isPageGone) go('today');
  const text = sayUndone(label);
  if (!removed) {
    const returnDrawing = drawingReturner(store, drawn);
    toast(text, returnDrawing && 'Put it back', returnDrawing);
    return;
  }
  const putBack = () => {
    store.restoreFromTrash(removed.id);
    if (isPageGone) go(current, query);
  };
  toast(text, 'Put it back', putBack, () => recordById(store.trash, removed.id) !== undefined);
}
