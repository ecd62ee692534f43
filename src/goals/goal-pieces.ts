import type { BoardPieces } from '#boards/board-pieces.ts';
import { boardTimeline } from '#plan/goals/timeline.ts';
import type { PagePieces } from '#shell/page-builders.ts';
import { renderGoalCard } from './controls/goal-card.ts';
import { renderGoalMeasure } from './controls/goal-measure.ts';
import { renderMilestoneEditor } from './controls/milestone-editor.ts';
import { renderGoalListsStrip } from './lists-strip.ts';
import { renderGoalPlan } from './popover/goal-plan.ts';
import { goalSettingsSections, renderGoalVerbs } from './popover/goal-settings.ts';

/** What the pages of goals and projects get from this room. */
export const goalBoardPieces: Partial<BoardPieces> = {
  goalSettingsSections,
  renderGoalVerbs,
  renderGoalPlan,
  renderGoalMeasure,
  renderMilestoneEditor,
  boardHistoryEntries: ({ data }, { kind, id }) => boardTimeline(data, kind, id),
};

/** What pages of blocks get from it. */
export const goalPagePieces: Partial<PagePieces> = { renderGoalCard, renderGoalListsStrip };
