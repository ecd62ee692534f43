import type { ScreenKind } from '#foundation/basic-types.ts';
import type {
  Block,
  BlockTab,
  Dashboard,
  DashboardColumn,
  DashboardRow,
  FrameLook,
  RowPart,
  ScreenChoice,
} from '#plan/document/layout-types.ts';

/** The part of a layout that holds its blocks. Functions that take it can also work on a copy of the rows. */
export type LayoutRows = Pick<Dashboard, 'rows'>;

/** Rows are added only while a layout has fewer than this. */
export const maxRows = 6;

/** The most columns of a row. */
export const maxColumns = 8;

/** The most columns of a row in a phone layout of earlier versions. */
export const maxPhoneColumns = 2;

/** The most characters of the name that a block goes by on a phone. */
export const maxPhoneName = 40;

/** The most columns that a row of a layout takes. */
export function maxColumnsFor(layout: Pick<Dashboard, 'mobile'>): number {
  return layout.mobile ? maxPhoneColumns : maxColumns;
}

/** How wide a page is drawn; without a choice it fits the window. */
export function layoutWidth(layout: Pick<Dashboard, 'width'>): NonNullable<Dashboard['width']> {
  return layout.width ?? 'fit';
}

/** Every column of a layout, row by row. */
export function layoutColumns(layout: LayoutRows): DashboardColumn[] {
  return layout.rows.flatMap((row) => row.columns);
}

/** The rows that are drawn outside arrange mode. */
export function visibleRows(layout: LayoutRows): DashboardRow[] {
  return layout.rows.filter((row) => !row.hidden);
}

/** Every block of the rows that are drawn, in reading order. */
export function visibleRowBlocks(layout: LayoutRows): Block[] {
  return visibleRows(layout).flatMap(rowBlocks);
}

function rowBlocks(row: DashboardRow): Block[] {
  return row.columns.flatMap((column) => column.blocks);
}

function isTab(value: unknown): value is BlockTab {
  return typeof value === 'object' && value !== null && 'id' in value && typeof value.id === 'string';
}

/** The tabs of a tabs block. */
export function tabsOfBlock(block: Pick<Block, 'config'>): BlockTab[] {
  const tabs = block.config?.tabs;
  return Array.isArray(tabs) ? tabs.filter(isTab) : [];
}

function withTabBlocks(block: Block): Block[] {
  if (block.kind !== 'tabs') return [block];
  return [block, ...tabsOfBlock(block).flatMap((tab) => (tab.block ? withTabBlocks(tab.block) : []))];
}

/** Every block of a layout, each followed by the blocks inside its tabs. */
export function allLayoutBlocks(layout: LayoutRows): Block[] {
  return layout.rows.flatMap(rowBlocks).flatMap(withTabBlocks);
}

/** The block with an id, inside tabs too. */
export function findLayoutBlock(layout: LayoutRows, id: string): Block | undefined {
  return allLayoutBlocks(layout).find((block) => block.id === id);
}

/** Where a block stands in the columns of a layout. */
export interface BlockPosition {
  row: DashboardRow;
  rowIndex: number;
  column: DashboardColumn;
  columnIndex: number;
  blockIndex: number;
}

/** The place of a block; blocks inside tabs have none. */
export function locateBlock(layout: LayoutRows, id: string): BlockPosition | undefined {
  for (const [rowIndex, row] of layout.rows.entries()) {
    for (const [columnIndex, column] of row.columns.entries()) {
      const blockIndex = column.blocks.findIndex((block) => block.id === id);
      if (blockIndex >= 0) return { row, rowIndex, column, columnIndex, blockIndex };
    }
  }
  return undefined;
}

/** The column that holds a block and the block's index in it. */
export function blockPosition(
  layout: LayoutRows,
  id: string,
): { columnId: string; index: number } | undefined {
  const place = locateBlock(layout, id);
  return place && { columnId: place.column.id, index: place.blockIndex };
}

/** The row that holds a block. */
export function rowOfBlock(layout: LayoutRows, id: string): DashboardRow | undefined {
  return locateBlock(layout, id)?.row;
}

/** The row that holds a column. */
export function rowOfColumn(layout: LayoutRows, columnId: string): DashboardRow | undefined {
  return layout.rows.find((row) => row.columns.some((column) => column.id === columnId));
}

/** Whether a row or a block shows on a screen. */
export function showsOn(item: { show?: ScreenChoice }, screen: ScreenKind): boolean {
  return !item.show || item.show === 'both' || item.show === screen;
}

/** Whether a block is collapsed to its name on a screen. */
export function isFoldedOn(block: Pick<Block, 'fold'>, screen: ScreenKind): boolean {
  return block.fold === 'both' || block.fold === screen;
}

/** The title to draw over a row, a column or a part of the page, when it has one that shows. */
export function shownTitle(frame: FrameLook): string | undefined {
  return (frame.showTitle !== false && frame.title?.trim()) || undefined;
}

/** The board that a block is set to show. */
export function blockBoardRef(block: Pick<Block, 'config'>): { kind: string; id: string } | undefined {
  const board = block.config?.board;
  if (typeof board !== 'string') return undefined;
  const colon = board.indexOf(':');
  return colon < 0 ? undefined : { kind: board.slice(0, colon), id: board.slice(colon + 1) };
}

/** What each part of a page is called. */
export const rowPartNames: Readonly<Record<RowPart, string>> = {
  title: 'Title',
  header: 'Header',
  body: 'Body',
  footer: 'Footer',
};

/** The part of an item's page that a row without a stored part has, judging by its blocks. */
export function guessRowPart(row: Pick<DashboardRow, 'columns'>): RowPart {
  const blocks = row.columns.flatMap((column) => column.blocks);
  if (blocks.some((block) => block.kind === 'header')) return 'title';
  const slots = blocks.filter((block) => block.kind === 'items').map((block) => block.config.slot);
  if (slots.includes('band')) return 'header';
  return slots.includes('notes') ? 'footer' : 'body';
}

/** The name of a row, its part of the page, and whether it stays when it is emptied. */
export interface RowName {
  name: string;
  fixed: boolean;
  part: RowPart;
}

/**
 * The name and part of each row. The page of an item has one title, header and footer, and any number of body
 * rows; whatever repeats a part counts as body.
 */
export function layoutRowNames(layout: LayoutRows, onItemPage: boolean): RowName[] {
  if (!onItemPage) {
    return layout.rows.map(({ part }, index) => ({
      name: part ? rowPartNames[part] : `Row ${index + 1}`,
      fixed: part === 'header' || part === 'footer',
      part: part ?? 'body',
    }));
  }
  const taken = new Set<RowPart>();
  let bodies = 0;
  return layout.rows.map((row) => {
    const part = row.part ?? guessRowPart(row);
    if (part !== 'body' && !taken.has(part)) {
      taken.add(part);
      return { name: rowPartNames[part], fixed: true, part };
    }
    bodies += 1;
    return bodies === 1
      ? { name: rowPartNames.body, fixed: true, part: 'body' }
      : { name: `${rowPartNames.body} · ${bodies}`, fixed: false, part: 'body' };
  });
}

/** The first row with a part on the page of an item. */
export function rowOfPart(layout: LayoutRows, part: RowPart): DashboardRow | undefined {
  return layout.rows[layoutRowNames(layout, true).findIndex((row) => row.part === part)];
}
