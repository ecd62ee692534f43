/** A day written YYYY-MM-DD in the plan's time zone. Keys compare correctly as text. */
export type DayKey = string;

/** A time of day written HH:MM on the 24-hour clock. */
export type ClockTime = string;

/** A minute on the plan's wall clock, written YYYY-MM-DDTHH:MM, without a zone. */
export type MinuteStamp = string;

/** A moment as an ISO text in UTC. */
export type IsoTime = string;

/** 0 is Sunday and 6 is Saturday, whatever day the week starts on. */
export type Weekday = number;

/** How important something is. */
export type Impact = 'high' | 'medium' | 'low';

/** Kinds of record that an `ItemLink` can point to. */
export type LinkKind = 'goal' | 'note' | 'notebook' | 'list' | 'pillar' | 'calendar';

/** A further link of a record, in addition to its primary link field. */
export interface ItemLink {
  kind: LinkKind;
  id: string;
}

/** The three kinds of record that are shown as boards. */
export type BoardKind = 'list' | 'goal' | 'project';

/** Identifies a board. */
export interface BoardRef {
  kind: BoardKind;
  id: string;
}

/** A picture: either in the image store, or an address on the web. */
export interface Photo {
  url?: string;
  imageId?: string;
}

/** A file that is attached to a task or a note. Its content is in the image store under `imageId`. */
export interface Attachment {
  id: string;
  imageId: string;
  name: string;
  type: string;
  size: number;
  addedAt: IsoTime;
}

/** The two layouts that every page has. */
export type ScreenKind = 'desktop' | 'phone';
