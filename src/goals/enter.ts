import { registerBoardPieces } from '#boards/board-pieces.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { calledLate, drawnLate } from '#foundation/ui/late.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPagePieces, registerPages } from '#shell/page-builders.ts';

// Registers the pages and windows for goals, pillars and visions. Their code loads later, before it is used.

registerOpeners({
  openGoalPopover: calledLate(async () => (await import('./popover/goal-popover.ts')).openGoalPopover),
});

// The page of a goal shows these, and can be the first page.
registerBoardPieces({
  renderGoalMeasure: drawnLate(async () => (await import('./controls/goal-measure.ts')).renderGoalMeasure),
  renderMilestoneEditor: drawnLate(
    async () => (await import('./controls/milestone-editor.ts')).renderMilestoneEditor,
  ),
});

/** Loads and registers the parts that boards and blocks show of goals. */
export async function goalPieces(): Promise<void> {
  const { goalBoardPieces, goalPagePieces } = await import('./goal-pieces.ts');
  registerBoardPieces(goalBoardPieces);
  registerPagePieces(goalPagePieces);
}

// The first page is drawn without these parts.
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
