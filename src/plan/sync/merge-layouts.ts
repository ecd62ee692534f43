import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { buildDefaultLayout, defaultLayoutIds } from '#plan/pages/default-layouts.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import { alike, mergeJsonValues } from './merge-values.ts';

type Layouts = readonly Dashboard[];

const placeKey = (layout: Dashboard, block: Block) => `${layout.id} ${block.id}`;

/** The blocks of some layouts, each with the column in which it stands. */
function placesIn(layouts: Layouts) {
  return layouts.flatMap((layout) =>
    layoutColumns(layout).flatMap(({ id, blocks }) =>
      blocks.map((block) => ({ key: placeKey(layout, block), block, column: id })),
    ),
  );
}

/** The keys of the blocks that stand in two places of a layout. */
function keysFoundTwice(layouts: Layouts): string[] {
  const found = new Set<string>();
  return placesIn(layouts).flatMap(({ key }) => {
    if (found.has(key)) return key;
    found.add(key);
    return [];
  });
}

/** The layouts with each block replaced by what `change` returns, or without it if that is nothing. */
function withBlocks(
  layouts: Layouts,
  change: (key: string, block: Block, column: string) => Block | undefined,
): Dashboard[] {
  return layouts.map((layout) => ({
    ...layout,
    rows: layout.rows.map((row) => ({
      ...row,
      columns: row.columns.map((column) => ({
        ...column,
        blocks: column.blocks.flatMap((block) => change(placeKey(layout, block), block, column.id) ?? []),
      })),
    })),
  }));
}

/** The default layouts that both sides have made since, as they were before anybody arranged them. */
function madeOnBoth(base: Layouts, mine: Layouts, theirs: Layouts): Layouts {
  const has = (layouts: Layouts, id: string) => layouts.some((layout) => layout.id === id);
  return mine.flatMap(({ id, target, isDefault, name, order }) => {
    if (!isDefault || !target || has(base, id) || !has(theirs, id)) return [];
    const layout = buildDefaultLayout(defaultLayoutIds(target), target, name);
    return layout.id === id ? { ...layout, isDefault, order } : [];
  });
}

/**
 * Merges the layouts of pages that were both made from `base`. What a block contains is merged apart from where it
 * stands: otherwise, a block that was moved on one side and changed on the other would be on the page twice.
 */
export function mergeLayouts(base: Layouts, mine: Layouts, theirs: Layouts): Layouts {
  if (alike(mine, theirs) || alike(theirs, base)) return mine;
  if (alike(mine, base)) return theirs;
  const before = [...base, ...madeOnBoth(base, mine, theirs)];
  // Older plans can contain a block twice. Both may have been changed since, so each is merged where it stands.
  const twice = new Set([before, mine, theirs].flatMap(keysFoundTwice));
  const byKey = (layouts: Layouts) =>
    new Map(
      placesIn(layouts).flatMap((place) => (twice.has(place.key) ? [] : [[place.key, place] as const])),
    );
  const [old, own, other] = [byKey(before), byKey(mine), byKey(theirs)];
  const contents = new Map<string, Block>();
  for (const [key, { block }] of own) {
    const changed = other.get(key)?.block;
    if (changed) contents.set(key, mergeJsonValues(old.get(key)?.block, block, changed) as Block);
  }
  const settled = (layouts: Layouts) => withBlocks(layouts, (key, block) => contents.get(key) ?? block);
  const merged = mergeJsonValues(settled(before), settled(mine), settled(theirs)) as Dashboard[];

  // A block that both sides have stands where the side that has moved it has put it.
  const isInPlace = (key: string, column: string) => {
    const [was, here, there] = [old, own, other].map((places) => places.get(key)?.column);
    return column === (here === was ? there : here);
  };
  const placed = new Set(placesIn(merged).flatMap(({ key, column }) => (isInPlace(key, column) ? key : [])));
  return withBlocks(merged, (key, block, column) =>
    placed.has(key) && !isInPlace(key, column) ? undefined : block,
  );
}

/** Merges what two plans have under a key that has no rules of its own. */
export function mergeOtherKey(
  key: keyof PlanDocument,
  base: Partial<PlanDocument>,
  mine: PlanDocument,
  theirs: PlanDocument,
): unknown {
  const isLayouts = key === 'dashboards' && mine[key] && theirs[key];
  if (!isLayouts) return mergeJsonValues(base[key], mine[key], theirs[key]);
  return mergeLayouts(base[key] ?? [], mine[key], theirs[key]);
}
