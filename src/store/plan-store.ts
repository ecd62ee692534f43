// biome-ignore-all lint/suspicious/noUnsafeDeclarationMerging: the assign at the end gives the class what the interface names.

import { sortedBoardFolders } from '#foundation/folders.ts';
import { checkInDefaults } from '#foundation/plan-constants.ts';
import { taskStages } from '#planning/model/task-queries.ts';
import type { BoardFolder, PlanList, Space, ViewFolder } from './model/board-types.ts';
import type { CalendarEvent, CalendarState, LocalSeries } from './model/calendar-types.ts';
import type { TrashEntry } from './model/change-types.ts';
import type { PillarVision, Project } from './model/goal-types.ts';
import type { CheckIn, HabitEntry } from './model/habit-types.ts';
import type { Dashboard, SavedFilter, Shortcut, ShortcutFolder } from './model/layout-types.ts';
import type { Note, Notebook } from './model/note-types.ts';
import type { Recap, RecapRun } from './model/review-types.ts';
import type { CheckInPrefs, HuddleSchedule, SmartKeyword } from './model/settings-types.ts';
import type { Stage, TaskTemplate } from './model/task-types.ts';
import { currentTrash } from './model/trash.ts';
import { activityLogOperations } from './operations/activity-log.ts';
import { agentChangeOperations } from './operations/agent-changes.ts';
import { assigneeOperations } from './operations/assignees.ts';
import { blockOperations } from './operations/blocks.ts';
import { boardConversionOperations } from './operations/board-conversion.ts';
import { boardFeatureOperations } from './operations/board-features.ts';
import { boardFolderOperations } from './operations/board-folders.ts';
import { boardLaneOperations } from './operations/board-lanes.ts';
import { boardLayoutOperations } from './operations/board-layouts.ts';
import { boardLookOperations } from './operations/board-looks.ts';
import { boardSchedulingOperations } from './operations/board-scheduling.ts';
import { calendarSourceOperations } from './operations/calendar-sources.ts';
import { checkInOperations } from './operations/check-ins.ts';
import { commentOperations } from './operations/comments.ts';
import { eventLinkOperations } from './operations/event-links.ts';
import { eventWindowOperations } from './operations/event-window.ts';
import { filingOperations } from './operations/filing.ts';
import { filterOperations } from './operations/filters.ts';
import { goalShelfOperations } from './operations/goal-shelves.ts';
import { goalOperations } from './operations/goals.ts';
import { googleRemovalOperations } from './operations/google-removals.ts';
import { googleTaskOperations } from './operations/google-tasks.ts';
import { habitMarkOperations } from './operations/habit-marks.ts';
import { habitOperations } from './operations/habits.ts';
import { laneItemOperations } from './operations/lane-items.ts';
import { laneRuleOperations } from './operations/lane-rules.ts';
import { layoutRepairOperations } from './operations/layout-repairs.ts';
import { layoutOperations } from './operations/layouts.ts';
import { linkOperations } from './operations/links.ts';
import { listCopyOperations } from './operations/list-copies.ts';
import { listRemovalOperations } from './operations/list-removal.ts';
import { listOperations } from './operations/lists.ts';
import { measureOperations } from './operations/measures.ts';
import { moveOperations } from './operations/moves.ts';
import { navigationOperations } from './operations/navigation.ts';
import { notebookPageOperations } from './operations/notebook-pages.ts';
import { notebookOperations } from './operations/notebooks.ts';
import { noteOperations } from './operations/notes.ts';
import { orderingOperations } from './operations/ordering.ts';
import { ownEventOperations } from './operations/own-events.ts';
import { phoneLayoutOperations } from './operations/phone-layouts.ts';
import { pillarGroupOperations } from './operations/pillar-groups.ts';
import { pillarOperations } from './operations/pillars.ts';
import { pinOperations } from './operations/pins.ts';
import { preferenceOperations } from './operations/preferences.ts';
import { projectOperations } from './operations/projects.ts';
import { recapOperations } from './operations/recaps.ts';
import { repeatOperations } from './operations/repeats.ts';
import { seriesOperations } from './operations/series.ts';
import { settingsOperations } from './operations/settings.ts';
import { sharedBoardOperations } from './operations/shared-boards.ts';
import { shortcutOperations } from './operations/shortcuts.ts';
import { smartKeywordOperations } from './operations/smart-keywords.ts';
import { somedayOperations } from './operations/someday.ts';
import { spaceOperations } from './operations/spaces.ts';
import { stageOperations } from './operations/stages.ts';
import { stepOperations } from './operations/steps.ts';
import { planTags, tagOperations } from './operations/tags.ts';
import { taskDayOperations } from './operations/task-days.ts';
import { taskTwinOperations } from './operations/task-twins.ts';
import { taskOperations } from './operations/tasks.ts';
import { templateOperations } from './operations/templates.ts';
import { trashOperations } from './operations/trash.ts';
import { viewFolderOperations } from './operations/view-folders.ts';
import { viewOperations } from './operations/views.ts';
import { visionOperations } from './operations/visions.ts';
import { weekPlanOperations } from './operations/week-plans.ts';
import { zoneOperations } from './operations/zones.ts';
import { StoreCore } from './store-core.ts';

// An area of operations is added in three places: its import, its name in the interface, its name in the assign.

type ActivityLogOperations = typeof activityLogOperations;
type AgentChangeOperations = typeof agentChangeOperations;
type AssigneeOperations = typeof assigneeOperations;
type BlockOperations = typeof blockOperations;
type BoardConversionOperations = typeof boardConversionOperations;
type BoardFeatureOperations = typeof boardFeatureOperations;
type BoardFolderOperations = typeof boardFolderOperations;
type BoardLaneOperations = typeof boardLaneOperations;
type BoardLayoutOperations = typeof boardLayoutOperations;
type BoardLookOperations = typeof boardLookOperations;
type BoardSchedulingOperations = typeof boardSchedulingOperations;
type CalendarSourceOperations = typeof calendarSourceOperations;
type CheckInOperations = typeof checkInOperations;
type CommentOperations = typeof commentOperations;
type EventLinkOperations = typeof eventLinkOperations;
type EventWindowOperations = typeof eventWindowOperations;
type FilingOperations = typeof filingOperations;
type FilterOperations = typeof filterOperations;
type GoalOperations = typeof goalOperations;
type GoalShelfOperations = typeof goalShelfOperations;
type GoogleRemovalOperations = typeof googleRemovalOperations;
type GoogleTaskOperations = typeof googleTaskOperations;
type HabitMarkOperations = typeof habitMarkOperations;
type HabitOperations = typeof habitOperations;
type LaneItemOperations = typeof laneItemOperations;
type LaneRuleOperations = typeof laneRuleOperations;
type LayoutOperations = typeof layoutOperations;
type LayoutRepairOperations = typeof layoutRepairOperations;
type LinkOperations = typeof linkOperations;
type ListCopyOperations = typeof listCopyOperations;
type ListOperations = typeof listOperations;
type ListRemovalOperations = typeof listRemovalOperations;
type MeasureOperations = typeof measureOperations;
type MoveOperations = typeof moveOperations;
type NavigationOperations = typeof navigationOperations;
type NoteOperations = typeof noteOperations;
type NotebookOperations = typeof notebookOperations;
type NotebookPageOperations = typeof notebookPageOperations;
type OrderingOperations = typeof orderingOperations;
type OwnEventOperations = typeof ownEventOperations;
type PhoneLayoutOperations = typeof phoneLayoutOperations;
type PillarGroupOperations = typeof pillarGroupOperations;
type PillarOperations = typeof pillarOperations;
type PinOperations = typeof pinOperations;
type PreferenceOperations = typeof preferenceOperations;
type ProjectOperations = typeof projectOperations;
type RecapOperations = typeof recapOperations;
type RepeatOperations = typeof repeatOperations;
type SeriesOperations = typeof seriesOperations;
type SettingsOperations = typeof settingsOperations;
type SharedBoardOperations = typeof sharedBoardOperations;
type ShortcutOperations = typeof shortcutOperations;
type SmartKeywordOperations = typeof smartKeywordOperations;
type SomedayOperations = typeof somedayOperations;
type SpaceOperations = typeof spaceOperations;
type StageOperations = typeof stageOperations;
type StepOperations = typeof stepOperations;
type TagOperations = typeof tagOperations;
type TaskDayOperations = typeof taskDayOperations;
type TaskOperations = typeof taskOperations;
type TaskTwinOperations = typeof taskTwinOperations;
type TemplateOperations = typeof templateOperations;
type TrashOperations = typeof trashOperations;
type ViewFolderOperations = typeof viewFolderOperations;
type ViewOperations = typeof viewOperations;
type VisionOperations = typeof visionOperations;
type WeekPlanOperations = typeof weekPlanOperations;
type ZoneOperations = typeof zoneOperations;

/** The one owner of the plan while the application runs. */
export class PlanStore extends StoreCore {
  /** Tell the events whose deletion can still be taken back, so that no fetch brings them back meanwhile. */
  readonly pendingEventDrops: ((event: CalendarEvent) => boolean)[] = [];

  get spaces(): Space[] {
    this.data.spaces ??= [];
    return this.data.spaces;
  }

  get lists(): PlanList[] {
    this.data.lists ??= [];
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
    this.data.projects ??= [];
    return this.data.projects;
  }

  get pillarVisions(): PillarVision[] {
    this.data.pillarVisions ??= [];
    return this.data.pillarVisions;
  }

  get notes(): Note[] {
    return this.data.notes;
  }

  get notepads(): Notebook[] {
    this.data.notepads ??= [];
    return this.data.notepads;
  }

  /** The marks of all habits. */
  get entries(): HabitEntry[] {
    this.data.habitEntries ??= [];
    return this.data.habitEntries;
  }

  /** The calendars, and how their last fetch went. */
  get calendar(): CalendarState {
    this.data.calendar ??= { connectedAs: null, sources: [], lastSyncedAt: null, lastError: null };
    return this.data.calendar;
  }

  /** The events of all calendars. */
  get events(): CalendarEvent[] {
    this.data.events ??= [];
    return this.data.events;
  }

  /** The repeating events of the application's own calendar. */
  get localSeries(): LocalSeries[] {
    this.data.localSeries ??= [];
    return this.data.localSeries;
  }

  get checkIns(): CheckIn[] {
    this.data.checkIns ??= [];
    return this.data.checkIns;
  }

  get checkInPrefs(): Readonly<CheckInPrefs> {
    return this.data.settings.checkIns ?? checkInDefaults;
  }

  /** The person's own views and the layouts of pages. */
  get dashboards(): Dashboard[] {
    this.data.dashboards ??= [];
    return this.data.dashboards;
  }

  get filters(): SavedFilter[] {
    this.data.filters ??= [];
    return this.data.filters;
  }

  get smartKeywords(): readonly SmartKeyword[] {
    return this.data.settings.smartKeywords ?? [];
  }

  get shortcuts(): Shortcut[] {
    this.data.shortcuts ??= [];
    return this.data.shortcuts;
  }

  get shortcutFolders(): ShortcutFolder[] {
    this.data.shortcutFolders ??= [];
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
    this.data.recaps ??= [];
    return this.data.recaps;
  }

  /** The reviews that were run, newest first. */
  get recapRuns(): RecapRun[] {
    this.data.recapRuns ??= [];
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

export interface PlanStore
  extends ActivityLogOperations,
    AgentChangeOperations,
    AssigneeOperations,
    BlockOperations,
    BoardConversionOperations,
    BoardFeatureOperations,
    BoardFolderOperations,
    BoardLaneOperations,
    BoardLayoutOperations,
    BoardLookOperations,
    BoardSchedulingOperations,
    CalendarSourceOperations,
    CheckInOperations,
    CommentOperations,
    EventLinkOperations,
    EventWindowOperations,
    FilingOperations,
    FilterOperations,
    GoalOperations,
    GoalShelfOperations,
    GoogleRemovalOperations,
    GoogleTaskOperations,
    HabitMarkOperations,
    HabitOperations,
    LaneItemOperations,
    LaneRuleOperations,
    LayoutOperations,
    LayoutRepairOperations,
    LinkOperations,
    ListCopyOperations,
    ListOperations,
    ListRemovalOperations,
    MeasureOperations,
    MoveOperations,
    NavigationOperations,
    NoteOperations,
    NotebookOperations,
    NotebookPageOperations,
    OrderingOperations,
    OwnEventOperations,
    PhoneLayoutOperations,
    PillarGroupOperations,
    PillarOperations,
    PinOperations,
    PreferenceOperations,
    ProjectOperations,
    RecapOperations,
    RepeatOperations,
    SeriesOperations,
    SettingsOperations,
    SharedBoardOperations,
    ShortcutOperations,
    SmartKeywordOperations,
    SomedayOperations,
    SpaceOperations,
    StageOperations,
    StepOperations,
    TagOperations,
    TaskDayOperations,
    TaskOperations,
    TaskTwinOperations,
    TemplateOperations,
    TrashOperations,
    ViewFolderOperations,
    ViewOperations,
    VisionOperations,
    WeekPlanOperations,
    ZoneOperations {}

Object.assign(
  PlanStore.prototype,
  activityLogOperations,
  agentChangeOperations,
  assigneeOperations,
  blockOperations,
  boardConversionOperations,
  boardFeatureOperations,
  boardFolderOperations,
  boardLaneOperations,
  boardLayoutOperations,
  boardLookOperations,
  boardSchedulingOperations,
  calendarSourceOperations,
  checkInOperations,
  commentOperations,
  eventLinkOperations,
  eventWindowOperations,
  filingOperations,
  filterOperations,
  goalOperations,
  goalShelfOperations,
  googleRemovalOperations,
  googleTaskOperations,
  habitMarkOperations,
  habitOperations,
  laneItemOperations,
  laneRuleOperations,
  layoutOperations,
  layoutRepairOperations,
  linkOperations,
  listCopyOperations,
  listOperations,
  listRemovalOperations,
  measureOperations,
  moveOperations,
  navigationOperations,
  noteOperations,
  notebookOperations,
  notebookPageOperations,
  orderingOperations,
  ownEventOperations,
  phoneLayoutOperations,
  pillarGroupOperations,
  pillarOperations,
  pinOperations,
  preferenceOperations,
  projectOperations,
  recapOperations,
  repeatOperations,
  seriesOperations,
  settingsOperations,
  sharedBoardOperations,
  shortcutOperations,
  smartKeywordOperations,
  somedayOperations,
  spaceOperations,
  stageOperations,
  stepOperations,
  tagOperations,
  taskDayOperations,
  taskOperations,
  taskTwinOperations,
  templateOperations,
  trashOperations,
  viewFolderOperations,
  viewOperations,
  visionOperations,
  weekPlanOperations,
  zoneOperations,
);
