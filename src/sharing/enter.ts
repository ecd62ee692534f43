// Registers sharing with the rest of the application. Its screens load later, before they are used.
import './people-to-mention.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { drawnLate } from '#foundation/ui/late.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { incomingSharing } from './shared/incoming-shares.ts';

/** Loads the parts that show on tasks, boards and notebooks with whom they are shared. */
export const peoplePieces = () => import('./people/people-pieces.ts');

registerPages({
  shared: drawnLate(async () => (await import('./shared/shared-page.ts')).renderSharedPage),
});

whenShellStarts((shell) => {
  // The demo has no account, so nothing can be shared there.
  if (shell.sync?.configured) registerFramePieces({ sharing: incomingSharing });
  // The first page is drawn without these parts.
  aheadOfUse(peoplePieces);
  aheadOfUse(() => import('./shared/shared-pieces.ts'));
});
