// biome-ignore-all lint/suspicious/noUnsafeDeclarationMerging: the assign at the end gives the class what the interface names.

import { checkInDefaults } from '#foundation/plan-constants.ts';
import { taskStages } from '#planning/model/task-queries.ts';
import type { Space } from './model/board-types.ts';
import type { TrashEntry } from './model/change-types.ts';
import type { PillarVision, Project } from './model/goal-types.ts';
import type { CheckIn, HabitEntry } from './model/habit-types.ts';
import type { Note, Notebook } from './model/note-types.ts';
import type { CheckInPrefs, HuddleSchedule } from './model/settings-types.ts';
import type { Stage } from './model/task-types.ts';
import { currentTrash } from './model/trash.ts';
import { agentChangeOperations } from './operations/agent-changes.ts';
import { assigneeOperations } from './operations/assignees.ts';
import { checkInOperations } from './operations/check-ins.ts';
import { commentOperations } from './operations/comments.ts';
import { eventLinkOperations } from './operations/event-links.ts';
import { goalOperations } from './operations/goals.ts';
import { habitMarkOperations } from './operations/habit-marks.ts';
import { habitOperations } from './operations/habits.ts';
import { laneRuleOperations } from './operations/lane-rules.ts';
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
import { spaceOperations } from './operations/spaces.ts';
import { stageOperations } from './operations/stages.ts';
import { taskDayOperations } from './operations/task-days.ts';
import { taskOperations } from './operations/tasks.ts';
import { trashOperations } from './operations/trash.ts';
import { visionOperations } from './operations/visions.ts';
import { StoreCore } from './store-core.ts';

// An area of operations is added in three places: its import, its name in the interface, its name in the assign.

type AgentChangeOperations = typeof agentChangeOperations;
type AssigneeOperations = typeof assigneeOperations;
type CheckInOperations = typeof checkInOperations;
type CommentOperations = typeof commentOperations;
type EventLinkOperations = typeof eventLinkOperations;
type GoalOperations = typeof goalOperations;
type HabitMarkOperations = typeof habitMarkOperations;
type HabitOperations = typeof habitOperations;
type LaneRuleOperations = typeof laneRuleOperations;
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
type SpaceOperations = typeof spaceOperations;
type StageOperations = typeof stageOperations;
type TaskDayOperations = typeof taskDayOperations;
type TaskOperations = typeof taskOperations;
type TrashOperations = typeof trashOperations;
type VisionOperations = typeof visionOperations;

/** The one owner of the plan while the application runs. */
export class PlanStore extends StoreCore {
  get spaces(): Space[] {
    this.data.spaces ??= [];
    return this.data.spaces;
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
    CheckInOperations,
    CommentOperations,
    EventLinkOperations,
    GoalOperations,
    HabitMarkOperations,
    HabitOperations,
    LaneRuleOperations,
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
    SpaceOperations,
    StageOperations,
    TaskDayOperations,
    TaskOperations,
    TrashOperations,
    VisionOperations {}

Object.assign(
  PlanStore.prototype,
  agentChangeOperations,
  assigneeOperations,
  checkInOperations,
  commentOperations,
  eventLinkOperations,
  goalOperations,
  habitMarkOperations,
  habitOperations,
  laneRuleOperations,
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
  spaceOperations,
  stageOperations,
  taskDayOperations,
  taskOperations,
  trashOperations,
  visionOperations,
);
