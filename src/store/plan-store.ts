// biome-ignore-all lint/suspicious/noUnsafeDeclarationMerging: the assign at the end gives the class what the interface names.

import { currentTrash } from '#plan/changes/trash.ts';
import type { BoardFolder, PlanList, Space, ViewFolder } from '#plan/document/board-types.ts';
import type { CalendarEvent, CalendarState, LocalSeries } from '#plan/document/calendar-types.ts';
import type { TrashEntry } from '#plan/document/change-types.ts';
import type { PillarVision, Project } from '#plan/document/goal-types.ts';
import type { CheckIn, HabitEntry } from '#plan/document/habit-types.ts';
import type { Dashboard, SavedFilter, Shortcut, ShortcutFolder } from '#plan/document/layout-types.ts';
import type { Note, Notebook } from '#plan/document/note-types.ts';
import { checkInDefaults } from '#plan/document/plan-constants.ts';
import type { Recap, RecapRun } from '#plan/document/review-types.ts';
import type { CheckInPrefs, HuddleSchedule, SmartKeyword } from '#plan/document/settings-types.ts';
import type { Stage, TaskTemplate } from '#plan/document/task-types.ts';
import { sortedBoardFolders } from '#plan/lists/folders.ts';
import { taskStages } from '#plan/tasks/task-queries.ts';
import { checkInOperations } from './operations/assistant/check-ins.ts';
import { boardFeatureOperations } from './operations/boards/board-features.ts';
import { boardLaneOperations } from './operations/boards/board-lanes.ts';
import { boardLayoutOperations } from './operations/boards/board-layouts.ts';
import { columnDropOperations } from './operations/boards/column-drops.ts';
import { laneItemOperations } from './operations/boards/lane-items.ts';
import { laneRuleOperations } from './operations/boards/lane-rules.ts';
import { orderingOperations } from './operations/boards/ordering.ts';
import { boardSchedulingOperations } from './operations/calendar/board-scheduling.ts';
import { calendarSourceOperations } from './operations/calendar/calendar-sources.ts';
import { changedEventIdOperations } from './operations/calendar/changed-event-ids.ts';
import { eventLinkOperations } from './operations/calendar/event-links.ts';
import { eventSeriesOperations } from './operations/calendar/event-series.ts';
import { googleRemovalOperations } from './operations/calendar/google-removals.ts';
import { googleTaskOperations } from './operations/calendar/google-tasks.ts';
import { googleWriteOperations } from './operations/calendar/google-writes.ts';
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
import { pillarOperations } from './operations/goals/pillars.ts';
import { projectOperations } from './operations/goals/projects.ts';
import { somedayOperations } from './operations/goals/someday.ts';
import { visionOperations } from './operations/goals/visions.ts';
import { habitMarkOperations } from './operations/habits/habit-marks.ts';
import { habitOperations } from './operations/habits/habits.ts';
import { linkOperations } from './operations/links/links.ts';
import { boardConversionOperations } from './operations/lists/board-conversion.ts';
import { boardDetailOperations } from './operations/lists/board-details.ts';
import { boardFolderOperations } from './operations/lists/board-folders.ts';
import { boardLookOperations } from './operations/lists/board-looks.ts';
import { filingOperations } from './operations/lists/filing.ts';
import { listCopyOperations } from './operations/lists/list-copies.ts';
import { listRemovalOperations } from './operations/lists/list-removal.ts';
import { listOperations } from './operations/lists/lists.ts';
import { sharedBoardOperations } from './operations/lists/shared-boards.ts';
import { spaceOperations } from './operations/lists/spaces.ts';
import { navigationOperations } from './operations/navigation/navigation.ts';
import { shortcutOperations } from './operations/navigation/shortcuts.ts';
import { notebookPageOperations } from './operations/notes/notebook-pages.ts';
import { notebookOperations } from './operations/notes/notebooks.ts';
import { noteOperations } from './operations/notes/notes.ts';
import { blockOperations } from './operations/pages/blocks.ts';
import { layoutRepairOperations } from './operations/pages/layout-repairs.ts';
import { layoutOperations } from './operations/pages/layouts.ts';
import { phoneLayoutOperations } from './operations/pages/phone-layouts.ts';
import { viewFolderOperations } from './operations/pages/view-folders.ts';
import { viewOperations } from './operations/pages/views.ts';
import { pinOperations } from './operations/planning/priority-pins.ts';
import { recapOperations } from './operations/planning/recaps.ts';
import { weekPlanOperations } from './operations/planning/week-plans.ts';
import { filterOperations } from './operations/rules/filters.ts';
import { preferenceOperations } from './operations/settings/preferences.ts';
import { settingsOperations } from './operations/settings/settings.ts';
import { assigneeOperations } from './operations/tasks/assignees.ts';
import { duplicateTaskOperations } from './operations/tasks/duplicate-tasks.ts';
import { stageOperations } from './operations/tasks/stages.ts';
import { stepOperations } from './operations/tasks/steps.ts';
import { planTags, tagOperations } from './operations/tasks/tags.ts';
import { taskDayOperations } from './operations/tasks/task-days.ts';
import { taskRepeatOperations } from './operations/tasks/task-repeats.ts';
import { taskOperations } from './operations/tasks/tasks.ts';
import { templateOperations } from './operations/tasks/templates.ts';
import { smartKeywordOperations } from './operations/typing/smart-keywords.ts';
import { StoreCore } from './store-core.ts';

// Each area of operations is added to the store by a line here.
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
type Operations = typeof operations;

/** The one owner of the plan while the application runs. */
export class PlanStore extends StoreCore {
  /** Tests for events whose deletion can still be undone. No fetch may bring these events back meanwhile. */
  readonly pendingEventDrops: ((event: CalendarEvent) => boolean)[] = [];

  get spaces(): Space[] {
    return this.data.spaces;
  }

  get lists(): PlanList[] {
    return this.data.lists;
  }

  /** The sidebar's folders of boards, in order. */
  get boardFolders(): BoardFolder[] {
    return sortedBoardFolders(this.data);
  }

  /** The sidebar's folders of own views, in order. */
  get viewFolders(): ViewFolder[] {
    return (this.data.viewFolders ?? []).toSorted((a, b) => a.order - b.order);
  }

  get projects(): Project[] {
    return this.data.projects;
  }

  get pillarVisions(): PillarVision[] {
    return this.data.pillarVisions;
  }

  get notes(): Note[] {
    return this.data.notes;
  }

  get notepads(): Notebook[] {
    return this.data.notepads;
  }

  /** The marks of all habits. */
  get entries(): HabitEntry[] {
    return this.data.habitEntries;
  }

  /** The calendars, and how their last fetch went. */
  get calendar(): CalendarState {
    return this.data.calendar;
  }

  /** The events of all calendars. */
  get events(): CalendarEvent[] {
    return this.data.events;
  }

  /** The repeating events of the application's own calendar. */
  get localSeries(): LocalSeries[] {
    return this.data.localSeries;
  }

  get checkIns(): CheckIn[] {
    return this.data.checkIns;
  }

  get checkInPrefs(): Readonly<CheckInPrefs> {
    return this.data.settings.checkIns ?? checkInDefaults;
  }

  /** The person's own views and the layouts of pages. */
  get dashboards(): Dashboard[] {
    return this.data.dashboards;
  }

  get filters(): SavedFilter[] {
    return this.data.filters;
  }

  get smartKeywords(): readonly SmartKeyword[] {
    return this.data.settings.smartKeywords ?? [];
  }

  get shortcuts(): Shortcut[] {
    return this.data.shortcuts;
  }

  get shortcutFolders(): ShortcutFolder[] {
    return this.data.shortcutFolders;
  }

  /** The task templates, in order. */
  get templates(): TaskTemplate[] {
    return (this.data.templates ?? []).toSorted((a, b) => a.order - b.order);
  }

  /** Every tag in use or declared, with the tags above it. */
  get tags(): readonly string[] {
    return planTags(this.data);
  }

  get recaps(): Recap[] {
    return this.data.recaps;
  }

  /** The reviews that were run, newest first. */
  get recapRuns(): RecapRun[] {
    return this.data.recapRuns;
  }

  /** The workflow statuses, in order. */
  get stages(): Stage[] {
    return taskStages(this.data);
  }

  get huddleSchedules(): HuddleSchedule[] {
    return this.data.settings.huddle?.schedules ?? [];
  }

  /** What was deleted in the last 30 days, newest first. */
  get trash(): TrashEntry[] {
    const trash = currentTrash(this.data);
    if (this.data.trash) this.data.trash = trash;
    return trash;
  }
}

export interface PlanStore extends Operations {}

Object.assign(PlanStore.prototype, operations);
