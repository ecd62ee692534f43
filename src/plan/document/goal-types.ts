import type { DayKey, Impact, IsoTime, Photo } from '#foundation/basic-types.ts';
import type { BoardFields, GtaskBoardLink } from './board-types.ts';
import type { Comment, HistoryEntry } from './history-types.ts';

/** Progress by a number that moves from `start` to `target`. */
export interface QuantityMeasure {
  kind: 'quantity';
  unit: string;
  start: number;
  current: number;
  target: number;
  milestoneStep: number | null;
  /** "total" is a running sum that starts at 0. */
  mode?: 'level' | 'total';
}

/** Progress by a rating from 1 to 5. */
export interface StateMeasure {
  kind: 'state';
  question: string;
  start: number;
  current: number;
  target: number;
}

/** One thing that must be true for the goal to count as reached. */
export interface Criterion {
  id: string;
  text: string;
  met: boolean;
}

/** Progress by a list of things that must be true; the person says when the goal is reached. */
export interface CriteriaMeasure {
  kind: 'criteria';
  question: string;
  criteria: Criterion[];
  feltMet: boolean | null;
  lastAskedAt: DayKey | null;
}

export type GoalMeasure =
  { kind: 'binary'; done: boolean } | QuantityMeasure | StateMeasure | CriteriaMeasure;

/** One logged value of a goal. */
export interface MeasureLogEntry {
  at: IsoTime;
  value: number;
  kind: GoalMeasure['kind'];
  unit?: string;
}

/** A point on the way to a goal. */
export interface GoalMilestone {
  id: string;
  title: string;
  date: DayKey | null;
  value: number | null;
  done: boolean;
}

/** How far away a goal is. */
export interface GoalHorizon {
  n: number;
  unit: 'months' | 'years';
}

export type GoalStatus = 'active' | 'maintaining' | 'dormant' | 'achieved' | 'released';

/** Something to reach, under a pillar. */
export interface Goal extends BoardFields {
  id: string;
  pillarId: string | null;
  title: string;
  outcome?: string;
  why?: string;
  plan?: string;
  context?: string;
  measure: GoalMeasure;
  measureLog?: MeasureLogEntry[];
  status: GoalStatus;
  achievedAt?: DayKey | null;
  targetDate?: DayKey | null;
  horizon?: GoalHorizon | null;
  cadencePerWeek?: number | null;
  /** Absent: the milestones are worked out from the measure. */
  milestones?: GoalMilestone[];
  pinnedMilestones?: string[];
  impact?: Impact;
  photo?: Photo | null;
  showOnBoard?: boolean;
  pinned?: boolean;
  somedayCol?: string;
  comments?: Comment[];
  history?: HistoryEntry[];
  createdBy?: 'coach';
  createdAt: DayKey;
  order: number;
}

/** A piece of work with an end. */
export interface Project extends BoardFields {
  id: string;
  pillarId: string;
  goalId: string | null;
  title: string;
  definitionOfDone?: string;
  why?: string;
  status: string;
  targetDate?: DayKey | null;
  context?: string;
  createdAt: DayKey;
  order: number;
}

/** A dated note on a pillar. */
export interface PillarNote {
  id: string;
  body: string;
  createdAt: DayKey;
}

export type Energy = 'none' | 'low' | 'medium' | 'high';
export type Stance = 'maintaining' | 'improving' | 'deferred' | 'untracked';

/** A standing area of a life, such as health or work. */
export interface Pillar extends GtaskBoardLink {
  id: string;
  name: string;
  glyph: string;
  hue: number;
  /** 1 to 5, or null while unrated. */
  satisfaction: number | null;
  desiredSatisfaction: number | null;
  energy: Energy;
  desiredEnergy: Energy;
  /** Null: the hours of `desiredEnergy`. */
  targetHoursPerWeek: number | null;
  stance: Stance;
  deferredUntil: DayKey | null;
  missing: boolean;
  notes: PillarNote[];
  order: number;
  system: string | null;
  groupId?: string;
  goingWell?: string;
  couldImprove?: string;
  tags?: string[];
  archivedAt?: IsoTime;
  updatedAt?: IsoTime;
}

/** How the person wants life in a pillar to be, in words and pictures. */
export interface PillarVision {
  id: string;
  pillarId: string;
  title: string;
  description: string;
  glyph?: string;
  photo?: Photo | null;
  photos?: Photo[];
  showTitle?: boolean;
  showDescription?: boolean;
  showOnBoard?: boolean;
  order: number;
  createdAt: IsoTime;
  updatedAt?: IsoTime;
}
