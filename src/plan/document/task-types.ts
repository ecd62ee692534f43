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
import type { Comment, HistoryEntry, SharedText } from './history-types.ts';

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
  /** Whether the next occurrence is counted from the planned day or from the day on which the task was done. */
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

/** The four fields by which a task is compared with its Google task. */
export interface GtaskSnapshot {
  title: string;
  notes: string;
  due: DayKey | null;
  done: boolean;
}

/**
 * The last state in which a task and its Google task were the same. A task with this but without a Google task is just
 * being created at Google.
 */
export interface GtaskBase extends GtaskSnapshot {
  /** What has been written to Google since then, as long as no answer confirms that it arrived. */
  sent?: GtaskSnapshot;
}

/** Hours in which something should be scheduled; read only to turn it into dedicated zones. */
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
  /** Set while a repeating task has a start for one day only: that start, and the usual one, which other days have. */
  dayStart?: { start: ClockTime | null; usual: ClockTime | null };
  /**
   * Set while a repeating task is on another day than its series: that day, the one that it has in the series, and the
   * deadline that belongs to the latter.
   */
  movedDay?: { day: DayKey; usual: DayKey; deadline: DayKey | null };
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
  /** How many occurrences of the series were done or skipped before this one. */
  seriesDone?: number;
  /** The occurrence whose completion or skip made this one. */
  spawnedFrom?: string;
  /** The column of its board that it is in, and the swimlane, which is a row that crosses the columns. */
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
  /** "ca:" and the id of a custom assignee, or the id of a person on a share. */
  assignee?: string | null;
  /** How often it was moved to a later day. */
  moves?: number;
  /** The task rests in Someday: reviews and overdue lists leave it out. */
  reviewOff?: boolean;
  /** The day on which the person last decided to keep it although it had been open for long. */
  keptOn?: DayKey;
  zoneId?: string;
  schedPref?: SchedulingPreference | null;
  createdBy?: 'coach';
  waiting?: TaskWaiting | null;
  decision?: TaskDecision | null;
  attachments?: Attachment[];
  comments?: Comment[];
  history?: HistoryEntry[];
  /** Share id to the latest revision, written there by somebody else, that this task already includes. */
  sharedSeen?: Record<string, number>;
  /** Share id to the text there from which that of this task has gone on. Sent ones that may be lost follow. */
  sharedTexts?: Record<string, SharedText[]>;
  /** The Google task that mirrors this one, and the Google list that it is in. */
  gtaskId?: string | null;
  /** The Google tasks that mirrored this one until its list was unlinked. */
  gtaskWas?: string[];
  gtaskList?: string | null;
  /** When the Google task was last changed at Google, as far as this is known here. */
  gtaskSeen?: string | null;
  /** The last state in which both were the same. */
  gtaskBase?: GtaskBase | null;
  /** The person keeps this task apart on purpose from another one with the same contents. */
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

/** One task of a template. Its day is counted from the first day of the template. */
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
 * A Google task that no longer mirrors a task here, or whose task has another Google task. No task is created for it
 * again. Unless it is `sent` or `memo`, it still has to be deleted at Google.
 */
export interface GtaskGoneEntry {
  id: string;
  /** The Google list that it was in, if that is known. */
  list?: string | null;
  at: IsoTime;
  /**
   * Why it no longer has a task:
   * - "deleted": the person deleted the task, or it was set aside.
   * - "gone": the task was removed, but not by the person directly.
   * - "copy": the task has another Google task in the same list.
   * - "moved": the task has another Google task in the list that it was moved to.
   */
  why: 'deleted' | 'gone' | 'copy' | 'moved';
  /** The task here that it belonged to. */
  task?: string;
  /**
   * The contents of the Google task while its id is not known, because the task here was deleted before Google had
   * confirmed that its Google task was created. Until that is found, `id` is the id of the task here.
   */
  made?: GtaskSnapshot;
  /** It has been deleted at Google, or no longer existed there. */
  sent?: true;
  /** It stays at Google. */
  kept?: true;
  /** The person has yet to decide whether this copy is deleted. Until then it is `memo`. */
  ask?: true;
  /** What the person decided: `keepCopy` keeps the copy at Google, and `chosen` has it deleted. */
  keepCopy?: true;
  chosen?: true;
}
