import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import type { BoardFolder, PlanList, Space, ViewFolder } from './board-types.ts';
import type { CalendarEvent, CalendarState, LocalSeries, TimeBlock } from './calendar-types.ts';
import type { TrashEntry } from './change-types.ts';
import type { Goal, Pillar, PillarVision, Project } from './goal-types.ts';
import type { CheckIn, Habit, HabitEntry } from './habit-types.ts';
import type { ActivityEntry, EventThread } from './history-types.ts';
import type { Dashboard, SavedFilter, Shortcut, ShortcutFolder } from './layout-types.ts';
import type { Note, Notebook } from './note-types.ts';
import type { Recap, RecapRun, WeekPlan } from './review-types.ts';
import type { PlanSettings } from './settings-types.ts';
import type { GtaskGoneEntry, Task, TaskTemplate } from './task-types.ts';

/** Everything that one person plans, as one JSON object. A key that is absent and an empty collection mean the same. */
export interface PlanDocument {
  version: number;
  settings: PlanSettings;
  pillars: Pillar[];
  goals: Goal[];
  tasks: Task[];
  habits: Habit[];
  /** Marks of older plans; the upgrade turns them into `habitEntries`. */
  habitMarks: { habitId: string; date: DayKey }[];
  notes: Note[];
  weekPlans: WeekPlan[];
  projects: Project[];
  lists: PlanList[];
  habitEntries: HabitEntry[];
  events: CalendarEvent[];
  calendar: CalendarState;
  dashboards: Dashboard[];
  filters: SavedFilter[];
  /** Record id to the time of its last review. */
  reviewedAt: Record<string, IsoTime>;
  recaps: Recap[];
  recapRuns: RecapRun[];
  shortcuts: Shortcut[];
  shortcutFolders: ShortcutFolder[];
  checkIns: CheckIn[];
  notepads: Notebook[];
  pillarVisions: PillarVision[];
  spaces: Space[];
  localSeries: LocalSeries[];
  /** Reminder key to the time it was shown. */
  notified: Record<string, IsoTime>;

  timeBlocks?: TimeBlock[];
  threads?: EventThread[];
  boardFolders?: BoardFolder[];
  viewFolders?: ViewFolder[];
  templates?: TaskTemplate[];
  /** Newest first. */
  trash?: TrashEntry[];
  /** Id of a removed record to the time of its removal. */
  tombs?: Record<string, IsoTime>;
  gtaskGone?: GtaskGoneEntry[];
  activity?: ActivityEntry[];
}

type FirstKeys =
  'version' | 'settings' | 'pillars' | 'goals' | 'tasks' | 'habits' | 'habitMarks' | 'notes' | 'weekPlans';

/**
 * A plan from outside, written by any version of the application. Keys that later versions added may be missing until
 * the upgrade fills them in.
 */
export type IncomingPlan = Pick<PlanDocument, FirstKeys> & Partial<PlanDocument>;

type Settled<Value> = Value extends (infer Item extends object)[] ? Readonly<Item>[] : Value;

/** The plan of a store. Its records are never changed in place: a change begins with the `edit` of the store. */
export type OpenPlan = { [Key in keyof PlanDocument]: Settled<PlanDocument[Key]> };
