import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { shareInSpace } from '#plan/lists/spaces.ts';
import { pageDisplayTitle } from '#plan/notes/note-title.ts';
import type { Candidate, SearchResultKind } from '#plan/search/search.ts';
import type { Share, SharedRecord } from '#plan/sharing/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

const kindOf = ({ board_kind: kind }: Share): SearchResultKind =>
  kind === 'view' ? 'dashboard' : kind === 'notebook' ? 'notepad' : 'list';

// Kept with their records, because every typed letter searches all of them.
const candidates = new WeakMap<SharedRecord, Candidate>();

/** A task or page of a share with the given title. */
function candidateOf(record: SharedRecord, detail: string): Candidate {
  const known = candidates.get(record);
  if (known?.detail === detail) return known;
  const { kind, record_id: id, share_id: shareId, data } = record;
  const where = { id, detail, shareId };
  const candidate: Candidate =
    kind === 'task'
      ? { ...where, kind, title: data.title, body: data.note, muted: data.status === 'done' }
      : { ...where, kind: 'page', title: pageDisplayTitle(data), body: data.body };
  candidates.set(record, candidate);
  return candidate;
}

/** What others share with the person, in the current space: lists, views and notebooks, with their tasks and pages. */
export function sharedCandidates({ data: plan }: Pick<PlanStore, 'data'>): Candidate[] {
  const engine = getShareEngine();
  if (!engine) return [];
  const shares = engine.incoming().filter(({ id, meta }) => !meta?.gone && shareInSpace(plan, id));
  // A task can be on a shared list and on a shared view that shows the list.
  const found = new Map<string, Candidate>();
  for (const share of shares) {
    const { id: shareId, name, owner_id: owner } = share;
    const title = name || 'Untitled';
    found.set(shareId, { kind: kindOf(share), id: shareId, title, detail: 'shared with you', shareId });
    for (const record of engine.recordsOf(shareId)) {
      const key = `${owner} ${record.record_id}`;
      if (!found.has(key)) found.set(key, candidateOf(record, title));
    }
  }
  return [...found.values()];
}
