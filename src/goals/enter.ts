import { registerBoardPieces } from '#boards/board-pieces.ts';
import { aheadOfUse, calledLate } from '#foundation/ahead-of-use.ts';
import { drawnLate } from '#foundation/ui/late.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPagePieces, registerPages } from '#shell/page-builders.ts';

// Goals, pillars and visions as the rest of the application knows them. Their screens load ahead of their use.

registerOpeners({
  openGoalPopover: calledLate(async () => (await import('./popover/goal-popover.ts')).openGoalPopover),
});

/** Loads what the pages and settings of goals and projects show, and what blocks do. */
export async function goalPieces(): Promise<void> {
  const { goalBoardPieces, goalPagePieces } = await import('./goal-pieces.ts');
  registerBoardPieces(goalBoardPieces);
  registerPagePieces(goalPagePieces);
}

// The first page goes without these until they are there.
whenShellStarts(() => {
  aheadOfUse(goalPieces);
});

registerPages({
  goals: drawnLate(async () => (await import('./page/goals-page.ts')).renderGoalsPage),
  vision: drawnLate(async () => (await import('./visions/vision-board.ts')).renderVisionBoard),
  pillars: drawnLate(async () => (await import('./pillars/all-pillars.ts')).renderAllPillarsPage),
  pillar: drawnLate(async () => (await import('./pillars/pillar-page.ts')).renderPillarPage),
  balance: drawnLate(async () => (await import('./balance/balance-page.ts')).renderBalancePage),
});
