import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { placeFor } from '#shell/place-for.ts';
import { type BlockKind, registerBlockKinds } from './block-kinds.ts';

// Kinds of blocks that the first page does without. Until their code is there, their place is kept.

/** Registers kinds whose files load ahead of their use; `height` is what they take at least. */
function registerLateKinds(load: () => Promise<unknown>, kinds: readonly string[], height?: string): void {
  const loaded = aheadOfUse(load);
  const kind: BlockKind = {
    draw() {
      const place = placeFor(loaded);
      // What stands below it is not to move when it comes.
      if (height) place.style.minHeight = height;
      return place;
    },
  };
  registerBlockKinds(Object.fromEntries(kinds.map((each) => [each, kind])));
}

registerLateKinds(() => import('./schedule/schedule-block.ts'), ['agenda'], '30rem');
registerLateKinds(() => import('./links/links-block.ts'), ['shortcuts']);
registerLateKinds(() => import('./blocks/own-things.ts'), ['clock', 'countdown', 'image', 'quotes']);
