import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { type BlockContext, blockKind } from '#pages/block-kinds.ts';
import type { Block, BlockConfig, BlockTab } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  blockCatalog,
  blockGroups,
  experimentalBlockKinds,
  tabExcludedKinds,
} from '#plan/pages/block-catalog.ts';
import { tabsOfBlock } from '#plan/pages/layout-model.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { quietText } from './empty-block-text.ts';

/** The kinds of blocks that a tab can hold, grouped as in the palette. */
export function tabBlockKinds(plan: PlanDocument): { label: string; kinds: string[] }[] {
  const left = [...tabExcludedKinds, ...(experimentalOn(plan) ? [] : experimentalBlockKinds)];
  return blockGroups.map(({ id, label }) => ({
    label,
    kinds: [...blockCatalog].flatMap(([kind, { group }]) =>
      group === id && blockKind(kind) && !left.includes(kind) ? kind : [],
    ),
  }));
}

/** A new block for a tab. */
export function newTabBlock(store: PlanStore, kind: string): Block {
  return {
    id: store.id('bl'),
    kind,
    title: '',
    config: structuredClone(blockCatalog.get(kind)?.config ?? {}),
  };
}

/** The settings of a tabs block after the block in one of its tabs was replaced or removed. */
function withTabBlock(config: BlockConfig, tabId: string, block: Block | null): BlockConfig {
  return { tabs: tabsOfBlock({ config }).map((tab) => (tab.id === tabId ? { ...tab, block } : tab)) };
}

/** The content of an empty tab: buttons for the blocks that it can hold. */
export function tabBlockPicker(
  { store, saveConfig }: Pick<BlockContext, 'store' | 'saveConfig'>,
  { id }: BlockTab,
): HTMLElement {
  if (!saveConfig) return quietText('Nothing in this tab yet.');
  const card = (kind: string) => {
    const { label, blurb } = blockCatalog.get(kind) ?? {};
    const button = makeButton(
      'mini-btn',
      () => saveConfig((stored) => withTabBlock(stored, id, newTabBlock(store, kind))),
      label,
    );
    if (blurb) button.title = blurb;
    return button;
  };
  return makeDiv(
    'dash-pick',
    buildElement('h3', null, 'Add a block to this tab'),
    tabBlockKinds(store.data)
      .filter(({ kinds }) => kinds.length > 0)
      .map(({ label, kinds }) =>
        makeDiv(
          'dash-pick-group',
          buildElement('h4', null, label),
          makeDiv('dash-pick-cards', kinds.map(card)),
        ),
      ),
  );
}
