import type { DayKey, IsoTime } from '#foundation/basic-types.ts';

/**
 * The text that a task or note has on a share, or that was sent there. The owner's text has gone on from there. Notes
 * have a `body` only while they have no `html`.
 */
export interface SharedText {
  /** The revision there. A text that was sent becomes this one if it arrives. */
  rev: number;
  /** What the owner's last write of a text was called then. The first one has no name. */
  write?: string;
  note?: string;
  body?: string;
  html?: string;
}

/** Who did something; `ai` names the AI app that acted on the person's behalf. */
export interface ActorRef {
  uid?: string;
  email?: string;
  name: string;
  ai?: string;
}

/** How a field changed, as the history words it. */
export type HistoryHow =
  'created' | 'set' | 'changed' | 'cleared' | 'edited' | 'Marked done' | 'Marked not done';

/**
 * One line of a record's history; the texts are formatted when the entry is made.
 *
 * A history is never changed in place: whoever adds to it gives the record a new array.
 */
export interface HistoryEntry {
  id: string;
  at: IsoTime;
  by: ActorRef;
  field?: string;
  what: string;
  how: HistoryHow;
  from?: string;
  to?: string;
}

/** A comment; a deleted one stays as a stub without text so that merges keep it deleted. */
export interface Comment {
  id: string;
  at: IsoTime;
  by: ActorRef;
  text: string;
  /** Names or e-mail addresses of the people whom the comment mentions. */
  mentions?: string[];
  editedAt?: IsoTime;
  deletedAt?: IsoTime;
}

/** Comments and history of a calendar event, which are kept beside the event. */
export interface EventThread {
  id: string;
  comments?: Comment[];
  history?: HistoryEntry[];
  updatedAt?: IsoTime;
}

/** What can be read in the activity log. */
export type ActivityKind = 'done' | 'letgo' | 'missed' | 'moved' | 'deleted' | 'logged';

/** One entry of the activity log. */
export interface ActivityEntry {
  id: string;
  day: DayKey;
  kind: ActivityKind;
  what: 'task' | 'event' | 'log';
  ref?: string;
  listId?: string;
  sourceId?: string;
  title: string;
  pillarId?: string;
  minutes?: number;
  from?: DayKey | null;
  to?: DayKey | null;
  createdAt: IsoTime;
  updatedAt?: IsoTime;
}
