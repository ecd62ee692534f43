// Sharing as the rest of the application knows it. Its screens load ahead of their use.
import './people-to-mention.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { drawBetweenFields } from '#shell/typing.ts';

/** Loads what tasks, boards and notebooks show of the people who have a part in them. */
export const peoplePieces = () => import('./people/people-pieces.ts');

// The first page goes without these until they are there.
whenShellStarts((shell) => {
  aheadOfUse(async () => {
    await peoplePieces();
    drawBetweenFields(shell.follow)();
  });
});
