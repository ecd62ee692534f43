import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import type { DrawnPage } from './drawn-page.ts';

/** The stored layout and id of a drawn block. */
export interface BlockTarget {
  layout: Dashboard;
  blockId: string;
}

function columnBlocks(layout: Dashboard): Block[] {
  return layoutColumns(layout).flatMap(({ blocks }) => blocks);
}

/**
 * The stored layout that an edit of a drawn page changes. A page that nobody has arranged yet is drawn from a built-in
 * layout. In that case a copy is stored first, with the same rows.
 */
export function editableLayout({ store, layout, host }: DrawnPage): Dashboard {
  if (!layout.id.startsWith('builtin-') || !host) return layout;
  const { target = '' } = layout;
  const { view, query } = host.page;
  // The page may be shown within another one, and then the address names the outer page.
  return store.editableDefault(view === target ? layoutKeyFor(view, query) : target);
}

/**
 * The stored block that an edit of a drawn block changes. In a new copy of a built-in layout it is found by its
 * position.
 */
export function editableBlockTarget(page: DrawnPage, blockId: string): BlockTarget {
  const { layout } = page;
  const copy = editableLayout(page);
  if (copy === layout) return { layout, blockId };
  const drawn = columnBlocks(layout);
  const index = drawn.findIndex(({ id }) => id === blockId);
  const kind = drawn[index]?.kind;
  const stored = columnBlocks(copy);
  const twin = stored[index]?.kind === kind ? stored[index] : stored.find((block) => block.kind === kind);
  // Blocks inside tabs keep their id in the copy.
  return { layout: copy, blockId: twin?.id ?? blockId };
}
