import { recordById } from '#foundation/records.ts';
import type { Block, BlockConfig, Dashboard } from '#plan/document/layout-types.ts';
import { defaultNotepadIds } from '#plan/document/plan-constants.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { blockCatalog } from '#plan/pages/block-catalog.ts';
import { insertLayoutRow } from '#plan/pages/layout-edits.ts';
import { isItemLayoutKey } from '#plan/pages/layout-keys.ts';
import { findLayoutBlock, layoutColumns, maxColumnsFor, maxRows } from '#plan/pages/layout-model.ts';
import type { PlanStore } from '#store/plan-store.ts';

// Pages that have their own page in the default notebook. Their first note block shows it.
const notePages: ReadonlyMap<string | undefined, string> = new Map([
  ['today', defaultNotepadIds.todayPage],
  ['week', defaultNotepadIds.weekPage],
]);

function configOfNewBlock(
  store: PlanStore,
  layout: Dashboard,
  kind: string,
  given: BlockConfig,
): BlockConfig {
  const config = structuredClone({ ...blockCatalog.get(kind)?.config, ...given });
  if (kind === 'items' && typeof config.slot !== 'string') config.slot = store.id('slot');
  if (kind === 'notepad' && !given.pageId && !given.notepadId && !given.noteId) {
    const page = recordById(store.data.notes, notePages.get(layout.target));
    if (page) Object.assign(config, { source: 'note', noteId: page.id });
  }
  return config;
}

/** The blocks, columns and rows of a layout. */
export const blockOperations = {
  /** Puts a new block into a column; a negative index is the end. */
  addBlock(
    this: PlanStore,
    layoutId: string,
    columnId: string,
    kind: string,
    index = -1,
    config: BlockConfig = {},
  ): Block | null {
    const layout = this.edit('dashboards', layoutId);
    const column = layout && layoutColumns(layout).find(({ id }) => id === columnId);
    if (!column) return null;
    const block: Block = {
      id: this.id('bl'),
      kind,
      title: '',
      config: configOfNewBlock(this, layout, kind, config),
    };
    column.blocks.splice(index < 0 ? column.blocks.length : index, 0, block);
    trackEvent('box_added', { box: kind });
    return block;
  },

  /** Changes a block, which may be inside tabs; settings that are not named stay. */
  updateBlock(
    this: PlanStore,
    layoutId: string,
    blockId: string,
    { config, ...changes }: Changes<Block>,
  ): void {
    const layout = this.edit('dashboards', layoutId);
    const block = layout && findLayoutBlock(layout, blockId);
    if (!block) return;
    this.checkpoint('title' in changes || 'phoneName' in changes ? 'Renamed the block' : 'Changed the block');
    assignChanges(block, changes);
    if (config) block.config = { ...block.config, ...config };
  },

  /**
   * Keeps what a block remembers while it is used, such as its open tab or a half-written text. This opens no undo
   * step.
   */
  keepBlockConfig(this: PlanStore, layoutId: string, blockId: string, config: BlockConfig): void {
    const layout = this.edit('dashboards', layoutId);
    const block = layout && findLayoutBlock(layout, blockId);
    if (!block) return;
    block.config = { ...block.config, ...config };
  },

  /** Changes settings of a block, whichever layout has it. Blocks inside tabs are not found. */
  setBlockConfig(this: PlanStore, blockId: string, config: BlockConfig): void {
    const blocksOf = (layout: Dashboard) => layoutColumns(layout).flatMap((column) => column.blocks);
    const layout = this.data.dashboards.find((each) => blocksOf(each).some(({ id }) => id === blockId));
    const block = layout && recordById(blocksOf(this.edit(layout)), blockId);
    if (!block) return;
    this.checkpoint('Changed the block');
    block.config = { ...block.config, ...config };
  },

  /** Adds an empty column to a row that has room for it. */
  addColumn(this: PlanStore, layoutId: string, rowId: string): void {
    const layout = this.edit('dashboards', layoutId);
    const row = recordById(layout?.rows, rowId);
    if (!layout || !row || row.columns.length >= maxColumnsFor(layout)) return;
    row.columns.push({ id: this.id('dc'), span: 1, blocks: [] });
  },

  /** Adds an empty row to a layout that has room for it; a negative index is the end. */
  addRow(this: PlanStore, layoutId: string, index = -1): void {
    const layout = this.edit('dashboards', layoutId);
    if (!layout || layout.rows.length >= maxRows) return;
    insertLayoutRow(layout, this.id, index, isItemLayoutKey(layout.target ?? '') ? 'body' : undefined);
  },
};
