// biome-ignore-all lint/suspicious/noUnsafeDeclarationMerging: the assign at the end gives the class what the interface names.

import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { checkInOperations, checkInReads } from './operations/assistant/check-ins.ts';
import { boardFeatureOperations, boardFeatureReads } from './operations/boards/board-features.ts';
import { boardLaneOperations, boardLaneReads } from './operations/boards/board-lanes.ts';
import { boardLayoutOperations, boardLayoutReads } from './operations/boards/board-layouts.ts';
import { columnDropOperations } from './operations/boards/column-drops.ts';
import { laneItemOperations, laneItemReads } from './operations/boards/lane-items.ts';
import { laneRuleOperations } from './operations/boards/lane-rules.ts';
import { orderingOperations } from './operations/boards/ordering.ts';
import { boardSchedulingOperations } from './operations/calendar/board-scheduling.ts';
import { calendarSourceOperations } from './operations/calendar/calendar-sources.ts';
import { changedEventIdOperations } from './operations/calendar/changed-event-ids.ts';
import { eventLinkOperations, eventLinkReads } from './operations/calendar/event-links.ts';
import { eventSeriesOperations, eventSeriesReads } from './operations/calendar/event-series.ts';
import { googleRemovalOperations, googleRemovalReads } from './operations/calendar/google-removals.ts';
import { googleTaskOperations, googleTaskReads } from './operations/calendar/google-tasks.ts';
import { googleWriteOperations, googleWriteReads } from './operations/calendar/google-writes.ts';
import { hiddenEventOperations } from './operations/calendar/hidden-events.ts';
import { ownEventOperations } from './operations/calendar/own-events.ts';
import { storedEventOperations } from './operations/calendar/stored-events.ts';
import { zoneOperations } from './operations/calendar/zones.ts';
import { activityLogOperations } from './operations/changes/activity-log.ts';
import { aiAppChangeOperations } from './operations/changes/ai-app-changes.ts';
import { backupOperations } from './operations/changes/backups.ts';
import { commentOperations } from './operations/changes/comments.ts';
import { refusedPictureOperations } from './operations/changes/refused-pictures.ts';
import { trashOperations } from './operations/changes/trash.ts';
import { goalCategoryOperations } from './operations/goals/goal-categories.ts';
import { goalOperations } from './operations/goals/goals.ts';
import { measureOperations } from './operations/goals/measures.ts';
import { milestoneOperations } from './operations/goals/milestones.ts';
import { pillarGroupOperations } from './operations/goals/pillar-groups.ts';
import { pillarOperations, pillarReads } from './operations/goals/pillars.ts';
import { projectOperations } from './operations/goals/projects.ts';
import { somedayOperations, somedayReads } from './operations/goals/someday.ts';
import { visionOperations } from './operations/goals/visions.ts';
import { habitMarkOperations, habitMarkReads } from './operations/habits/habit-marks.ts';
import { habitOperations, habitReads } from './operations/habits/habits.ts';
import { linkOperations } from './operations/links/links.ts';
import { boardConversionOperations } from './operations/lists/board-conversion.ts';
import { boardDetailOperations } from './operations/lists/board-details.ts';
import { boardFolderOperations } from './operations/lists/board-folders.ts';
import { boardLookOperations } from './operations/lists/board-looks.ts';
import { filingOperations } from './operations/lists/filing.ts';
import { listCopyOperations } from './operations/lists/list-copies.ts';
import { listRemovalOperations } from './operations/lists/list-removal.ts';
import { listOperations, listReads } from './operations/lists/lists.ts';
import { sharedBoardOperations, sharedBoardReads } from './operations/lists/shared-boards.ts';
import { spaceOperations } from './operations/lists/spaces.ts';
import { navigationOperations, navigationReads } from './operations/navigation/navigation.ts';
import { shortcutOperations, shortcutReads } from './operations/navigation/shortcuts.ts';
import { notebookPageOperations, notebookPageReads } from './operations/notes/notebook-pages.ts';
import { notebookOperations, notebookReads } from './operations/notes/notebooks.ts';
import { noteOperations, noteReads } from './operations/notes/notes.ts';
import { blockOperations } from './operations/pages/blocks.ts';
import { layoutRepairOperations } from './operations/pages/layout-repairs.ts';
import { layoutOperations, layoutReads } from './operations/pages/layouts.ts';
import { phoneLayoutOperations, phoneLayoutReads } from './operations/pages/phone-layouts.ts';
import { viewFolderOperations } from './operations/pages/view-folders.ts';
import { viewOperations } from './operations/pages/views.ts';
import { pinOperations } from './operations/planning/priority-pins.ts';
import { recapOperations, recapReads } from './operations/planning/recaps.ts';
import { weekPlanOperations } from './operations/planning/week-plans.ts';
import { filterOperations, filterReads } from './operations/rules/filters.ts';
import { preferenceOperations, preferenceReads } from './operations/settings/preferences.ts';
import { settingsOperations } from './operations/settings/settings.ts';
import { assigneeOperations } from './operations/tasks/assignees.ts';
import { duplicateTaskOperations } from './operations/tasks/duplicate-tasks.ts';
import { stageOperations, stageReads } from './operations/tasks/stages.ts';
import { stepOperations } from './operations/tasks/steps.ts';
import { tagOperations, tagReads } from './operations/tasks/tags.ts';
import { taskDayOperations } from './operations/tasks/task-days.ts';
import { taskRepeatOperations, taskRepeatReads } from './operations/tasks/task-repeats.ts';
import { taskOperations } from './operations/tasks/tasks.ts';
import { templateOperations } from './operations/tasks/templates.ts';
import { smartKeywordOperations } from './operations/typing/smart-keywords.ts';
import { planReads } from './plan-reads.ts';
import { StoreCore } from './store-core.ts';

// Each area is added to the store by a line here: what it reads, and what it changes.
const reads = {
  ...boardFeatureReads,
  ...boardLaneReads,
  ...boardLayoutReads,
  ...checkInReads,
  ...eventLinkReads,
  ...eventSeriesReads,
  ...filterReads,
  ...googleRemovalReads,
  ...googleTaskReads,
  ...googleWriteReads,
  ...habitMarkReads,
  ...habitReads,
  ...laneItemReads,
  ...layoutReads,
  ...listReads,
  ...navigationReads,
  ...notebookPageReads,
  ...notebookReads,
  ...noteReads,
  ...phoneLayoutReads,
  ...pillarReads,
  ...preferenceReads,
  ...recapReads,
  ...sharedBoardReads,
  ...shortcutReads,
  ...somedayReads,
  ...stageReads,
  ...tagReads,
  ...taskRepeatReads,
};
const operations = {
  ...activityLogOperations,
  ...aiAppChangeOperations,
  ...assigneeOperations,
  ...backupOperations,
  ...blockOperations,
  ...boardConversionOperations,
  ...boardDetailOperations,
  ...boardFeatureOperations,
  ...boardFolderOperations,
  ...boardLaneOperations,
  ...boardLayoutOperations,
  ...boardLookOperations,
  ...boardSchedulingOperations,
  ...calendarSourceOperations,
  ...changedEventIdOperations,
  ...checkInOperations,
  ...columnDropOperations,
  ...commentOperations,
  ...duplicateTaskOperations,
  ...eventLinkOperations,
  ...eventSeriesOperations,
  ...filingOperations,
  ...filterOperations,
  ...goalCategoryOperations,
  ...goalOperations,
  ...googleRemovalOperations,
  ...googleTaskOperations,
  ...googleWriteOperations,
  ...habitMarkOperations,
  ...habitOperations,
  ...hiddenEventOperations,
  ...laneItemOperations,
  ...laneRuleOperations,
  ...layoutOperations,
  ...layoutRepairOperations,
  ...linkOperations,
  ...listCopyOperations,
  ...listOperations,
  ...listRemovalOperations,
  ...measureOperations,
  ...milestoneOperations,
  ...navigationOperations,
  ...noteOperations,
  ...notebookOperations,
  ...notebookPageOperations,
  ...orderingOperations,
  ...ownEventOperations,
  ...phoneLayoutOperations,
  ...pillarGroupOperations,
  ...pillarOperations,
  ...pinOperations,
  ...preferenceOperations,
  ...projectOperations,
  ...recapOperations,
  ...refusedPictureOperations,
  ...settingsOperations,
  ...sharedBoardOperations,
  ...shortcutOperations,
  ...smartKeywordOperations,
  ...somedayOperations,
  ...spaceOperations,
  ...stageOperations,
  ...stepOperations,
  ...storedEventOperations,
  ...tagOperations,
  ...taskDayOperations,
  ...taskOperations,
  ...taskRepeatOperations,
  ...templateOperations,
  ...trashOperations,
  ...viewFolderOperations,
  ...viewOperations,
  ...visionOperations,
  ...weekPlanOperations,
  ...zoneOperations,
};
type Methods = typeof reads & typeof operations;
type Reads = { readonly [Name in keyof typeof planReads]: ReturnType<(typeof planReads)[Name]> };

/** The one owner of the plan while the application runs. */
export class PlanStore extends StoreCore {
  /** Tests for events whose deletion can still be undone. No fetch may bring these events back meanwhile. */
  readonly pendingEventDrops: ((event: CalendarEvent) => boolean)[] = [];
}

export interface PlanStore extends Methods, Reads {}

Object.assign(PlanStore.prototype, reads);
for (const [name, operation] of Object.entries(operations)) {
  Object.defineProperty(PlanStore.prototype, name, {
    writable: true,
    configurable: true,
    value(this: PlanStore, ...given: never[]) {
      return this.operate(() => Reflect.apply(operation, this, given));
    },
  });
}
for (const [name, read] of Object.entries(planReads)) {
  Object.defineProperty(PlanStore.prototype, name, {
    get(this: PlanStore) {
      return read(this.data);
    },
  });
}
