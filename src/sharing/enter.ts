// Sharing as the rest of the application knows it. Its screens load ahead of their use.
import './people-to-mention.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { drawnLate } from '#foundation/ui/late.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { incomingSharing } from './shared/incoming-shares.ts';

/** Loads what tasks, boards and notebooks show of the people who have a part in them. */
export const peoplePieces = () => import('./people/people-pieces.ts');

registerPages({
  shared: drawnLate(async () => (await import('./shared/shared-page.ts')).renderSharedPage),
});

whenShellStarts((shell) => {
  // Nobody shares anything with a demo.
  if (shell.sync?.configured) registerFramePieces({ sharing: incomingSharing });
  // The first page goes without these until they are there.
  aheadOfUse(peoplePieces);
  aheadOfUse(() => import('./shared/shared-pieces.ts'));
});
