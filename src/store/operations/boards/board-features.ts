import type { BoardKind, BoardRef } from '#foundation/basic-types.ts';
import {
  boardKindForFeatures,
  boardKindRanks,
  listFeature,
  listFeatures,
} from '#plan/boards/board-features.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { boardRecord, boardTitleOf } from '#plan/lists/board-reads.ts';
import { removeLayoutBlock } from '#plan/pages/layout-edits.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The block of a layout that shows a part of its board. */
function partBlock(layout: Dashboard | null, part: string): Block | undefined {
  return (layout ? layoutColumns(layout) : [])
    .flatMap((column) => column.blocks)
    .find((block) => block.kind === 'board' && block.config.part === part);
}

/** Stores on the board itself which features are on, for those that no block of its page shows. */
function setStoredFeatures(store: PlanStore, ref: BoardRef, on: ReadonlySet<string>): void {
  const board = store.edit(boardRecord(store.data, ref));
  if (!board) return;
  const features = new Set(board.features);
  for (const { id, pane, blocks } of listFeatures) {
    if (!pane || blocks.length > 0) continue;
    if (on.has(id)) features.add(id);
    else features.delete(id);
  }
  assignChanges(board, { features: features.size ? [...features] : undefined });
}

/** Which features a board has. */
export const boardFeatureReads = {
  /** The ids of the features that are on. */
  boardFeatures(this: PlanStore, kind: BoardKind, id: string): Set<string> {
    const board = boardRecord(this.data, { kind, id });
    if (!board) return new Set();
    const shown = listFeatures.filter(({ blocks: [part] }) => part && this.hasBoardPart(kind, id, part));
    const stored = (board.features ?? []).filter(listFeature);
    return new Set([...(kind === 'goal' ? ['goal'] : []), ...shown.map((feature) => feature.id), ...stored]);
  },

  /** Whether the page of a board shows one of the parts that a board can have. */
  hasBoardPart(this: PlanStore, kind: BoardKind, id: string, part: string): boolean {
    return partBlock(this.activeLayout(layoutKeyFor(kind, id)), part) !== undefined;
  },
};

/** The features that a board has besides its tasks. */
export const boardFeatureOperations = {
  /** Puts a part of a board on its page, or takes it off. */
  setBoardPart(this: PlanStore, kind: BoardKind, id: string, part: string, on: boolean): void {
    if (this.hasBoardPart(kind, id, part) === on) return;
    const layout = this.editableDefault(layoutKeyFor(kind, id));
    const block = partBlock(layout, part);
    if (block) {
      if (!on) removeLayoutBlock(layout, block.id);
    } else if (on) {
      const column = layout.rows.at(-1)?.columns[0];
      if (column) this.addBlock(layout.id, column.id, 'board', 0, { part });
    }
  },

  /**
   * Switches a feature of a board on or off, together with the features that require it. The features decide of which
   * kind a board is, so the board that is returned may be another one.
   */
  setBoardFeature(this: PlanStore, kind: BoardKind, id: string, featureId: string, on: boolean): BoardRef {
    const before: BoardRef = { kind, id };
    if (!boardRecord(this.data, before) || !listFeature(featureId)) return before;
    const features = this.boardFeatures(kind, id);
    if (on) features.add(featureId);
    else {
      features.delete(featureId);
      for (const other of listFeatures) if (other.requires.includes(featureId)) features.delete(other.id);
    }
    const needed = boardKindForFeatures(features);
    const staysHigher = on && boardKindRanks[kind] > boardKindRanks[needed];
    const newKind = staysHigher ? kind : needed;

    const label =
      newKind === kind
        ? `Switched a feature ${on ? 'on' : 'off'}`
        : `Changed what ${boardTitleOf(this.data, id)} is`;
    return this.batch(label, () => {
      const board = this.convertBoard(kind, id, newKind);
      for (const feature of listFeatures) {
        for (const part of feature.blocks) {
          this.setBoardPart(board.kind, board.id, part, features.has(feature.id));
        }
      }
      setStoredFeatures(this, board, features);
      return board;
    });
  },
};
