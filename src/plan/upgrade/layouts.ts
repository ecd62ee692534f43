import { recordById } from '#foundation/records.ts';
import { migrationId } from '#plan/document/ids.ts';
import type { Block, Dashboard, DashboardColumn } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { findTwinBlock } from '#plan/pages/block-copies.ts';
import { renewLayoutIds } from '#plan/pages/layout-copies.ts';
import { newLayoutRow } from '#plan/pages/layout-edits.ts';
import { isItemLayoutKey, layoutKeyKind } from '#plan/pages/layout-keys.ts';
import {
  allLayoutBlocks,
  type LayoutRows,
  layoutColumns,
  layoutRowNames,
  tabsOfBlock,
} from '#plan/pages/layout-model.ts';
import { arrangeHelpText, legacyArrangeHelpText } from '#plan/pages/own-views.ts';

/** The blocks in the columns of layouts; those inside tabs are not among them. */
export function columnBlocks(layouts: readonly LayoutRows[]): Block[] {
  return layouts.flatMap(layoutColumns).flatMap((column) => column.blocks);
}

/** Removes the blocks that pass a test from the columns of layouts. */
export function removeBlocks(layouts: readonly LayoutRows[], goes: (block: Block) => boolean): void {
  for (const column of layouts.flatMap(layoutColumns)) {
    column.blocks = column.blocks.filter((block) => !goes(block));
  }
}

/** Puts the columns of the oldest layouts into a row. Newer layouts have rows already. */
export function giveLayoutsRows(plan: PlanDocument): void {
  for (const layout of plan.dashboards as (Dashboard & { columns?: DashboardColumn[] })[]) {
    const { columns } = layout;
    if (!Array.isArray(layout.rows)) {
      layout.rows = columns?.length ? [{ id: migrationId('dr'), height: 0, columns }] : [];
    }
    delete layout.columns;
    if (!layout.rows.length) layout.rows.push(newLayoutRow(migrationId));
    for (const row of layout.rows) {
      row.height = Math.max(0, Math.round(Number(row.height)) || 0);
      if (!row.columns?.length) row.columns = newLayoutRow(migrationId).columns;
      for (const column of row.columns) column.blocks ??= [];
    }
    for (const block of allLayoutBlocks(layout)) block.config ??= {};
  }
}

/** Removes the Google Tasks part of boards, and the text that introduced the vision board. */
export function dropOldBoxes(plan: PlanDocument): void {
  const introduction = 'Your vision board: a picture of the life you are building.';
  removeBlocks(
    plan.dashboards,
    ({ kind, config }) =>
      (kind === 'board' && config.part === 'gtasks') ||
      (kind === 'text' && String(config.body ?? '').startsWith(introduction)),
  );
}

/** Makes pictures fill their place. Earlier versions gave all of them the same height. */
export function letPicturesFill(plan: PlanDocument): void {
  for (const { kind, config } of columnBlocks(plan.dashboards)) {
    if (kind === 'image' && (config.height ?? 240) === 240) config.height = -1;
  }
}

/** Moves how boards are grouped and sorted from the settings into the boxes that show them. */
export function moveBoardViewsIntoBoxes(plan: PlanDocument): void {
  const { boardViews } = plan.settings;
  if (!boardViews) return;
  const moved = new Set<string>();
  for (const layout of plan.dashboards) {
    const { target = '' } = layout;
    const id = isItemLayoutKey(target) ? target.slice(target.indexOf(':') + 1) : '';
    const view = boardViews[id];
    if (!view) continue;
    moved.add(id);
    for (const { kind, config } of columnBlocks([layout])) {
      if (kind !== 'items' || (config.slot ?? 'main') !== 'main') continue;
      for (const key of ['group', 'sort'] as const) if (view[key]) config[key] ??= view[key];
    }
  }
  for (const id of moved) delete boardViews[id];
}

/** Stores the shape that a list has kept when its columns changed as if somebody had picked it. */
export function pickKeptShapes(plan: PlanDocument): void {
  for (const { config } of plan.dashboards.flatMap(allLayoutBlocks)) {
    if (typeof config.keptShape !== 'string') continue;
    config.shape ??= config.keptShape;
    delete config.keptShape;
  }
}

/** Stores, for each row on the page of an item, which part of the page it is. */
export function giveRowsParts(plan: PlanDocument): void {
  for (const layout of plan.dashboards) {
    if (!isItemLayoutKey(layout.target ?? '')) continue;
    const names = layoutRowNames(layout, true);
    layout.rows.forEach((row, index) => {
      row.part ??= names[index]?.part ?? 'body';
    });
  }
}

/** Renames the boxes above the columns of a board, which once had the same name as that part of the page. */
export function renameHeaderBoxes(plan: PlanDocument): void {
  for (const block of columnBlocks(plan.dashboards)) {
    const isHeader = block.kind === 'items' && block.config.slot === 'band';
    if (isHeader && block.title === 'Header') block.title = 'Header items';
  }
}

/** Hides on the phone what the phone's own layout did not show, because one layout now serves both screens. */
export function keepBlocksOffThePhone({ settings, dashboards }: PlanDocument): void {
  for (const [page, phoneId] of Object.entries(settings.layoutsPhone ?? {})) {
    const phone = recordById(dashboards, phoneId);
    const desktop = recordById(dashboards, settings.layouts?.[page]);
    if (!phone || !desktop || phone === desktop) continue;
    for (const block of columnBlocks([desktop])) {
      if (block.kind === 'header' || block.show === 'phone' || findTwinBlock(phone, block)) continue;
      block.show = 'desktop';
    }
  }
}

const isRetired = ({ kind }: Block): boolean => kind === 'view' || kind === 'quadrant';

/** Removes blocks of kinds that no longer exist. A column that becomes empty goes too, unless it is the only one. */
export function dropRetiredBlocks(plan: PlanDocument): void {
  for (const layout of plan.dashboards) {
    for (const row of layout.rows) {
      const rowLayout = { rows: [row] };
      if (!columnBlocks([rowLayout]).some(isRetired)) continue;
      removeBlocks([rowLayout], isRetired);
      const filled = row.columns.filter((column) => column.blocks.length);
      if (filled.length) row.columns = filled;
    }
    for (const tab of allLayoutBlocks(layout).flatMap(tabsOfBlock)) {
      if (tab.block && isRetired(tab.block)) tab.block = null;
    }
  }
}

const isStarterText = ({ kind, config }: Block): boolean =>
  kind === 'text' && (config.body === arrangeHelpText || config.body === legacyArrangeHelpText);

const staysOnLists = ({ kind }: Block): boolean => kind === 'items' || kind === 'header';

/**
 * Moves everything but the list's items from the pages of lists into views of their own, because those pages no longer
 * show anything else.
 */
export function moveListBoxesIntoViews(plan: PlanDocument): void {
  const views: Dashboard[] = [];
  const { dashboards } = plan;
  for (const layout of dashboards) {
    const { target = '' } = layout;
    if (layoutKeyKind(target) !== 'list') continue;
    const others = columnBlocks([layout]).filter((block) => !staysOnLists(block));
    const list = recordById(plan.lists, target.slice('list:'.length));
    if (list && !others.every(isStarterText)) {
      views.push(viewOfList(layout, list.name, dashboards.length + views.length));
    }
    if (others.length) removeBlocks([layout], (block) => !staysOnLists(block));
  }
  dashboards.push(...views);
}

function viewOfList(layout: Dashboard, name: string, order: number): Dashboard {
  const { target: board, isDefault, ...copy } = structuredClone(layout);
  removeBlocks([copy], isStarterText);
  for (const { kind, config } of columnBlocks([copy])) {
    if (kind === 'items') Object.assign(config, { board, slot: config.slot ?? 'main' });
  }
  return renewLayoutIds({ ...copy, name, order }, migrationId);
}
