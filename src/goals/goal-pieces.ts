import type { BoardPieces } from '#boards/board-pieces.ts';
import { boardTimeline } from '#plan/goals/goal-history.ts';
import type { PagePieces } from '#shell/page-builders.ts';
import { renderGoalCard } from './controls/goal-card.ts';
import { renderGoalMeasure } from './controls/goal-measure.ts';
import { renderMilestoneEditor } from './controls/milestone-editor.ts';
import { renderGoalListsStrip } from './lists-strip.ts';
import { renderGoalPlan } from './popover/goal-plan.ts';
import { goalSettingsSections, renderGoalVerbs } from './popover/goal-settings.ts';

/** The parts that boards show of goals. */
export const goalBoardPieces: Partial<BoardPieces> = {
  goalSettingsSections,
  renderGoalVerbs,
  renderGoalPlan,
  renderGoalMeasure,
  renderMilestoneEditor,
  boardHistoryEntries: ({ data }, { kind, id }) => boardTimeline(data, kind, id),
};

/** The parts that pages of blocks show of goals. */
export const goalPagePieces: Partial<PagePieces> = { renderGoalCard, renderGoalListsStrip };
