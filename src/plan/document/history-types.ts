import type { DayKey, IsoTime } from '#foundation/basic-types.ts';

/** The texts that a task or note had on a share, in a revision that the owner's plan has taken in or written. */
export interface SharedTexts {
  rev: number;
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
