import type {
  BoardKind,
  ClockTime,
  DayKey,
  Impact,
  IsoTime,
  Photo,
  Weekday,
} from '#foundation/basic-types.ts';
import type { EventType } from './calendar-types.ts';
import type { SchedulingPreference, Stage } from './task-types.ts';

/** Which theme shows by day and which by night, and when each begins on the device's clock. */
export interface AutoThemePrefs {
  on: boolean;
  lightFrom?: ClockTime;
  darkFrom?: ClockTime;
  day?: string;
  night?: string;
}

/** When the person is reminded to plan; times are minutes after midnight. */
export interface PlanReminderPrefs {
  day: { on: boolean; at: number; days: Weekday[] };
  tomorrow: { on: boolean; at: number; days: Weekday[] };
  /** `every` 2 reminds every other week. */
  week: { on: boolean; at: number; weekday: Weekday; every: number };
  /** `dom` is the day of the month that was picked. */
  month: { on: boolean; at: number; when: 'first' | 'last' | 'pick'; dom: number };
}

export type ReminderGroup = 'tasks' | 'habits' | 'events' | 'plan' | 'assistant';
export type ReminderDevice = 'phone' | 'watch' | 'computer';

/** Which groups of reminders show on which device; a switch that is absent is on. */
export type ReminderRoutes = Partial<Record<ReminderGroup, Partial<Record<ReminderDevice, boolean>>>>;

/** When reminders may reach the person. */
export interface ReminderPrefs {
  enabled: boolean;
  leadMinutes: number;
  tasks: boolean;
  recaps: boolean;
  /** Reminders are quiet before the first and after the second of these hours of the day. */
  quietBefore: number;
  quietAfter: number;
  plan?: { [Which in keyof PlanReminderPrefs]?: Partial<PlanReminderPrefs[Which]> };
  where?: ReminderRoutes;
  [key: string]: unknown;
}

/** A time at which planning together with the Assistant is offered. */
export interface HuddleSchedule {
  id: string;
  cadence: 'daily' | 'weekly' | 'monthly';
  horizon: string;
  at: ClockTime;
  on: number;
  enabled: boolean;
  lastRunAt: DayKey | null;
}

export interface HuddlePrefs {
  horizon: string;
  lastAt: IsoTime | null;
  schedules?: HuddleSchedule[];
}

export interface LeftoverPrefs {
  collapsed: boolean;
  snoozedUntil: DayKey | null;
}

/** When the Assistant checks in; a slot whose time is null is off. */
export interface CheckInPrefs {
  enabled: boolean;
  morning: ClockTime | null;
  midday: ClockTime | null;
  evening: ClockTime | null;
  weekly: ClockTime | null;
  weeklyDay: Weekday;
}

/** Somebody to assign tasks to who has no account here. */
export interface CustomAssignee {
  id: string;
  name: string;
  description?: string;
  image?: Photo | string;
}

export interface PillarGroup {
  id: string;
  name: string;
}

export type PillarsLayout = 'stacked' | 'columns' | 'rows';
export type PillarsGrouping = 'none' | 'satisfaction' | 'custom';

/** Which lists or notebooks appear in a place of the application. */
export interface ViewPlacement {
  mode: 'all' | 'pick' | 'out';
  ids: string[];
}

/** A typed word that files a new task on a board. */
export interface SmartKeyword {
  word: string;
  kind: BoardKind;
  id: string;
}

export interface SomedayColumn {
  id: string;
  name: string;
}

/** How the goals for someday are laid out. Names that no longer exist count as the default. */
export interface SomedaySetup {
  /** The person's own columns, in order. */
  columns?: SomedayColumn[];
  group?: string;
  show?: string;
  split?: string;
  /** By grouping: the ids of its groups, in the person's order. */
  seqs?: Record<string, string[]>;
  [key: string]: unknown;
}

/** A column of the person's own on the Vision board. */
export interface VisionBoardColumn {
  id: string;
  name: string;
}

/** How the Vision board looks. */
export interface VisionBoardSettings {
  /** A column for each pillar (the default), or the person's own columns. */
  view?: 'pillar' | 'custom';
  /** Pillar ids in the order of their columns. */
  order?: string[];
  /** Pillars without a column, and "~none" for the column of goals without a pillar. */
  hiddenPillars?: string[];
  hiddenStages?: string[];
  customColumns?: VisionBoardColumn[];
  /** Id of a vision or goal to the custom column it is in, or to "~unsorted" for a goal that is meant to be in none. */
  customPlacements?: Record<string, string>;
}

/** A tab or page of the navigation. */
export interface NavTab {
  id: string;
  hidden?: boolean;
}

/** The older way to say when things may be scheduled; read only to turn it into dedicated zones. */
export interface LegacySchedule {
  dayFrom?: ClockTime;
  dayTo?: ClockTime;
  blocked?: { days: Weekday[]; from: ClockTime; to: ClockTime }[];
  rules?: (SchedulingPreference & {
    label?: string;
    appliesTo?: { kind: 'board' | 'pillar' | 'tag'; id: string };
  })[];
}

/** How a planner chooses the tasks that it shows and suggests. */
export interface PlanViewConfig {
  /** Kept in stored plans; nothing depends on it. */
  on: boolean;
  span: 'day' | 'week';
  overdue: boolean;
  noDate: boolean;
  suggested: boolean;
  someday: boolean;
  boards: 'all' | 'pick';
  boardIds?: string[];
  /** Absent or empty: every pillar. */
  pillarIds?: string[];
  /** With "sources", even tasks planned for the day itself must be on the chosen boards and pillars. */
  todayShows: 'all' | 'sources';
}

export type ComingUpKind = 'task' | 'event' | 'goal' | 'milestone';

/** What the planner includes and shows. */
export interface PlannerPrefs {
  /** Ids of calendars that the planner leaves out. */
  calendarsOff: string[];
  /** Ids of tabs of the day plan that are hidden. */
  tabsOff: string[];
  /** What is coming up, which kinds of it, and how many days ahead. */
  comingOn: boolean;
  comingKinds: ComingUpKind[];
  comingDays: number;
}

/** The focus session that is in progress, which is work on one task, as it was last saved. */
export interface SavedFocusSession {
  taskId: string;
  /** The minute of the day at which it began. */
  startMin: number;
  /** The planned length, and how much of it had passed when the session was last paused or resumed. */
  totalMs: number;
  elapsedMs: number;
  /** When it was last resumed; null while it is paused. */
  resumedAt: number | null;
  /** Titles of overlapping items that the person has accepted: they cause no more warnings. */
  kept: string[];
  at: number;
  day: DayKey;
}

/** How the Priority Belt places its tasks; its own rules check what they find. */
export interface StoredBeltPrefs {
  basis?: string;
  mode?: string;
  hide?: string[];
  /** The last day on which the belt was looked at. */
  seen?: DayKey;
}

/** A record of the plan that the Assistant is referred to. */
export interface AssistantRef {
  kind: 'goal' | 'list' | 'pillar' | 'notebook' | 'calendar';
  id: string;
}

/** When the Assistant comes by itself, and what it then looks at. */
export interface AssistantRoutine {
  id: string;
  name: string;
  on: boolean;
  at: ClockTime;
  every: 'day' | 'week';
  /** For a daily routine; an empty list means every day. */
  days: Weekday[];
  /** For a weekly routine. */
  day: Weekday;
  topics: AssistantRef[];
}

/** How the Assistant may act and speak. Levels and tones are checked where they are read. */
export interface CoachPrefs {
  /** How far the Assistant may go everywhere, or "custom" to set a level for each area. */
  general?: string;
  kinds?: Partial<Record<string, string>>;
  /** Records that the Assistant has no access to. */
  privateRefs?: AssistantRef[];
  name?: string;
  tone?: string;
  length?: string;
  /** What matters most to the person. */
  focus?: AssistantRef | null;
  instructions?: string;
  routinesOn?: boolean;
  routines?: AssistantRoutine[];
  quietFrom?: ClockTime;
  quietTo?: ClockTime;
  paused?: boolean;
}

/** Changes that the upgrade makes to each plan only once. Each mark is true once its change has been made. */
export interface UpgradeMarks {
  tagsDefaulted?: boolean;
  tagsRevealed?: boolean;
  imagesFill?: boolean;
  sampleTaskMade?: boolean;
  phoneLayoutsRetired?: boolean;
  defaultNotepadMade?: boolean;
  todayStarSortSet?: boolean;
  blocksPageHiddenSet?: boolean;
  planPagesHiddenSet?: boolean;
  planButtonsOffSet?: boolean;
  assignedBlockSet?: boolean;
  viewDatesSet?: boolean;
  todayOverdueOffSet?: boolean;
  tabsPlanOrderSet?: boolean;
  weeklyResetFilled?: boolean;
  listBoxesToViewsSet?: boolean;
  notifyFollowsListSet?: boolean;
  everyRepeatRemindsSet?: boolean;
  placeListsMoved?: boolean;
  setAsideLeftInGoogle?: boolean;
}

/** The person's settings; they travel with the plan. A key that is absent has its default. */
export interface PlanSettings extends UpgradeMarks {
  ownerId: string;
  displayName: string;
  /** The person's picture, in the image store. */
  avatarImageId?: string | null;
  weekdayHours: number;
  weekendHours: number;
  workStart: ClockTime;
  workEnd: ClockTime;
  workDays: Weekday[];
  shortlistSize: number;

  /** Opening a plan without one, as earlier versions could leave it, sets that of the device. */
  timeZone?: string | null;
  clock?: string;
  weekStartsOn?: number;
  theme?: string;
  themeAuto?: AutoThemePrefs;
  appIcon?: string;
  experimental?: boolean;
  impactOn?: boolean;
  openOn?: string;
  sounds?: boolean;

  reminders?: ReminderPrefs;
  /** The last day for which the person finished planning. */
  dailyPlanDay?: DayKey;
  /** The days, weeks (by their first day) and months (YYYY-MM) for which the person finished planning. */
  plannedDays?: DayKey[];
  plannedWeeks?: DayKey[];
  plannedMonths?: string[];
  /** How many tasks were overdue when today's plan was finished. */
  planOverdueSeen?: number;
  planner?: Partial<PlannerPrefs>;
  /** Which habits the hours of the planned week show: "none", "pinned" or "all". */
  weekPlanHabits?: string;
  focusSession?: SavedFocusSession | null;
  priorityBelt?: StoredBeltPrefs;
  /** What the building site on the Blocks page shows; its own rules check what they find. */
  blocksPage?: Record<string, unknown>;
  /** Kinds of suggestions that the person never wants to see again. */
  coachNever?: string[];
  /** Suggestion id to the day on which the person put the suggestion off until the next day. */
  coachSnooze?: Record<string, DayKey>;
  huddle?: HuddlePrefs;
  leftovers?: LeftoverPrefs;
  checkIns?: CheckInPrefs;
  coach?: CoachPrefs;

  defaultEstimateMin?: number;
  defaultImpact?: Impact;
  /** The day of new tasks: "today", "tomorrow", or anything else for none. */
  newTaskDay?: string;
  stages?: Stage[];
  assignees?: CustomAssignee[];
  pillarGroups?: PillarGroup[];
  /** How the page with all pillars lays them out, and how it groups them into columns. */
  pillarsLayout?: PillarsLayout;
  pillarsGroup?: PillarsGrouping;
  smartKeywords?: SmartKeyword[];
  smartAdd?: Record<string, unknown>;
  dayTimes?: { morning?: ClockTime; afternoon?: ClockTime; evening?: ClockTime };
  quickTimes?: string[];
  completed?: { show?: boolean; keep?: string };
  /** Whether task rows show deadlines. */
  taskDeadlines?: boolean;
  taskHue?: number | null;

  boardOrder?: string[];
  boardShow?: Record<string, 'show' | 'hide' | 'auto'>;
  boardSide?: Record<string, 'do' | 'plan' | 'both'>;
  boardCols?: Record<string, string[]>;
  boardViews?: Record<string, { group?: string; sort?: string }>;
  boardFolded?: Record<string, true>;
  foldedLanes?: string[];
  listLook?: Record<string, Record<string, unknown>>;
  /** Lists whose row of linked items was folded in an earlier version, which kept that here. */
  linkedFolded?: string[];
  /** Id of a list or notebook to what is linked to it, in the person's order, each as "<kind>:<id>". */
  linkedOrder?: Record<string, string[]>;
  placeLists?: Record<string, ViewPlacement>;
  placeNotebooks?: Record<string, ViewPlacement>;
  shareSpaces?: Record<string, string>;

  layouts?: Record<string, string | null>;
  layoutsPhone?: Record<string, string | null>;
  /**
   * Layout keys, or ids of the person's own views, whose rows stack their columns on a phone instead of making tabs of
   * them.
   */
  rowsStacked?: string[];
  viewDates?: Record<string, string>;
  quickFilters?: Record<string, string[]>;
  viewNames?: Record<string, string>;
  hiddenViews?: string[];
  autoHidden?: string[];
  navOrder?: string[];
  tabsDesktop?: NavTab[];
  tabsPhone?: NavTab[];
  /** Where the phone's + stands: in the middle of the tab bar, or in the corner of the page. */
  addButton?: 'center' | 'corner';
  sidebarSections?: NavTab[];
  sidebarFolded?: string[];
  sidebarHiddenPillars?: string[];
  /** Share id to the parts of the sidebar that list the shared item among the person's own. */
  sharedAppear?: Record<string, ('views' | 'lists')[]>;
  /** Share id to whose tasks on the shared list count as the person's: only their own (the default) or everybody's. */
  sharedTasks?: Record<string, 'mine' | 'all'>;
  titleDate?: Record<string, boolean>;
  coachButtonHidden?: boolean;
  /** Settings of each planner: "today" plans days, "week" plans weeks. */
  planViews?: Record<string, Partial<PlanViewConfig>>;
  declaredTags?: string[];

  /** Calendar grids show only the number of all-day items, not the items themselves. */
  allDayFolded?: boolean;
  /**
   * Whether the calendar shows weekends, tasks in its grid, and the panel with tasks beside it; each is on unless
   * false.
   */
  calendarWeekends?: boolean;
  calendarTasks?: boolean;
  calendarTaskPanel?: boolean;
  /** A secret that lets the application's server renew the access to Google, on all of the person's devices. */
  googleLink?: string | null;
  /** The person has answered the question whether to connect Google Calendar. */
  calendarInviteSeen?: boolean;
  /** Dedicated zones that are not drawn: all of them, or only those with these ids. */
  timeBlocksHidden?: boolean;
  zonesHidden?: string[];
  /** The person does not want to be offered a first zone. */
  timeBlockHintOff?: boolean;
  hiddenEvents?: string[];
  pinnedEvents?: string[];
  showHiddenEvents?: boolean;
  eventTypes?: Record<string, EventType>;
  /** Event id to the time it was marked done, or to "-" and the time it was marked not done. */
  eventsDone?: Record<string, string>;
  schedule?: LegacySchedule;
  /** Private addresses from which other calendars can read tasks, by list id; "all" stands for all lists. */
  calendarFeeds?: Record<string, string>;

  visionBoard?: VisionBoardSettings;
  /** Which boxes of the Goals page are open. */
  goalsShown?: { achieved?: boolean; someday?: boolean };
  goalsSomeday?: SomedaySetup;
  goalsSomedaySort?: string;
  milestones?: string[];
  betaNoticeSeen?: boolean;
  /** Whether problems with syncing appear among the notices; they do unless this is false. */
  noticeSyncProblems?: boolean;
  /** The same for new shares, for tasks assigned to the person, and for comments that mention them. */
  noticeShared?: boolean;
  noticeAssigned?: boolean;
  noticeMention?: boolean;
}
