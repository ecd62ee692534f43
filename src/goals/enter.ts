import { registerBoardPieces } from '#boards/board-pieces.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { surroundings } from '#foundation/reads.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerOpeners } from '#shell/openers.ts';
import { type PageBuilder, registerPagePieces, registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';

// Goals, pillars and visions as the rest of the application knows them. Their screens load ahead of their use.

const goalPopover = aheadOfUse(() => import('./popover/goal-popover.ts'));
registerOpeners({
  openGoalPopover: async (...details) => (await goalPopover()).openGoalPopover(...details),
});

// The first page goes without these until they are there.
whenShellStarts(() => {
  aheadOfUse(async () => {
    const { goalBoardPieces, goalPagePieces } = await import('./goal-pieces.ts');
    registerBoardPieces(goalBoardPieces);
    registerPagePieces(goalPagePieces);
    surroundings.note();
  });
});

const goalsPage = aheadOfUse(() => import('./page/goals-page.ts'));
registerPages({ goals: () => placeFor(goalsPage) });

const visionBoard = aheadOfUse(() => import('./visions/vision-board.ts'));
registerPages({ vision: () => placeFor(visionBoard) });

const pillarPages = aheadOfUse(() => import('./pillars/pillar-pages.ts'));
const pillarPage: PageBuilder = () => placeFor(pillarPages);
const balance = aheadOfUse(() => import('./balance/balance-page.ts'));
registerPages({
  pillars: pillarPage,
  pillar: pillarPage,
  balance: () => placeFor(balance),
});
