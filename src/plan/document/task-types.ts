import type {
  Attachment,
  ClockTime,
  DayKey,
  Impact,
  IsoTime,
  ItemLink,
  MinuteStamp,
  Weekday,
} from '#foundation/basic-types.ts';
import type { Comment, HistoryEntry } from './history-types.ts';

/** How a task comes back after it was done or skipped. */
export interface RepeatRule {
  unit: 'day' | 'week' | 'month' | 'year';
  /** Every n units; at least 1. */
  n: number;
  /** Weekly: the weekdays it falls on, ascending. */
  days?: Weekday[];
  monthMode?: 'date' | 'weekday' | 'lastDay';
  dayOfMonth?: number;
  /** 1 to 5; 5 means the last one of the month. */
  weekOfMonth?: number;
  /** Monthly: the rule names its own day instead of following the task's. */
  fixed?: true;
  weekday?: Weekday;
  /** Whether the next day is counted from the planned day or from the day it was done. */
  from: 'scheduled' | 'completed';
  until?: DayKey | null;
  /** How many occurrences the series has in all. */
  count?: number | null;
}

/** A reminder that follows the task's day and start. */
export interface ReminderRule {
  /** Relative to the start, or a clock time on a day near the task's. */
  at: 'start' | ClockTime;
  daysBefore?: number;
  minutesBefore?: number;
  /** False: later occurrences of a repeating task do not inherit the reminder. */
  every?: false;
}

/** One line of a task's checklist. */
export interface TaskStep {
  id: string;
  text: string;
  done: boolean;
  order: number;
}

/** Whom a waiting task waits for, and since when. */
export interface TaskWaiting {
  person: string;
  since: DayKey;
  nudgeOn: DayKey | null;
  ghostAfterDays: number;
}

/** What a task of the retired kind "decision" held. */
export interface TaskDecision {
  options: string[];
  decideBy: DayKey | null;
  why: string | null;
  chosen: string | null;
}

/** The four fields in which a task is compared with its Google task. */
export interface GtaskSnapshot {
  title: string;
  notes: string;
  due: DayKey | null;
  done: boolean;
}

/**
 * The last copy of a task that it and its Google task agreed on. A task that has it without having a Google task is
 * being made there.
 */
export interface GtaskBase extends GtaskSnapshot {
  /** What was written to Google since, while no answer has told that it got there. */
  sent?: GtaskSnapshot;
}

/** Hours in which something was to be scheduled; read only to turn it into dedicated zones. */
export interface SchedulingPreference {
  windows: { days: Weekday[]; from: ClockTime; to: ClockTime; rank?: 'preferred' | 'ok' }[];
  strict?: boolean;
}

export type TaskKind = 'action' | 'waiting' | 'decision';
export type TaskStatus = 'open' | 'done' | 'released';
export type TaskContext = 'anytime' | 'work' | 'personal';

/** A thing to do, on one list. */
export interface Task {
  id: string;
  title: string;
  kind: TaskKind;
  listId: string;
  goalId: string | null;
  /** Always the first of `pillarIds`. */
  pillarId: string | null;
  pillarIds?: string[];
  links?: ItemLink[];
  noteId?: string;
  estimateMin: number;
  scheduledFor: DayKey | null;
  scheduledStart: ClockTime | null;
  shortlisted: boolean;
  status: TaskStatus;
  doneAt: IsoTime | null;
  releasedAt: IsoTime | null;
  releasedReason: string | null;
  context: TaskContext;
  createdAt: IsoTime;
  updatedAt?: IsoTime;
  /** When each field was last changed; merging two copies reads it field by field. */
  fieldAt?: Record<string, IsoTime>;
  order: number;
  impact?: Impact | null;
  /** Older name of `impact`, always kept equal to it. */
  priority?: Impact | null;
  /** The Priority Pin. */
  starred?: boolean;
  starredAt?: IsoTime;
  important?: boolean;
  urgentMark?: { urgent: boolean; on: DayKey };
  tags?: string[];
  steps?: TaskStep[];
  note?: string;
  deadline?: DayKey | null;
  deadlineTime?: ClockTime | null;
  repeat?: RepeatRule | null;
  /** First task of the repeating series. */
  seriesId?: string;
  /** The day that its rule gave it, when it was put off or done on another one: the series goes on from there. */
  seriesDay?: DayKey;
  /** The start, or none, that its series goes on with, when it was given another one for its own day alone. */
  seriesStart?: ClockTime | null;
  /** Occurrences of the series done or skipped before this one. */
  seriesDone?: number;
  /** The occurrence whose completion or skip made this one. */
  spawnedFrom?: string;
  /** The column of its board that it stands in, and the row that crosses the columns. */
  laneId?: string | null;
  bandId?: string | null;
  /** The lane it left when it was moved into its board's done lane. */
  doneFromLaneId?: string | null;
  stageId?: string | null;
  eventId?: string | null;
  /** Its day or time no longer follow the event. */
  eventOwnTime?: true;
  remindAt?: MinuteStamp | null;
  remindRule?: ReminderRule | null;
  /** Minutes before the start; an older form of `remindRule`. */
  remindOffset?: number | null;
  followUpAt?: MinuteStamp | null;
  notify?: boolean;
  /** "ca:" and a custom assignee's id, or the id of a person of a share. */
  assignee?: string | null;
  /** How often it was moved to a later day. */
  moves?: number;
  /** It rests in Someday: left out of reviews and of overdue lists. */
  reviewOff?: boolean;
  /** The day on which the person chose to keep it although it had lain for long. */
  keptOn?: DayKey;
  zoneId?: string;
  schedPref?: SchedulingPreference | null;
  createdBy?: 'coach';
  waiting?: TaskWaiting | null;
  decision?: TaskDecision | null;
  attachments?: Attachment[];
  comments?: Comment[];
  history?: HistoryEntry[];
  /** By share, the last revision of what others did to it there that has come into the plan. */
  sharedSeen?: Record<string, number>;
  /** The Google task that mirrors it, and the list at Google which that one lies in. */
  gtaskId?: string | null;
  gtaskList?: string | null;
  /** When the Google task was last changed there, as far as that was seen here. */
  gtaskSeen?: string | null;
  /** What both said when they were last the same. */
  gtaskBase?: GtaskBase | null;
  /** Kept apart on purpose from a task that reads the same. */
  twinKept?: true;
}

/** A workflow status that a task can have. */
export interface Stage {
  id: string;
  label: string;
  hue: number;
  order: number;
  means?: 'waiting' | 'done';
}

/** One task of a template, its day counted from the template's first day. */
export interface TemplateTask {
  title: string;
  offsetDays: number | null;
  estimateMin: number;
  note?: string;
  tags?: string[];
  steps?: { text: string; done: false }[];
}

/** A set of tasks that can be made again on another day. */
export interface TaskTemplate {
  id: string;
  name: string;
  createdAt: DayKey;
  order: number;
  tasks: TemplateTask[];
}

/**
 * A Google task that mirrors no task here any more, or one that has another Google task. No task is made for it
 * again. It waits to be deleted at Google unless it is `sent` or `kept`.
 */
export interface GtaskGoneEntry {
  id: string;
  /** The list at Google that it lay in, where that is known. */
  list?: string | null;
  at: IsoTime;
  /**
   * The person deleted its task ("deleted"), which may also have gone without them ("gone"); its task has another
   * Google task in the same list ("copy"), or in the list that it was moved to ("moved").
   */
  why: 'deleted' | 'gone' | 'copy' | 'moved';
  /** The task here that it stood for. */
  task?: string;
  /**
   * What it says, while its id is not known: the task here went before Google had answered that it was made. Until it is
   * found, `id` is that of the task here.
   */
  made?: GtaskSnapshot;
  /** It was deleted at Google, or had gone there already. */
  sent?: true;
  /** It stays at Google. */
  kept?: true;
  /** The person has yet to say whether a copy is to go; it is `kept` until then. */
  ask?: true;
  /** The person said that the copy stays, or that it goes. */
  keepCopy?: true;
  chosen?: true;
}
