import './tabs.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { tabStrip } from '#foundation/ui/tab-strip.ts';
import { type BlockContext, blockKind, registerBlockKinds } from '#pages/block-kinds.ts';
import type { Block, BlockTab } from '#plan/document/layout-types.ts';
import { tabsOfBlock } from '#plan/pages/layout-model.ts';
import { quietText } from './empty-block-text.ts';
import { tabBlockPicker } from './tab-block-picker.ts';
import { tabSides, tabsSettingsRows } from './tabs-settings.ts';

function tabContents(context: BlockContext, tab: BlockTab): HTMLElement | undefined {
  const { block } = tab;
  if (!block) return tabBlockPicker(context, tab);
  try {
    return context.drawInner(block);
  } catch (error) {
    console.error('[orvane] tab block failed', block.kind, error);
    return quietText('This block could not draw itself.');
  }
}

/** Whether a tab can be shown. A newer version may have put a block into it that isn't known here. */
const isDrawn = ({ block }: BlockTab) => !block || blockKind(block.kind) !== undefined;

/** The open tab, or the first one that can be shown if that one can't. */
function shownTab(block: Block): BlockTab | undefined {
  const tabs = tabsOfBlock(block);
  const drawn = tabs.filter(isDrawn);
  return drawn.find(({ id }) => id === block.config.active) ?? drawn[0] ?? tabs[0];
}

/** Whether the chosen tab is still empty. */
export function tabsBlockNeedsSetup(block: Block): boolean {
  return !shownTab(block)?.block;
}

/** Shows one of several blocks, with tabs to switch between them. */
function renderTabsBlock(context: BlockContext): HTMLElement | undefined {
  const { block, keepConfig } = context;
  const { side } = block.config;
  const shown = shownTab(block);
  if (shown && !isDrawn(shown)) return undefined;
  const tabs = tabsOfBlock(block).filter(isDrawn);
  const panel = makeDiv('dash-inner-panel', shown ? tabContents(context, shown) : quietText('No tabs'));
  panel.role = 'tabpanel';
  panel.ariaLabel = shown?.name ?? '';
  const strip = tabStrip(
    tabs.map((tab) => ({
      name: tab.name || 'Untitled',
      isOn: tab === shown,
      choose: () => keepConfig?.({ active: tab.id }),
    })),
  );
  return makeDiv(`dash-inner-tabs is-${tabSides.find(({ id }) => id === side)?.id ?? 'top'}`, strip, panel);
}

registerBlockKinds({
  tabs: { draw: renderTabsBlock, needsSetup: tabsBlockNeedsSetup, settings: tabsSettingsRows },
});
