import { todayKey } from '#foundation/dates.ts';
import { Remembered } from '#foundation/reads.ts';
import { type CleanupCandidate, type CleanupKind, isOldCandidate } from '#plan/planning/clean-up.ts';
import type { UndoStep } from '#store/undo-steps.ts';

// The person walks through the tasks that ask for a decision, a card at a time. The walk lasts as long as its day: it
// keeps its order while tasks come and go, and somebody who comes back goes on where they were.

/** Which tasks the person walks through. */
export type CleanupFilter = 'all' | 'overdue' | 'undated' | 'stale';

/** The card that stands for all tasks that have waited for more than a month. */
export const oldOnes = 'old ones';

/** A walk through the tasks that ask for a decision. */
export interface CleanupWalk {
  /** The day and the filter that it was begun with. */
  readonly key: string;
  /** The ids of its tasks in order, and the card for the old ones. */
  readonly cards: readonly string[];
  readonly old: readonly string[];
  /** Which card is shown; past the last one, nothing is left. */
  readonly at: number;
  /** What takes back the answer to the last card, and which card that was. */
  readonly answer?: { readonly step: UndoStep; readonly card: string } | undefined;
}

export const cleanupFilter = new Remembered<CleanupFilter>('all');

const walk = new Remembered<CleanupWalk | undefined>(undefined);

const kindsOf: Readonly<Record<CleanupFilter, readonly CleanupKind[]>> = {
  all: ['overdue', 'expired', 'stale', 'undated'],
  overdue: ['overdue', 'expired'],
  undated: ['undated'],
  stale: ['stale'],
};

/** The tasks that the filter lets through. */
export function filteredCandidates(all: readonly CleanupCandidate[]): readonly CleanupCandidate[] {
  const kinds = kindsOf[cleanupFilter.value];
  return all.filter(({ kind }) => kinds.includes(kind));
}

function beginWalk(key: string, candidates: readonly CleanupCandidate[]): CleanupWalk {
  const idsOf = (some: readonly CleanupCandidate[]) => some.map(({ task }) => task.id);
  const old = idsOf(candidates.filter(isOldCandidate));
  const recent = idsOf(candidates.filter((each) => !isOldCandidate(each)));
  return { key, cards: old.length > 0 ? [...recent, oldOnes] : recent, old, at: 0 };
}

/** Back at the last card if its answer was taken back meanwhile, by whatever way. */
function withoutUndone(now: CleanupWalk): CleanupWalk {
  const { answer, cards } = now;
  return answer?.step.isTakenBack ? { ...now, at: cards.indexOf(answer.card), answer: undefined } : now;
}

/** The walk as it stands: past the tasks that were decided on meanwhile, here or elsewhere. */
export function currentWalk(candidates: readonly CleanupCandidate[]): CleanupWalk {
  const key = `${todayKey()}:${cleanupFilter.value}`;
  const now = walk.value?.key === key ? withoutUndone(walk.value) : beginWalk(key, candidates);
  const open = new Set(candidates.map(({ task }) => task.id));
  const isOpen = (card: string) => (card === oldOnes ? now.old.some((id) => open.has(id)) : open.has(card));
  const ahead = now.cards.slice(now.at).findIndex(isOpen);
  return { ...now, at: ahead < 0 ? now.cards.length : now.at + ahead };
}

/** Goes on to the next card; the step takes the answer back. */
export function stepOn(from: CleanupWalk, step?: UndoStep): void {
  const card = from.cards[from.at];
  const answer = step && card !== undefined ? { step, card } : undefined;
  walk.value = { ...from, at: from.at + 1, answer };
}

/** Shows a card again whose answer was taken back. */
export function returnTo(card: string): void {
  const at = walk.value?.cards.indexOf(card) ?? -1;
  if (walk.value && at >= 0) walk.value = { ...walk.value, at, answer: undefined };
}

/** Puts the old tasks in place of the card that stands for them. */
export function unfoldOldOnes(from: CleanupWalk, ids: readonly string[]): void {
  walk.value = { ...from, cards: from.cards.flatMap((card) => (card === oldOnes ? ids : card)) };
}

/** Lets go of the walk: the next one begins at its first card. */
export function dropWalk(): void {
  walk.value = undefined;
}
