import type { IdMaker } from '#plan/document/ids.ts';
import type { DashboardColumn, DashboardRow, RowPart } from '#plan/document/layout-types.ts';
import { type LayoutRows, layoutRowNames, locateBlock, rowOfColumn } from './layout-model.ts';
import { dropIndex } from './reorder.ts';

// Each edit changes the given layout in place and returns it. Nothing changes if the edit refers to something that the
// layout does not have, or if it would leave the layout without a row or a row without a column. Indexes to insert at
// are counted before the moved item is taken out.

/** A row with one empty column. */
export function newLayoutRow(makeId: IdMaker, part?: RowPart): DashboardRow {
  return {
    id: makeId('dr'),
    ...(part && { part }),
    height: 0,
    columns: [{ id: makeId('dc'), span: 1, blocks: [] }],
  };
}

function putAt<T>(list: T[], item: T, index: number): void {
  list.splice(Math.max(0, index), 0, item);
}

/** Puts an empty row into a layout; a negative index is the end. */
export function insertLayoutRow<Layout extends LayoutRows>(
  layout: Layout,
  makeId: IdMaker,
  index = -1,
  part?: RowPart,
): Layout {
  putAt(layout.rows, newLayoutRow(makeId, part), index < 0 ? layout.rows.length : index);
  return layout;
}

/** Takes a row out; its blocks go to the row above, or from the first row to the one that follows. */
export function removeLayoutRow<Layout extends LayoutRows>(layout: Layout, rowId: string): Layout {
  const index = layout.rows.findIndex((row) => row.id === rowId);
  if (index < 0 || layout.rows.length < 2) return layout;
  const [removed] = layout.rows.splice(index, 1);
  const blocks = removed?.columns.flatMap((column) => column.blocks) ?? [];
  layout.rows[Math.max(0, index - 1)]?.columns[0]?.blocks.push(...blocks);
  return layout;
}

/** Moves a row before the one at an index. */
export function moveLayoutRow<Layout extends LayoutRows>(
  layout: Layout,
  rowId: string,
  index: number,
): Layout {
  const from = layout.rows.findIndex((row) => row.id === rowId);
  const [row] = from < 0 ? [] : layout.rows.splice(from, 1);
  if (row) putAt(layout.rows, row, dropIndex(from, index));
  return layout;
}

/** Gives a row a height in pixels; 0 is as tall as its contents. */
export function setLayoutRowHeight<Layout extends LayoutRows>(
  layout: Layout,
  rowId: string,
  pixels: number,
): Layout {
  const row = layout.rows.find(({ id }) => id === rowId);
  if (row) row.height = Math.max(0, Math.round(pixels) || 0);
  return layout;
}

/** Moves a block before the one at an index of a column. */
export function moveLayoutBlock<Layout extends LayoutRows>(
  layout: Layout,
  blockId: string,
  columnId: string,
  index: number,
): Layout {
  const place = locateBlock(layout, blockId);
  const target = rowOfColumn(layout, columnId)?.columns.find(({ id }) => id === columnId);
  if (!place || !target) return layout;
  const [block] = place.column.blocks.splice(place.blockIndex, 1);
  if (block) putAt(target.blocks, block, dropIndex(place.blockIndex, index, target === place.column));
  return layout;
}

/** Takes a block out. If its column is then empty and the row has others, the column is removed too. */
export function removeLayoutBlock<Layout extends LayoutRows>(layout: Layout, blockId: string): Layout {
  const place = locateBlock(layout, blockId);
  if (!place) return layout;
  place.column.blocks.splice(place.blockIndex, 1);
  if (!place.column.blocks.length && place.row.columns.length > 1) {
    place.row.columns.splice(place.columnIndex, 1);
  }
  return layout;
}

/** Moves a column before the one at an index of a row; the only column of a row does not leave it. */
export function moveLayoutColumn<Layout extends LayoutRows>(
  layout: Layout,
  columnId: string,
  rowId: string,
  index: number,
): Layout {
  const source = rowOfColumn(layout, columnId);
  const target = layout.rows.find((row) => row.id === rowId);
  if (!source || !target || (source !== target && source.columns.length < 2)) return layout;
  const from = source.columns.findIndex((column) => column.id === columnId);
  const [column] = source.columns.splice(from, 1);
  if (column) putAt(target.columns, column, dropIndex(from, index, source === target));
  return layout;
}

/** Takes a column out; its blocks go to the column on its left, or from the first to the one that follows. */
export function removeLayoutColumn<Layout extends LayoutRows>(layout: Layout, columnId: string): Layout {
  const row = rowOfColumn(layout, columnId);
  if (!row || row.columns.length < 2) return layout;
  const index = row.columns.findIndex((column) => column.id === columnId);
  const [removed] = row.columns.splice(index, 1);
  row.columns[Math.max(0, index - 1)]?.blocks.push(...(removed?.blocks ?? []));
  return layout;
}

function joinColumns([first, ...others]: DashboardColumn[]): DashboardColumn[] {
  if (!first) return [];
  return [{ ...first, span: 1, blocks: [first, ...others].flatMap((column) => column.blocks) }];
}

/** Puts all blocks of a row into its first column, in every row that has several. */
export function singleColumnRows<Layout extends LayoutRows>(layout: Layout): Layout {
  for (const row of layout.rows) {
    if (row.columns.length > 1) row.columns = joinColumns(row.columns);
  }
  return layout;
}

/** Where a page puts a new row: on the page of an item after the last body row, or before its footer; −1 is the end. */
export function bodyRowInsertIndex(layout: LayoutRows, onItemPage: boolean): number {
  if (!onItemPage) return -1;
  const parts = layoutRowNames(layout, true).map(({ part }) => part);
  const lastBody = parts.lastIndexOf('body');
  return lastBody < 0 ? parts.indexOf('footer') : lastBody + 1;
}
