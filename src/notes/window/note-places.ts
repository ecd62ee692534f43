import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { derived } from '#plan/document/derived.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { evaluateFeed, feedWouldShow } from '#plan/feeds/feed.ts';
import { noteItem } from '#plan/feeds/feed-item.ts';
import { normalizeFeedSpec } from '#plan/feeds/feed-spec.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { noteBlockNoteId, noteBlockSource } from '#plan/notes/note-block.ts';
import { buildDefaultLayout } from '#plan/pages/default-layouts.ts';
import { dashboardsFor, ownViewKey } from '#plan/pages/layout-keys.ts';
import { allLayoutBlocks, visibleRows } from '#plan/pages/layout-model.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import { isEmptyRule } from '#plan/rules/rules.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A page on which a note is shown. */
export interface NotePlace {
  label: string;
  page: string;
  query: string;
}

const pages = ['today', 'week', 'tasks', 'habits'] as const;

function feedShows({ data }: PlanStore, { config }: Block, lens: TaskLens | undefined, note: Note): boolean {
  const spec = normalizeFeedSpec(config);
  if (!spec.kinds.includes('note') || (isEmptyRule(spec.rules) && !spec.all)) return false;
  const wrap = config.followsPreset === false ? undefined : lens;
  // Most notes fail this quick check, so that the whole feed doesn't have to be evaluated.
  if (!feedWouldShow(data, spec, noteItem(note), { wrap })) return false;
  return evaluateFeed(data, spec, { wrap }).columns.some(({ items }) =>
    items.some((item) => item.kind === 'note' && item.note.id === note.id),
  );
}

/** Whether a block of a layout shows a note: on its own, with its notebook, or in a Feed Box. */
export function noteShowsOnLayout(
  store: PlanStore,
  layout: Pick<Dashboard, 'rows' | 'lens'>,
  note: Note,
): boolean {
  return allLayoutBlocks({ rows: visibleRows(layout) }).some((block) => {
    if (block.kind === 'feed') return feedShows(store, block, layout.lens, note);
    if (block.kind !== 'note' && block.kind !== 'notepad') return false;
    if (noteBlockSource(block) === 'note') return noteBlockNoteId(block) === note.id;
    return Boolean(note.notebookId) && block.config.notepadId === note.notebookId;
  });
}

function findPlaces(store: PlanStore, note: Note): NotePlace[] {
  const { data } = store;
  const views = dashboardsFor(data, ownViewKey)
    .filter((view) => noteShowsOnLayout(store, view, note))
    .map(({ id, name }) => ({ label: name.trim() || 'Untitled view', page: 'views', query: id }));
  const shown = pages
    .filter((page) => {
      const layout = store.activeLayout(page) ?? buildDefaultLayout(store.id, page, '');
      return noteShowsOnLayout(store, layout, note);
    })
    .map((page) => ({ label: pageLabel(page), page, query: '' }));
  const board = listBoards(data).find(({ id }) => id === note.attachedToId);
  const boards = board ? [{ label: board.name, page: board.kind, query: board.id }] : [];
  return [...views, ...shown, ...boards];
}

// Cached, because every redraw of an open note needs it, and finding the places evaluates all Feed Boxes.
const placesNow = derived((plan, store: PlanStore, noteId: string, _today: DayKey): readonly NotePlace[] => {
  const note = recordById(plan.notes, noteId);
  return note ? findPlaces(store, note) : [];
});

/** The pages on which a note is shown. */
export function placesOfNote(store: PlanStore, noteId: string): readonly NotePlace[] {
  return placesNow(store.data, store, noteId, todayKey());
}
