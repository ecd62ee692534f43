// biome-ignore-all lint/suspicious/noUnsafeDeclarationMerging: the assign at the end gives the class what the interface names.

import { sortedBoardFolders } from '#foundation/folders.ts';
import { checkInDefaults } from '#foundation/plan-constants.ts';
import { taskStages } from '#planning/model/task-queries.ts';
import type { BoardFolder, PlanList, Space, ViewFolder } from './model/board-types.ts';
import type { TrashEntry } from './model/change-types.ts';
import type { PillarVision, Project } from './model/goal-types.ts';
import type { CheckIn, HabitEntry } from './model/habit-types.ts';
import type { Note, Notebook } from './model/note-types.ts';
import type { CheckInPrefs, HuddleSchedule } from './model/settings-types.ts';
import type { Stage } from './model/task-types.ts';
import { currentTrash } from './model/trash.ts';
import { agentChangeOperations } from './operations/agent-changes.ts';
import { assigneeOperations } from './operations/assignees.ts';
import { boardConversionOperations } from './operations/board-conversion.ts';
import { boardFeatureOperations } from './operations/board-features.ts';
import { boardFolderOperations } from './operations/board-folders.ts';
import { boardLaneOperations } from './operations/board-lanes.ts';
import { boardLayoutOperations } from './operations/board-layouts.ts';
import { boardLookOperations } from './operations/board-looks.ts';
import { checkInOperations } from './operations/check-ins.ts';
import { commentOperations } from './operations/comments.ts';
import { eventLinkOperations } from './operations/event-links.ts';
import { filingOperations } from './operations/filing.ts';
import { goalOperations } from './operations/goals.ts';
import { habitMarkOperations } from './operations/habit-marks.ts';
import { habitOperations } from './operations/habits.ts';
import { laneItemOperations } from './operations/lane-items.ts';
import { laneRuleOperations } from './operations/lane-rules.ts';
import { linkOperations } from './operations/links.ts';
import { listCopyOperations } from './operations/list-copies.ts';
import { listRemovalOperations } from './operations/list-removal.ts';
import { listOperations } from './operations/lists.ts';
import { measureOperations } from './operations/measures.ts';
import { notebookPageOperations } from './operations/notebook-pages.ts';
import { notebookOperations } from './operations/notebooks.ts';
import { noteOperations } from './operations/notes.ts';
import { orderingOperations } from './operations/ordering.ts';
import { pillarGroupOperations } from './operations/pillar-groups.ts';
import { pillarOperations } from './operations/pillars.ts';
import { preferenceOperations } from './operations/preferences.ts';
import { projectOperations } from './operations/projects.ts';
import { repeatOperations } from './operations/repeats.ts';
import { sharedBoardOperations } from './operations/shared-boards.ts';
import { spaceOperations } from './operations/spaces.ts';
import { stageOperations } from './operations/stages.ts';
import { taskDayOperations } from './operations/task-days.ts';
import { taskOperations } from './operations/tasks.ts';
import { trashOperations } from './operations/trash.ts';
import { viewFolderOperations } from './operations/view-folders.ts';
import { visionOperations } from './operations/visions.ts';
import { StoreCore } from './store-core.ts';

// An area of operations is added in three places: its import, its name in the interface, its name in the assign.

type AgentChangeOperations = typeof agentChangeOperations;
type AssigneeOperations = typeof assigneeOperations;
type BoardConversionOperations = typeof boardConversionOperations;
type BoardFeatureOperations = typeof boardFeatureOperations;
type BoardFolderOperations = typeof boardFolderOperations;
type BoardLaneOperations = typeof boardLaneOperations;
type BoardLayoutOperations = typeof boardLayoutOperations;
type BoardLookOperations = typeof boardLookOperations;
type CheckInOperations = typeof checkInOperations;
type CommentOperations = typeof commentOperations;
type EventLinkOperations = typeof eventLinkOperations;
type FilingOperations = typeof filingOperations;
type GoalOperations = typeof goalOperations;
type HabitMarkOperations = typeof habitMarkOperations;
type HabitOperations = typeof habitOperations;
type LaneItemOperations = typeof laneItemOperations;
type LaneRuleOperations = typeof laneRuleOperations;
type LinkOperations = typeof linkOperations;
type ListCopyOperations = typeof listCopyOperations;
type ListOperations = typeof listOperations;
type ListRemovalOperations = typeof listRemovalOperations;
type MeasureOperations = typeof measureOperations;
type NoteOperations = typeof noteOperations;
type NotebookOperations = typeof notebookOperations;
type NotebookPageOperations = typeof notebookPageOperations;
type OrderingOperations = typeof orderingOperations;
type PillarGroupOperations = typeof pillarGroupOperations;
type PillarOperations = typeof pillarOperations;
type PreferenceOperations = typeof preferenceOperations;
type ProjectOperations = typeof projectOperations;
type RepeatOperations = typeof repeatOperations;
type SharedBoardOperations = typeof sharedBoardOperations;
type SpaceOperations = typeof spaceOperations;
type StageOperations = typeof stageOperations;
type TaskDayOperations = typeof taskDayOperations;
type TaskOperations = typeof taskOperations;
type TrashOperations = typeof trashOperations;
type ViewFolderOperations = typeof viewFolderOperations;
type VisionOperations = typeof visionOperations;

/** The one owner of the plan while the application runs. */
export class PlanStore extends StoreCore {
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

  get checkIns(): CheckIn[] {
    this.data.checkIns ??= [];
    return this.data.checkIns;
  }

  get checkInPrefs(): Readonly<CheckInPrefs> {
    return this.data.settings.checkIns ?? checkInDefaults;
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
  extends AgentChangeOperations,
    AssigneeOperations,
    BoardConversionOperations,
    BoardFeatureOperations,
    BoardFolderOperations,
    BoardLaneOperations,
    BoardLayoutOperations,
    BoardLookOperations,
    CheckInOperations,
    CommentOperations,
    EventLinkOperations,
    FilingOperations,
    GoalOperations,
    HabitMarkOperations,
    HabitOperations,
    LaneItemOperations,
    LaneRuleOperations,
    LinkOperations,
    ListCopyOperations,
    ListOperations,
    ListRemovalOperations,
    MeasureOperations,
    NoteOperations,
    NotebookOperations,
    NotebookPageOperations,
    OrderingOperations,
    PillarGroupOperations,
    PillarOperations,
    PreferenceOperations,
    ProjectOperations,
    RepeatOperations,
    SharedBoardOperations,
    SpaceOperations,
    StageOperations,
    TaskDayOperations,
    TaskOperations,
    TrashOperations,
    ViewFolderOperations,
    VisionOperations {}

Object.assign(
  PlanStore.prototype,
  agentChangeOperations,
  assigneeOperations,
  boardConversionOperations,
  boardFeatureOperations,
  boardFolderOperations,
  boardLaneOperations,
  boardLayoutOperations,
  boardLookOperations,
  checkInOperations,
  commentOperations,
  eventLinkOperations,
  filingOperations,
  goalOperations,
  habitMarkOperations,
  habitOperations,
  laneItemOperations,
  laneRuleOperations,
  linkOperations,
  listCopyOperations,
  listOperations,
  listRemovalOperations,
  measureOperations,
  noteOperations,
  notebookOperations,
  notebookPageOperations,
  orderingOperations,
  pillarGroupOperations,
  pillarOperations,
  preferenceOperations,
  projectOperations,
  repeatOperations,
  sharedBoardOperations,
  spaceOperations,
  stageOperations,
  taskDayOperations,
  taskOperations,
  trashOperations,
  viewFolderOperations,
  visionOperations,
);
