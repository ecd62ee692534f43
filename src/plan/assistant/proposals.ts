import type { ClockTime, DayKey, Impact, Weekday } from '#foundation/basic-types.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';

/** The kinds of records that other proposals of the same answer can refer to before they exist. */
export type ContainerKind = 'goal' | 'pillar' | 'list' | 'notebook';

interface Named {
  title: string;
}

interface Referable extends Named {
  /** The name by which other proposals of the same answer refer to this one. */
  ref?: string;
}

interface Filed {
  goalId?: string;
  /** The `ref` of a proposal that makes the goal. */
  goalRef?: string;
  pillarId?: string;
  pillarRef?: string;
  /** Several pillars, the first being `pillarId`. */
  pillarIds?: string[];
  tags?: string[];
}

export interface TaskProposal extends Referable, Filed {
  type: 'task';
  listId?: string;
  listRef?: string;
  estimateMin: number;
  starred?: true;
  eventId?: string;
  repeat?: RepeatRule;
  scheduledFor?: DayKey;
  time?: ClockTime;
  notify?: true;
}

export interface HabitProposal extends Referable, Filed {
  type: 'habit';
  days?: Weekday[];
  /** Instead of `days`. */
  timesPerWeek?: number;
  time?: ClockTime;
  remind?: true;
}

export interface NoteProposal extends Referable {
  type: 'note';
  body: string;
  notebookId?: string;
  notebookRef?: string;
}

export interface EventProposal extends Named {
  type: 'event';
  scheduledFor: DayKey;
  time?: ClockTime;
  end?: ClockTime;
  calendarId: string;
  location?: string;
}

export interface ZoneProposal extends Named {
  type: 'block';
  scheduledFor: DayKey;
  time: ClockTime;
  end: ClockTime;
  days?: Weekday[];
  pillarId?: string;
}

export interface VisionProposal extends Named {
  type: 'vision';
  pillarId: string;
  description?: string;
}

export interface GoalProposal extends Referable {
  type: 'goal';
  pillarId?: string;
  pillarRef?: string;
  stage: 'active' | 'someday';
  targetDate?: DayKey;
  impact?: Impact;
  why?: string;
}

export interface PillarProposal extends Referable {
  type: 'pillar';
}

export interface ListProposal extends Referable {
  type: 'list';
  pillarId?: string;
  pillarRef?: string;
  goalId?: string;
  goalRef?: string;
}

export interface NotebookProposal extends Referable {
  type: 'notebook';
}

export interface DeleteProposal extends Named {
  type: 'delete';
  kind: 'task' | 'habit' | 'note';
  targetId: string;
}

/** The kinds of records that the Assistant can offer to change. */
export type ChangedKind = 'pillar' | 'goal' | 'vision' | 'task' | 'habit' | 'project' | 'event' | 'block';

export interface ChangeProposal extends Named {
  type: 'change';
  kind: ChangedKind;
  targetId: string;
  /** The new values. Most keys are fields of the record, and a few exist only here. */
  patch: Readonly<Record<string, unknown>>;
  /** The changes in words, one line each. */
  lines: readonly string[];
}

/** Something that the Assistant offers to do. It has passed every check against the plan. */
export type AssistantProposal =
  | TaskProposal
  | HabitProposal
  | NoteProposal
  | EventProposal
  | ZoneProposal
  | VisionProposal
  | GoalProposal
  | PillarProposal
  | ListProposal
  | NotebookProposal
  | DeleteProposal
  | ChangeProposal;

/** Something that an answer offers, as it came and without any check. */
export type RawProposal = Readonly<Record<string, unknown>>;
