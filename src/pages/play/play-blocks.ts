import { drawnLate } from '#foundation/ui/late.ts';
import {
  type BlockContext,
  type BlockKind,
  type BlockSettingsContext,
  registerBlockKinds,
} from '#pages/block-kinds.ts';
import { isDrawingPreview } from '#pages/page-state.ts';
import { registerPages } from '#shell/page-builders.ts';
import { playScene, registerPlayScenes } from './play-scenes.ts';
import { playBlockSettings } from './play-settings.ts';

// Reserves the height of the scene, so that the content below doesn't move when the scene has loaded.
const leastHeight = '380px';
registerPlayScenes({
  mountain: drawnLate(async () => (await import('./mountain/mountain.ts')).renderMountainBlock, {
    leastHeight,
  }),
  skyline: drawnLate(async () => (await import('./site/skyline-block.ts')).renderSkylineBlock, {
    leastHeight,
  }),
});

function drawPlayBlock({ store, block }: BlockContext): HTMLElement | undefined {
  // A preview has a state of its own. Otherwise both scenes would move the same state, twice as fast.
  const stateKey = isDrawingPreview() ? `${block.id}:preview` : block.id;
  return playScene(block.kind)?.(store, block, { stateKey });
}

const playBlock: BlockKind = {
  draw: drawPlayBlock,
  settings: ({ store, block, write }: BlockSettingsContext) => ({
    content: playBlockSettings(store.data, block, write),
  }),
};
registerBlockKinds({ mountain: playBlock, skyline: playBlock });

registerPages({ blocks: drawnLate(async () => (await import('./blocks-page.ts')).renderBlocksPage) });
