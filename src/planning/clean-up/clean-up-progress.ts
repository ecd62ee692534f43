import { todayKey } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { type CleanupCandidate, type CleanupKind, isOldCandidate } from '#plan/planning/clean-up.ts';
import type { UndoStep } from '#store/undo-steps.ts';

// The clean-up shows the tasks that need a decision as a series of cards. A walk through them lasts for a day. It keeps
// its order while tasks come and go, and continues where it was after a visit to another page.

/** Which tasks the walk includes. */
export type CleanupFilter = 'all' | 'overdue' | 'undated' | 'stale';

/** The id of the card for all tasks that have waited for more than a month. */
export const oldOnes = 'old ones';

/** A walk through the tasks that need a decision. */
export interface CleanupWalk {
  /** The day and the filter with which the walk began. It starts again when one of them changes. */
  readonly key: string;
  /** The ids of the tasks in order, with `oldOnes` for the card of the old tasks. */
  readonly cards: readonly string[];
  readonly old: readonly string[];
  /** The index of the current card. It is past the end when nothing is left. */
  readonly at: number;
  /** The cards left behind, in order, each with the undo step of its answer. One that was skipped has none. */
  readonly answers: readonly { readonly card: string; readonly step: UndoStep | undefined }[];
}

export const cleanupFilter = new Signal<CleanupFilter>('all');

const walk = new Signal<CleanupWalk | undefined>(undefined);

const kindsOf: Readonly<Record<CleanupFilter, readonly CleanupKind[]>> = {
  all: ['overdue', 'expired', 'stale', 'undated'],
  overdue: ['overdue', 'expired'],
  undated: ['undated'],
  stale: ['stale'],
};

/** The tasks that match the current filter. */
export function filteredCandidates(all: readonly CleanupCandidate[]): readonly CleanupCandidate[] {
  const kinds = kindsOf[cleanupFilter.value];
  return all.filter(({ kind }) => kinds.includes(kind));
}

function beginWalk(key: string, candidates: readonly CleanupCandidate[]): CleanupWalk {
  const idsOf = (some: readonly CleanupCandidate[]) => some.map(({ task }) => task.id);
  const old = idsOf(candidates.filter(isOldCandidate));
  const recent = idsOf(candidates.filter((each) => !isOldCandidate(each)));
  return { key, cards: old.length > 0 ? [...recent, oldOnes] : recent, old, at: 0, answers: [] };
}

/** Returns to the first card whose answer was undone meanwhile, in whatever way. */
function withoutUndone(now: CleanupWalk): CleanupWalk {
  const { answers, cards } = now;
  const undone = answers.findIndex(({ step }) => step?.isTakenBack);
  const card = answers[undone]?.card;
  return card === undefined ? now : { ...now, at: cards.indexOf(card), answers: answers.slice(0, undone) };
}

/** The current walk. It skips tasks that were settled meanwhile. */
export function currentWalk(candidates: readonly CleanupCandidate[]): CleanupWalk {
  const key = `${todayKey()}:${cleanupFilter.value}`;
  const now = walk.value?.key === key ? withoutUndone(walk.value) : beginWalk(key, candidates);
  const open = new Set(candidates.map(({ task }) => task.id));
  const isOpen = (card: string) => (card === oldOnes ? now.old.some((id) => open.has(id)) : open.has(card));
  const ahead = now.cards.slice(now.at).findIndex(isOpen);
  return { ...now, at: ahead < 0 ? now.cards.length : now.at + ahead };
}

/** Goes on to the next card. `step` is the undo step of the answer. */
export function stepOn(from: CleanupWalk, step?: UndoStep): void {
  const card = from.cards[from.at];
  if (card === undefined) return;
  walk.value = { ...from, at: from.at + 1, answers: [...from.answers, { card, step }] };
}

/** Returns to the previous card. */
export function stepBack(from: CleanupWalk): void {
  const card = from.answers.at(-1)?.card;
  if (card === undefined) return;
  walk.value = { ...from, at: from.cards.indexOf(card), answers: from.answers.slice(0, -1) };
}

/** Replaces the card for all old tasks by one card for each of them. */
export function unfoldOldOnes(from: CleanupWalk, ids: readonly string[]): void {
  walk.value = { ...from, cards: from.cards.flatMap((card) => (card === oldOnes ? ids : card)) };
}

/** Ends the walk. The next one begins at its first card. */
export function dropWalk(): void {
  walk.value = undefined;
}
