import { derived } from '#plan/document/derived.ts';
import type { Block, RowPart } from '#plan/document/layout-types.ts';
import { captureList } from '#plan/lists/inbox.ts';
import { renewLayoutIds } from '#plan/pages/layout-copies.ts';
import { newLayoutRow } from '#plan/pages/layout-edits.ts';
import { ownViewKey } from '#plan/pages/layout-keys.ts';
import { allLayoutBlocks, layoutColumns, tabsOfBlock } from '#plan/pages/layout-model.ts';
import { convertLegacyListBlock } from '#plan/upgrade/legacy-blocks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Repairs something in the plan; returns true when it changed something. */
type Repair = (store: PlanStore) => boolean;

// Every redraw asks for all repairs. A repair that found nothing to do is skipped until what it looks at changes.
const settledRepairs = derived(({ dashboards: _, settings: __, lists: ___ }) => new Set<Repair>());

function runRepair(store: PlanStore, repair: Repair): boolean {
  const settled = settledRepairs(store.data);
  if (settled.has(repair)) return false;
  for (const layout of store.data.dashboards) store.edit(layout);
  const changed = repair(store);
  if (!changed) settled.add(repair);
  return changed;
}

function convertListBlocks(store: PlanStore): boolean {
  const inboxId = captureList(store.data)?.id;
  let changed = false;
  for (const block of store.data.dashboards.flatMap(allLayoutBlocks)) {
    const converted = convertLegacyListBlock(block, inboxId);
    if (converted) Object.assign(block, converted);
    changed ||= Boolean(converted);
  }
  return changed;
}

/** Removes the blocks that pass a test from all columns. */
function removeColumnBlocks(store: PlanStore, goes: (block: Block) => boolean): boolean {
  const columns = store.data.dashboards.flatMap(layoutColumns).filter(({ blocks }) => blocks.some(goes));
  for (const column of columns) column.blocks = column.blocks.filter((block) => !goes(block));
  return columns.length > 0;
}

function removeHeaderBoxes(store: PlanStore): boolean {
  return removeColumnBlocks(store, ({ kind, config }) => kind === 'items' && config?.slot === 'band');
}

const isRetiredPlay = ({ kind }: Block): boolean => kind === 'starfield' || kind === 'climb';

function removePlayBlocks(store: PlanStore): boolean {
  const tabs = store.data.dashboards.flatMap(allLayoutBlocks).flatMap(tabsOfBlock);
  const emptied = tabs.filter(({ block }) => block && isRetiredPlay(block));
  for (const tab of emptied) tab.block = null;
  return removeColumnBlocks(store, isRetiredPlay) || emptied.length > 0;
}

function forgetViewsKey({ data: { settings } }: PlanStore): boolean {
  let changed = false;
  for (const picks of [settings.layouts, settings.layoutsPhone]) {
    if (!picks || !('views' in picks)) continue;
    delete picks.views;
    changed = true;
  }
  return changed;
}

function renewRepeatedIds(store: PlanStore): boolean {
  const seen = new Set<string>();
  let changed = false;
  store.data.dashboards.forEach((layout, index) => {
    if (seen.has(layout.id)) {
      store.data.dashboards[index] = renewLayoutIds(structuredClone(layout), store.id);
      changed = true;
    }
    seen.add(layout.id);
  });
  return changed;
}

function completeOwnViews(store: PlanStore): boolean {
  let changed = false;
  for (const { target = ownViewKey, rows } of store.data.dashboards) {
    if (target !== ownViewKey) continue;
    const lacks = (part: RowPart) => !rows.some((row) => row.part === part);
    const hiddenRow = (part: RowPart) => ({ ...newLayoutRow(store.id, part), hidden: true });
    changed ||= lacks('header') || lacks('footer');
    if (lacks('header')) rows.unshift(hiddenRow('header'));
    if (lacks('footer')) rows.push(hiddenRow('footer'));
  }
  return changed;
}

function repairStructure(store: PlanStore): boolean {
  const steps = [forgetViewsKey, renewRepeatedIds, completeOwnViews];
  return steps.map((step) => step(store)).includes(true);
}

/** Repairs of layouts, run before pages are drawn; each returns true when it changed something. */
export const layoutRepairOperations = {
  /** Turns the task and habit blocks of earlier versions into Feed Boxes. */
  retireListBlocks(this: PlanStore): boolean {
    return runRepair(this, convertListBlocks);
  },

  /** Makes sure that layouts share no ids, and that every own view has a header and a footer. */
  ensureViewSkeleton(this: PlanStore): boolean {
    return runRepair(this, repairStructure);
  },

  /** Removes the boxes that showed a board's header items. */
  removeHeaderItems(this: PlanStore): boolean {
    return runRepair(this, removeHeaderBoxes);
  },

  /** Removes the games that no longer exist; a tab that held one stays, empty. */
  removeRetiredPlayBlocks(this: PlanStore): boolean {
    return runRepair(this, removePlayBlocks);
  },
};
