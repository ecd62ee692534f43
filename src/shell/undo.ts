import { recordById } from '#foundation/records.ts';
import { applyChanges, isPlainObject, valuesIn } from '#plan/changes/change-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { UndoStep } from '#store/undo-steps.ts';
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

/** The fields in which people write or draw for a while. */
const writtenAtLength = ['sketches', 'note', 'description', 'why', 'plan', 'goingWell', 'couldImprove'];

/** Whether a text, or one of several drawings, is no longer in what is there now. */
function hasLost(was: unknown, is: unknown): boolean {
  const left = JSON.stringify(is ?? '');
  // Without the quotation marks around it, a text is also found within a longer one.
  return [was ?? []].flat().some((part) => !left.includes(JSON.stringify(part).slice(1, -1)));
}

/**
 * Returns a function that puts back what an undone step had written or drawn, beside what was written there since.
 * Undefined if the step had changed several records, or if all words and drawings are still there.
 */
function writingReturner(store: PlanStore, step: UndoStep | undefined): (() => void) | undefined {
  // The history of an event lies in a thread of its own.
  const [change, ...others] = step?.changes.filter(({ key }) => key !== 'threads') ?? [];
  if (!step || change?.k !== 'item' || others.length > 0) return undefined;
  const { before: is, after: was } = change;
  if (!isPlainObject(is) || !isPlainObject(was)) return undefined;
  if (!writtenAtLength.some((field) => hasLost(was[field], is[field]))) return undefined;
  const back = [{ ...change, before: was, after: is }];
  // If the record was deleted meanwhile, it stays so.
  return () => store.batch(step.label, () => applyChanges(store.data, back.filter(valuesIn(store.data))));
}

/**
 * Undoes the latest change and shows a toast. If this removes the item on the current page, Today is opened. The toast
 * offers to put back what the step had added or written.
 */
export function undoNewest(shell: Pick<ShellCore, 'store' | 'current' | 'query' | 'go' | 'toast'>): void {
  const { store, current, query, go, toast } = shell;
  if (undoBesidePlan(shell)) return;
  const hadRecord = showsRecord(shell);
  const { trash } = store;
  const step = store.newestUndo();
  const label = store.undo();
  const [newest] = store.trash;
  const removed = recordById(trash, newest?.id) ? undefined : newest;
  const isPageGone = hadRecord && !showsRecord(shell);
  if (isPageGone) go('today');
  const text = sayUndone(label);
  if (!removed) {
    const returnWriting = writingReturner(store, step);
    toast(text, returnWriting && 'Put it back', returnWriting);
    return;
  }
  const putBack = () => {
    store.restoreFromTrash(removed.id);
    if (isPageGone) go(current, query);
  };
  toast(text, 'Put it back', putBack, () => recordById(store.trash, removed.id) !== undefined);
}
