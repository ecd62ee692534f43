import { layoutKeyFor } from '#pages/model/layout-keys.ts';
import { layoutColumns } from '#pages/model/layout-model.ts';
import type { Block, Dashboard } from '#store/model/layout-types.ts';
import type { DrawnPage } from './drawn-page.ts';

/** Where a drawn block is stored. */
export interface BlockTarget {
  layout: Dashboard;
  blockId: string;
}

function columnBlocks(layout: Dashboard): Block[] {
  return layoutColumns(layout).flatMap(({ blocks }) => blocks);
}

/**
 * The stored block that an edit of a drawn one changes. A page that nobody has arranged yet is drawn from a layout
 * that is not stored: it is stored then, and the block there that stands in the same place is the one.
 */
export function editableBlockTarget({ store, layout, host }: DrawnPage, blockId: string): BlockTarget {
  if (!layout.id.startsWith('builtin-') || !host) return { layout, blockId };
  const { target = '' } = layout;
  const { view, query } = host.page;
  // A page shown within another is not the one that the address names.
  const copy = store.editableDefault(view === target ? layoutKeyFor(view, query) : target);
  const drawn = columnBlocks(layout);
  const index = drawn.findIndex(({ id }) => id === blockId);
  const kind = drawn[index]?.kind;
  const stored = columnBlocks(copy);
  const twin = stored[index]?.kind === kind ? stored[index] : stored.find((block) => block.kind === kind);
  // Blocks inside tabs have the same id in both.
  return { layout: copy, blockId: twin?.id ?? blockId };
}
