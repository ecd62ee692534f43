import { registerBoardPieces } from '#boards/board-pieces.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerOpeners } from '#shell/openers.ts';
import { type PageBuilder, registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';

// Goals, pillars and visions as the rest of the application knows them. Their screens load ahead of their use.

const goalPopover = aheadOfUse(() => import('./popover/goal-popover.ts'));
registerOpeners({
  openGoalPopover: async (...details) => (await goalPopover()).openGoalPopover(...details),
});

// Pages of goals go without these until they are there.
whenShellStarts((shell) => {
  aheadOfUse(async () => {
    const [settings, { renderGoalPlan }, { renderGoalMeasure }, { renderMilestoneEditor }] =
      await Promise.all([
        import('./popover/goal-settings.ts'),
        import('./popover/goal-plan.ts'),
        import('./controls/goal-measure.ts'),
        import('./controls/milestone-editor.ts'),
      ]);
    const { goalSettingsSections, renderGoalVerbs } = settings;
    registerBoardPieces({
      goalSettingsSections,
      renderGoalVerbs,
      renderGoalPlan,
      renderGoalMeasure,
      renderMilestoneEditor,
    });
    shell.follow();
  });
});

const visionBoard = aheadOfUse(() => import('./visions/vision-board.ts'));
registerPages({ vision: ({ rerender }) => placeFor(visionBoard, rerender) });

const pillarPages = aheadOfUse(() => import('./pillars/pillar-pages.ts'));
const pillarPage: PageBuilder = ({ rerender }) => placeFor(pillarPages, rerender);
const balance = aheadOfUse(() => import('./balance/balance-page.ts'));
registerPages({
  pillars: pillarPage,
  pillar: pillarPage,
  balance: ({ rerender }) => placeFor(balance, rerender),
});
