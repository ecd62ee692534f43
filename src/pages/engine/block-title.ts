import { currentScreen } from '#foundation/ui/screen-mode.ts';
import { type BlockPlace, blockKind } from '#pages/block-kinds.ts';
import { isArranging } from '#pages/page-state.ts';
import { listFeature } from '#plan/boards/board-features.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { blockCatalog } from '#plan/pages/block-catalog.ts';
import { itemBoxShapeOf } from '#plan/pages/item-box-shapes.ts';

/** The name of a block's kind in the catalog. */
export function kindLabel({ kind }: Pick<Block, 'kind'>): string {
  return blockCatalog.get(kind)?.label ?? 'Block';
}

/** The block's own name for phones, if it has one and the page is drawn for a phone. */
export function shownPhoneName({ phoneName }: Block): string | undefined {
  return (currentScreen() === 'phone' && !isArranging() && phoneName?.trim()) || undefined;
}

/** The name of a block as its heading shows it. Empty if it has none. */
export function blockTitle(block: Block, place: BlockPlace): string {
  return (
    shownPhoneName(block) || block.title || (blockKind(block.kind)?.title?.(block, place) ?? kindLabel(block))
  );
}

/** The kind of a block in words, more exact than its label in the catalog. */
export function blockDisplayName(block: Block): string {
  if (block.kind === 'items') return `${kindLabel(block)} — ${itemBoxShapeOf(block.config).label}`;
  const part = block.kind === 'board' && listFeature(String(block.config.part));
  return part ? part.label : kindLabel(block);
}

/** The heading of a block's settings. */
export function blockSettingsTitle(block: Block): string {
  const name = block.kind === 'items' || block.kind === 'feed' ? kindLabel(block) : blockDisplayName(block);
  return /\b(Box|Block)$/.test(name) ? `${name} Settings` : `${name} Block Settings`;
}
