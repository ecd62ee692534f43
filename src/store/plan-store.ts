// biome-ignore-all lint/suspicious/noUnsafeDeclarationMerging: the assign at the end gives the class what the interface names.

import { taskStages } from '#planning/model/task-queries.ts';
import type { Space } from './model/board-types.ts';
import type { TrashEntry } from './model/change-types.ts';
import type { HuddleSchedule } from './model/settings-types.ts';
import type { Stage } from './model/task-types.ts';
import { currentTrash } from './model/trash.ts';
import { agentChangeOperations } from './operations/agent-changes.ts';
import { assigneeOperations } from './operations/assignees.ts';
import { commentOperations } from './operations/comments.ts';
import { eventLinkOperations } from './operations/event-links.ts';
import { laneRuleOperations } from './operations/lane-rules.ts';
import { orderingOperations } from './operations/ordering.ts';
import { pillarGroupOperations } from './operations/pillar-groups.ts';
import { preferenceOperations } from './operations/preferences.ts';
import { repeatOperations } from './operations/repeats.ts';
import { spaceOperations } from './operations/spaces.ts';
import { stageOperations } from './operations/stages.ts';
import { taskDayOperations } from './operations/task-days.ts';
import { taskOperations } from './operations/tasks.ts';
import { trashOperations } from './operations/trash.ts';
import { StoreCore } from './store-core.ts';

// An area of operations is added in three places: its import, its name in the interface, its name in the assign.

type AgentChangeOperations = typeof agentChangeOperations;
type AssigneeOperations = typeof assigneeOperations;
type CommentOperations = typeof commentOperations;
type EventLinkOperations = typeof eventLinkOperations;
type LaneRuleOperations = typeof laneRuleOperations;
type OrderingOperations = typeof orderingOperations;
type PillarGroupOperations = typeof pillarGroupOperations;
type PreferenceOperations = typeof preferenceOperations;
type RepeatOperations = typeof repeatOperations;
type SpaceOperations = typeof spaceOperations;
type StageOperations = typeof stageOperations;
type TaskDayOperations = typeof taskDayOperations;
type TaskOperations = typeof taskOperations;
type TrashOperations = typeof trashOperations;

/** The one owner of the plan while the application runs. */
export class PlanStore extends StoreCore {
  get spaces(): Space[] {
    this.data.spaces ??= [];
    return this.data.spaces;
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
    CommentOperations,
    EventLinkOperations,
    LaneRuleOperations,
    OrderingOperations,
    PillarGroupOperations,
    PreferenceOperations,
    RepeatOperations,
    SpaceOperations,
    StageOperations,
    TaskDayOperations,
    TaskOperations,
    TrashOperations {}

Object.assign(
  PlanStore.prototype,
  agentChangeOperations,
  assigneeOperations,
  commentOperations,
  eventLinkOperations,
  laneRuleOperations,
  orderingOperations,
  pillarGroupOperations,
  preferenceOperations,
  repeatOperations,
  spaceOperations,
  stageOperations,
  taskDayOperations,
  taskOperations,
  trashOperations,
);
