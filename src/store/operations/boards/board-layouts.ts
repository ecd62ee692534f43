import type { BoardKind } from '#foundation/basic-types.ts';
import { bandSlot, mainSlot } from '#plan/boards/lanes.ts';
import type { Block, BlockConfig, Dashboard, DashboardRow, RowPart } from '#plan/document/layout-types.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { boardKindOf } from '#plan/lists/board-reads.ts';
import { insertLayoutRow } from '#plan/pages/layout-edits.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import { allLayoutBlocks, layoutWidth, rowOfPart } from '#plan/pages/layout-model.ts';
import { starterTextBlock } from '#plan/pages/own-views.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** How a band above or below a board's columns shows. */
export type BandState = 'off' | 'open' | 'folded';

/** The part of a board's page that holds the lanes of a band. */
const partOfBand = (slot: string): RowPart => (slot === bandSlot ? 'header' : 'footer');

function bandRow(layout: Dashboard | null, slot: string): DashboardRow | undefined {
  return layout ? rowOfPart(layout, partOfBand(slot)) : undefined;
}

/** The block that shows the columns of a board. */
function mainBlock(layout: Dashboard | null): Block | undefined {
  if (!layout) return undefined;
  return allLayoutBlocks(layout).find(
    ({ kind, config }) => kind === 'items' && (config.slot ?? mainSlot) === mainSlot,
  );
}

/** How the page of a board is laid out. */
export const boardLayoutReads = {
  /** Whether the page of a board shows a band. A page that nobody has arranged shows all bands. */
  hasBoardBand(this: PlanStore, kind: BoardKind, id: string, slot: string): boolean {
    const layout = this.activeLayout(layoutKeyFor(kind, id));
    if (!layout) return true;
    const row = bandRow(layout, slot);
    return row !== undefined && !row.hidden;
  },

  bandFolded(this: PlanStore, kind: BoardKind, id: string, slot: string): boolean {
    const row = bandRow(this.activeLayout(layoutKeyFor(kind, id)), slot);
    return row?.folded === true || this.data.settings.boardFolded?.[`${id}:${slot}`] === true;
  },

  boardBandState(this: PlanStore, kind: BoardKind, id: string, slot: string): BandState {
    if (!this.hasBoardBand(kind, id, slot)) return 'off';
    return this.bandFolded(kind, id, slot) ? 'folded' : 'open';
  },

  /** Whether a band of a board is folded, for callers that know only the board's id. */
  isBandFolded(this: PlanStore, boardId: string, slot: string): boolean {
    return this.bandFolded(boardKindOf(this.data, boardId), boardId, slot);
  },

  /** How the columns of a board are shown: the settings of the block that holds them. */
  mainBlockView(this: PlanStore, kind: BoardKind, id: string): BlockConfig {
    return mainBlock(this.activeLayout(layoutKeyFor(kind, id)))?.config ?? {};
  },

  boardWidth(this: PlanStore, kind: BoardKind, id: string): NonNullable<Dashboard['width']> {
    return layoutWidth(this.activeLayout(layoutKeyFor(kind, id)) ?? {});
  },

  boardHeight(this: PlanStore, kind: BoardKind, id: string): NonNullable<Dashboard['height']> {
    return this.activeLayout(layoutKeyFor(kind, id))?.height ?? 'page';
  },
};

/** How the page of a board is laid out, as far as that belongs to the board. */
export const boardLayoutOperations = {
  /** Shows or hides a band. If the page has no row for the band yet, it gets one. */
  setBoardBand(this: PlanStore, kind: BoardKind, id: string, slot: string, on: boolean): void {
    const layout = this.editableDefault(layoutKeyFor(kind, id));
    const row = bandRow(layout, slot);
    if (row) assignChanges(row, { hidden: on ? undefined : true });
    else if (on) {
      const part = partOfBand(slot);
      const title = rowOfPart(layout, 'title');
      const behindTitle = title ? layout.rows.indexOf(title) + 1 : 0;
      insertLayoutRow(layout, this.id, part === 'header' ? behindTitle : -1, part);
    }
  },

  setBoardBandState(this: PlanStore, kind: BoardKind, id: string, slot: string, state: BandState): void {
    this.setBoardBand(kind, id, slot, state !== 'off');
    const { settings } = this.data;
    const { [`${id}:${slot}`]: _before, ...others } = settings.boardFolded ?? {};
    const row = bandRow(this.activeLayout(layoutKeyFor(kind, id)), slot);
    const folded = state === 'folded' || undefined;
    if (row) assignChanges(row, { folded });
    settings.boardFolded = folded && !row ? { ...others, [`${id}:${slot}`]: true } : others;
  },

  /** Changes how the columns of a board are shown; undefined removes a setting. */
  setMainBlockView(this: PlanStore, kind: BoardKind, id: string, changes: BlockConfig): void {
    this.batch('Changed how it is shown', () => {
      const block = mainBlock(this.editableDefault(layoutKeyFor(kind, id)));
      if (block) assignChanges(block.config, changes);
    });
  },

  setListShape(this: PlanStore, listId: string, shape: string): void {
    this.setMainBlockView('list', listId, { shape });
  },

  /** Gives a new board its shape. Columns side by side are the default and need no setting. */
  setBoardShape(this: PlanStore, kind: BoardKind, id: string, shape: string): void {
    if (shape !== 'kanban') this.setMainBlockView(kind, id, { shape });
  },

  /** Changes how the page of a list looks. For a shared board, `id` is "shared:" followed by the board's id. */
  setListLook(this: PlanStore, id: string, look: Record<string, unknown>): void {
    const { listLook } = this.data.settings;
    this.checkpoint('Changed how it is shown');
    this.updateSettings({ listLook: { ...listLook, [id]: { ...listLook?.[id], ...look } } });
  },

  setBoardWidth(this: PlanStore, kind: BoardKind, id: string, width: NonNullable<Dashboard['width']>): void {
    this.batch('Changed the page', () =>
      this.setLayoutWidth(this.editableDefault(layoutKeyFor(kind, id)).id, width),
    );
  },

  setBoardHeight(
    this: PlanStore,
    kind: BoardKind,
    id: string,
    height: NonNullable<Dashboard['height']>,
  ): void {
    this.batch('Changed the page', () =>
      this.setLayoutHeight(this.editableDefault(layoutKeyFor(kind, id)).id, height),
    );
  },

  /** Puts the text that explains arranging at the top of a board's page. */
  addStarterText(this: PlanStore, kind: BoardKind, id: string): void {
    const layout = this.editableDefault(layoutKeyFor(kind, id));
    const row = rowOfPart(layout, 'header') ?? layout.rows[0];
    if (!row) return;
    delete row.hidden;
    row.columns[0]?.blocks.unshift(starterTextBlock(this.id));
  },
};
