import type { Block } from '#plan/document/layout-types.ts';
import { type LayoutRows, layoutColumns } from './layout-model.ts';

/** What the copies of one block share: the id of the block that all of them were copied from. */
export function twinKey(block: Pick<Block, 'id' | 'twin'>): string {
  return block.twin ?? block.id;
}

function sameContents(one: Block, other: Block): boolean {
  const contentsOf = ({ kind, title, config }: Block) => JSON.stringify([kind, title || '', config ?? {}]);
  return contentsOf(one) === contentsOf(other);
}

/**
 * The block in another layout that corresponds to a block: its copy, or else the only block there that has the same
 * contents and is not a copy of another one. Blocks inside tabs are ignored.
 */
export function findTwinBlock(layout: LayoutRows, block: Block): Block | undefined {
  const blocks = layoutColumns(layout).flatMap((column) => column.blocks);
  const copy = blocks.find((other) => twinKey(other) === twinKey(block));
  if (copy) return copy;
  const alike = blocks.filter((other) => !other.twin && sameContents(other, block));
  return alike.length === 1 ? alike[0] : undefined;
}
