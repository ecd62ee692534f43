import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import {
  type BlockContext,
  type BlockKind,
  type BlockSettingsContext,
  registerBlockKinds,
} from '#pages/block-kinds.ts';
import { isDrawingPreview } from '#pages/page-state.ts';
import { registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';
import { playScene } from './play-scenes.ts';
import { playBlockSettings } from './play-settings.ts';

const scenes = aheadOfUse(() =>
  Promise.all([import('./mountain/mountain.ts'), import('./site/skyline-block.ts')]),
);

function drawPlayBlock({ store, block }: BlockContext): HTMLElement {
  // A preview moves by itself: two scenes on one state would both move it.
  const stateKey = isDrawingPreview() ? `${block.id}:preview` : block.id;
  const scene = playScene(block.kind)?.(store, block, { stateKey });
  if (scene) return scene;
  const place = placeFor(scenes);
  // What stands below it is not to move when it comes.
  place.style.minHeight = '380px';
  return place;
}

const playBlock: BlockKind = {
  draw: drawPlayBlock,
  settings: ({ store, block, write }: BlockSettingsContext) => ({
    content: playBlockSettings(store.data, block, write),
  }),
};
registerBlockKinds({ mountain: playBlock, skyline: playBlock });

const blocksPage = aheadOfUse(() => import('./blocks-page.ts'));
registerPages({ blocks: () => placeFor(blocksPage) });
