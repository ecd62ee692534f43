import { registerBoardPieces } from '#boards/board-pieces.ts';
import { drawnLate, late } from '#foundation/ui/late.ts';
import { registerPagePieces, registerPages } from '#shell/page-builders.ts';

// Registers the pages and windows for goals, pillars and visions. Their code loads later, before it is used.

/** Loads and registers the parts that boards and blocks show of goals. */
export async function goalPieces(): Promise<void> {
  const { goalBoardPieces, goalPagePieces } = await import('./goal-pieces.ts');
  registerBoardPieces(goalBoardPieces);
  registerPagePieces(goalPagePieces);
}

const loadedPieces = late(async () => {
  await goalPieces();
  return true;
});

/** Whether these parts have loaded. Asking for them loads them. */
export const hasGoalPieces = () => loadedPieces() === true;

registerPages({
  goals: drawnLate(async () => (await import('./page/goals-page.ts')).renderGoalsPage),
  vision: drawnLate(async () => (await import('./visions/vision-board.ts')).renderVisionBoard),
  pillars: drawnLate(async () => (await import('./pillars/all-pillars.ts')).renderAllPillarsPage),
  pillar: drawnLate(async () => (await import('./pillars/pillar-page.ts')).renderPillarPage),
  balance: drawnLate(async () => (await import('./balance/balance-page.ts')).renderBalancePage),
});
