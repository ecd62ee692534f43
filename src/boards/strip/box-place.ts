import type { BoardKind, BoardRef } from '#foundation/basic-types.ts';
import type { BlockPlace } from '#pages/block-kinds.ts';
import { mainSlot } from '#plan/boards/lanes.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { blockBoardRef } from '#plan/pages/layout-model.ts';

/** The board that a box shows: the one from its settings, else the board of its page. */
export function boardOfBox({
  store,
  block,
  host,
}: Pick<BlockPlace, 'store' | 'host'> & { readonly block: Block }): BoardRef | undefined {
  const chosen = block.config.board
    ? blockBoardRef(block)
    : host && { kind: host.page.view, id: host.page.query };
  const board = chosen && { kind: chosen.kind as BoardKind, id: chosen.id };
  return boardRecord(store.data, board) && board;
}

/** The slot of the board that a box shows. Each slot has its own columns. */
export const slotOf = ({ slot }: BlockConfig): string => (typeof slot === 'string' && slot ? slot : mainSlot);
