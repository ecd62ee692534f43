import { compareKeys, compareNames } from '#foundation/ordering.ts';
import { cutText } from '#foundation/text.ts';
import type { LinkChoices } from '#foundation/ui/link-chips.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isOfferedForLinks, openPlaceId } from '#tasks/linkable-items.ts';
import { noteLabel } from '#tasks/note-label.ts';

const longestLabel = 60;

const openGoals = derived((plan: PlanDocument) =>
  plan.goals
    .filter(({ status, archivedAt }) => !archivedAt && status !== 'released')
    .sort((a, b) => compareNames(a.title, b.title)),
);

const writtenNotes = derived((plan: PlanDocument, home: string) =>
  plan.notes
    .filter((note) => (note.title.trim() || note.body.trim()) && isOfferedForLinks(plan, { note }, home))
    .sort((a, b) => compareKeys(b.updatedAt ?? b.createdAt, a.updatedAt ?? a.createdAt))
    .map((note) => ({ id: note.id, label: cutText(noteLabel(note, longestLabel), longestLabel) })),
);

/** The goals that an item isn't linked to yet. */
export function goalLinkChoices(plan: PlanDocument, linkedIds: ReadonlySet<string>): LinkChoices {
  const goals = openGoals(plan).filter(({ id }) => !linkedIds.has(id));
  return { kind: 'Goal', options: goals.map(({ id, title }) => ({ key: `goal:${id}`, label: title })) };
}

/** The notes that an item isn't linked to yet, the most recently edited first. */
export function noteLinkChoices(plan: PlanDocument, linkedIds: ReadonlySet<string>): LinkChoices {
  const notes = writtenNotes(plan, openPlaceId()).filter(({ id }) => !linkedIds.has(id));
  return { kind: 'Note', options: notes.map(({ id, label }) => ({ key: `note:${id}`, label })) };
}
