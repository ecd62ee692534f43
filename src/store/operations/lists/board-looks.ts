import type { BoardKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { cutGraphemes } from '#foundation/text.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import type { ViewPlacement } from '#plan/document/settings-types.ts';
import { boardRecord, boardShowMode } from '#plan/lists/board-reads.ts';
import type { PlanStore } from '#store/plan-store.ts';

const glyphLimit = 24;

function setPlacement(
  store: PlanStore,
  key: 'placeLists' | 'placeNotebooks',
  place: string,
  { mode, ids }: ViewPlacement,
): void {
  const { [place]: _before, ...others } = store.data.settings[key] ?? {};
  const isUsual = mode === 'all' && ids.length === 0;
  store.updateSettings({ [key]: isUsual ? others : { ...others, [place]: { mode, ids: [...ids] } } });
}

/** How boards look and where they show. */
export const boardLookOperations = {
  /** Gives a board an emoji or a built-in icon as its sign; an empty text removes it. */
  setBoardGlyph(this: PlanStore, kind: BoardKind, id: string, text: string): void {
    const board = this.edit(boardRecord(this.data, { kind, id }));
    if (!board) return;
    assignChanges(board, { glyph: cutGraphemes(text.trim(), glyphLimit) || undefined });
  },

  setBoardHue(this: PlanStore, kind: BoardKind, id: string, hue: number | null): void {
    const board = this.edit(boardRecord(this.data, { kind, id }));
    if (!board) return;
    assignChanges(board, { hue: hue ?? undefined });
  },

  /** Sets whether the tasks of a board notify; with null the general setting of the plan applies. */
  setBoardNotify(this: PlanStore, kind: BoardKind, id: string, notify: boolean | null): void {
    const board = this.edit(boardRecord(this.data, { kind, id }));
    if (!board) return;
    assignChanges(board, { notify: notify ?? undefined });
  },

  /** Sets whether the sidebar shows a board always, never, or while it holds something. */
  setBoardShow(this: PlanStore, id: string, kind: BoardKind, mode: 'show' | 'hide' | 'auto'): void {
    const { settings } = this.data;
    const { [id]: _before, ...others } = settings.boardShow ?? {};
    settings.boardShow = others;
    // Only what differs from the default is stored.
    if (boardShowMode(this.data, { kind, id }) !== mode) settings.boardShow = { ...others, [id]: mode };
  },

  /** Archives a board or brings it back. The Inbox can't be archived, because new tasks would vanish with it. */
  archiveBoard(this: PlanStore, kind: BoardKind, id: string, archive = true): void {
    const board = this.edit(boardRecord(this.data, { kind, id }));
    if (!board || Boolean(board.archivedAt) === archive) return;
    if (kind === 'list' && recordById(this.data.lists, id)?.isInbox) return;
    this.checkpoint(archive ? 'Archived the list' : 'Brought the list back');
    assignChanges(board, { archivedAt: archive ? new Date().toISOString() : undefined });
  },

  /** Sets which lists, goals and projects appear in a place of the application. */
  setPlaceLists(this: PlanStore, place: string, placement: ViewPlacement): void {
    setPlacement(this, 'placeLists', place, placement);
  },

  /** Sets which notebooks appear in a place of the application. */
  setPlaceNotebooks(this: PlanStore, place: string, placement: ViewPlacement): void {
    setPlacement(this, 'placeNotebooks', place, placement);
  },
};
