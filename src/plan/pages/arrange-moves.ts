import type { IdMaker } from '#plan/document/ids.ts';
import type { Block, Dashboard, DashboardRow, RowPart } from '#plan/document/layout-types.ts';
import { newLayoutRow } from './layout-edits.ts';
import { isItemLayoutKey } from './layout-keys.ts';
import {
  layoutRowNames,
  locateBlock,
  maxColumnsFor,
  maxRows,
  type RowName,
  visibleRowBlocks,
} from './layout-model.ts';

// Each move changes the given layout in place and returns whether it did. One that can't be made leaves the layout as
// it was.

/** Which side of another block a block goes to. */
export type BlockSide = 'above' | 'below' | 'left' | 'right';

let made = 0;

/** Makes ids for rows and columns that are added while arranging. */
const arrangeIdMaker: IdMaker = (prefix) => `${prefix}-a${Date.now().toString(36)}${(made++).toString(36)}`;

/** The names and parts of a layout's rows on the page that it is for. */
export function rowNamesOf(layout: Dashboard): RowName[] {
  return layoutRowNames(layout, isItemLayoutKey(layout.target ?? ''));
}

/** Whether a layout has room for one more row. */
export function canAddRow({ rows }: Pick<Dashboard, 'rows'>): boolean {
  return rows.length < maxRows;
}

/** Whether a row stays when it is emptied. */
function isKeptRow({ fixed, part }: RowName): boolean {
  return fixed || part === 'title';
}

/**
 * Takes a block out of a layout. If this leaves its column or row empty, that is removed too, unless the page needs it.
 */
export function takeBlockOut(layout: Dashboard, blockId: string): Block | undefined {
  const place = locateBlock(layout, blockId);
  if (!place) return undefined;
  const { row, rowIndex, column, columnIndex, blockIndex } = place;
  const names = rowNamesOf(layout);
  const name = names[rowIndex];
  const [block] = column.blocks.splice(blockIndex, 1);
  if (column.blocks.length === 0 && row.columns.length > 1) row.columns.splice(columnIndex, 1);
  const isEmpty = row.columns.every(({ blocks }) => blocks.length === 0);
  const hasOtherBody = names.filter(({ part }) => part === 'body').length > 1;
  if (isEmpty && hasOtherBody && name && !isKeptRow(name)) layout.rows.splice(rowIndex, 1);
  return block;
}

/** Takes a block out and passes it to `place`. If that finds no place for it, the layout is restored. */
function relocate(layout: Dashboard, blockId: string, place: (block: Block) => boolean): boolean {
  const rows = structuredClone(layout.rows);
  const block = takeBlockOut(layout, blockId);
  if (block && place(block)) return true;
  layout.rows = rows;
  return false;
}

/**
 * Moves a block to a side of another one. If the row has no room for another column, the block goes below the other
 * one.
 */
export function moveBlockBeside(
  layout: Dashboard,
  blockId: string,
  targetId: string,
  side: BlockSide,
): boolean {
  if (blockId === targetId) return false;
  return relocate(layout, blockId, (block) => {
    const target = locateBlock(layout, targetId);
    if (!target) return false;
    const { row, column, columnIndex, blockIndex } = target;
    const isAside = side === 'left' || side === 'right';
    if (isAside && row.columns.length < maxColumnsFor(layout)) {
      const added = { id: arrangeIdMaker('dc'), span: 1, blocks: [block] };
      row.columns.splice(side === 'left' ? columnIndex : columnIndex + 1, 0, added);
    } else {
      column.blocks.splice(side === 'above' ? blockIndex : blockIndex + 1, 0, block);
    }
    return true;
  });
}

function newArrangeRow(layout: Dashboard, blocks: Block[]): DashboardRow {
  const row = newLayoutRow(arrangeIdMaker, isItemLayoutKey(layout.target ?? '') ? 'body' : undefined);
  row.columns[0]?.blocks.push(...blocks);
  return row;
}

const isHead = (part: RowPart | undefined) => part === 'title' || part === 'header';

/**
 * The index for a new row: before the given row, but never above the head of the page. Without a given row, it is at
 * the end of the page, before the footer.
 */
function newRowIndex(layout: Dashboard, beforeRowId: string | undefined): number {
  const parts = rowNamesOf(layout).map(({ part }) => part);
  const index = layout.rows.findIndex(({ id }) => id === beforeRowId);
  if (index < 0) {
    const footer = parts.indexOf('footer');
    return footer < 0 ? parts.length : footer;
  }
  const head = parts.findIndex((part) => !isHead(part));
  return Math.max(index, head < 0 ? parts.length : head);
}

/** Puts a block into a row of its own, before another row or at the end of the page. */
export function moveBlockToNewRow(
  layout: Dashboard,
  blockId: string,
  beforeRowId: string | undefined,
): boolean {
  const from = locateBlock(layout, blockId);
  return relocate(layout, blockId, (block) => {
    if (!from || !canAddRow(layout)) return false;
    const at = newRowIndex(layout, beforeRowId);
    // A block that was alone in its row stays there when it is dropped directly above or below, because the row may
    // have a name and a height of its own.
    const isRowGone = !layout.rows.includes(from.row);
    if (isRowGone && (beforeRowId === from.row.id || at === from.rowIndex)) return false;
    layout.rows.splice(at, 0, newArrangeRow(layout, [block]));
    return true;
  });
}

/** Puts a block at the end of a row's first column. */
export function moveBlockIntoRow(layout: Dashboard, blockId: string, rowId: string): boolean {
  return relocate(layout, blockId, (block) => {
    const row = layout.rows.find(({ id }) => id === rowId);
    if (!row) return false;
    if (row.columns.length === 0) row.columns.push({ id: arrangeIdMaker('dc'), span: 1, blocks: [] });
    row.columns[0]?.blocks.push(block);
    return true;
  });
}

/**
 * Makes a row for a new block at the top or bottom of the page, and returns the id of the column for it. If no more
 * rows fit, that is in the row at that end. Undefined if there is no place for a block.
 */
export function addRowForNewBlock(layout: Dashboard, where: 'top' | 'bottom'): string | undefined {
  const parts = rowNamesOf(layout).map(({ part }) => part);
  if (!canAddRow(layout)) {
    const bodies = layout.rows.filter(({ hidden }, index) => !hidden && parts[index] === 'body');
    return bodies.at(where === 'top' ? 0 : -1)?.columns[0]?.id;
  }
  const first = layout.rows.find(({ hidden }, index) => !hidden && !isHead(parts[index]));
  const row = newArrangeRow(layout, []);
  layout.rows.splice(newRowIndex(layout, where === 'top' ? first?.id : undefined), 0, row);
  return row.columns[0]?.id;
}

/** Which way a block is moved by one place. */
export type BlockStep = 'up' | 'down' | 'left' | 'right';

/**
 * Where a block goes when it is moved by one place: to which side of which other block. Up and down follow the reading
 * order of the page. Left and right lead past the next column, or out of a column that the block shares with others.
 */
export function neighbourOfStep(
  layout: Dashboard,
  blockId: string,
  step: BlockStep,
): { targetId: string; side: BlockSide } | undefined {
  const place = locateBlock(layout, blockId);
  if (!place) return undefined;
  const besides = (block: Block | undefined, side: BlockSide) => block && { targetId: block.id, side };
  if (step === 'up' || step === 'down') {
    const blocks = visibleRowBlocks(layout);
    const at = blocks.findIndex(({ id }) => id === blockId);
    return step === 'up' ? besides(blocks[at - 1], 'above') : besides(blocks[at + 1], 'below');
  }
  const { row, column, columnIndex } = place;
  const sibling = column.blocks.find(({ id }) => id !== blockId);
  if (sibling) return besides(sibling, step);
  const columns =
    step === 'left' ? row.columns.slice(0, columnIndex).reverse() : row.columns.slice(columnIndex + 1);
  return besides(columns.find(({ blocks }) => blocks.length > 0)?.blocks[0], step);
}
