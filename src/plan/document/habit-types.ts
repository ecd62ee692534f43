import type { ClockTime, DayKey, Impact, IsoTime, ItemLink, Weekday } from '#foundation/basic-types.ts';
import type { Comment, HistoryEntry } from './history-types.ts';
import type { SchedulingPreference } from './task-types.ts';

export type HabitPeriod = 'day' | 'week' | 'month';

/** When a habit is due, told apart by `kind`. */
export type HabitRecurrence =
  | { kind: 'fixed'; days: Weekday[]; timesPerDay?: number }
  | { kind: 'quota'; times: number; per: HabitPeriod; timesPerDay?: number }
  | { kind: 'limit'; atMost: number; per: HabitPeriod }
  | { kind: 'after'; everyDays: number };

export type HabitStatus = 'tracking' | 'graduated' | 'released';

/** Something to do regularly, or to do less of. */
export interface Habit {
  id: string;
  label: string;
  letter: string;
  description?: string;
  pillarId: string | null;
  pillarIds?: string[];
  goalId: string | null;
  projectId: string | null;
  listId?: string | null;
  /** The column of its board that it is in, and the swimlane, which is a row that crosses the columns. */
  laneId?: string | null;
  bandId?: string | null;
  recurrence?: HabitRecurrence;
  /** From which day on a weekday counts that was added to the rule later, by its number. */
  daysSince?: Record<string, DayKey>;
  /** On which day a weekday was last removed from the rule, by its number. */
  daysUntil?: Record<string, DayKey>;
  /** Derived from the rule, for older versions that read only this field. */
  timesPerWeek: number;
  status?: HabitStatus;
  /** When it was graduated or released, while it isn't tracked. */
  graduatedAt: IsoTime | null;
  gradSnoozedAt?: DayKey;
  createdBy?: 'coach';
  createdAt: DayKey;
  /** On which day the habit began at first, if a mark on an earlier day has moved `createdAt` back. */
  begunAt?: DayKey;
  order: number;
  at?: ClockTime | null;
  remind?: boolean;
  remindOffset?: number | null;
  planDays?: Weekday[];
  /** Times for single days, in place of the usual `at`; an empty one takes the habit off that day. */
  planTimes?: Record<DayKey, ClockTime>;
  /** Days on which the habit is planned in addition to those of its rule. */
  planExtra?: DayKey[];
  pausedFrom?: DayKey | null;
  pausedUntil?: DayKey | null;
  /** The pauses before that one: the last day of each, by its first. */
  earlierPauses?: Record<DayKey, DayKey>;
  pinned?: boolean;
  impact?: Impact;
  priority?: Impact;
  tags?: string[];
  links?: ItemLink[];
  outsideZones?: false;
  schedPref?: SchedulingPreference | null;
  spaceId?: string;
  comments?: Comment[];
  history?: HistoryEntry[];
  updatedAt?: IsoTime;
}

export type HabitMark = 'done' | 'auto' | 'partial' | 'slipped' | 'skipped' | 'missed';

/** The one mark of a habit on a day; its identity is "<habitId>|<date>". */
export interface HabitEntry {
  habitId: string;
  date: DayKey;
  state: HabitMark;
  count?: number;
  markedAt?: IsoTime;
}

/** A time at which the Assistant asks about a record. */
export interface CheckIn {
  id: string;
  targetType: 'goal' | 'habit' | 'project' | 'task' | 'pillar';
  targetId: string;
  slot: 'morning' | 'midday' | 'evening' | 'weekly' | 'own';
  at: ClockTime | null;
  days?: Weekday[];
  ask: string;
  status: string;
  createdAt: DayKey;
  order: number;
}
