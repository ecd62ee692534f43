import type { IdMaker } from '#plan/document/ids.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { twinKey } from './block-copies.ts';
import { layoutColumns } from './layout-model.ts';

/** Gives a copied layout, its rows, columns and blocks ids of their own; blocks inside tabs keep theirs. */
export function renewLayoutIds(layout: Dashboard, makeId: IdMaker): Dashboard {
  layout.id = makeId('db');
  for (const row of layout.rows) row.id = makeId('dr');
  for (const column of layoutColumns(layout)) {
    column.id = makeId('dc');
    for (const block of column.blocks) block.id = makeId('bl');
  }
  return layout;
}

/** A copy of a layout whose blocks know which ones they were copied from. */
export function copyLayout(layout: Dashboard, makeId: IdMaker, name: string): Dashboard {
  const copy = { ...structuredClone(layout), name };
  for (const block of layoutColumns(copy).flatMap((column) => column.blocks)) block.twin = twinKey(block);
  return renewLayoutIds(copy, makeId);
}
