import type { ClockTime, DayKey, IsoTime, ItemLink, Weekday } from '#foundation/basic-types.ts';

export type EventType = 'appointment' | 'window' | 'marker';

/** A calendar whose events the plan shows. */
export interface CalendarSource {
  id: string;
  name: string;
  nickname?: string;
  hue: number;
  enabled: boolean;
  hidden?: boolean;
  /** By view id: false keeps the calendar off that view. */
  showIn?: Record<string, boolean>;
  consumesCapacity?: boolean;
  defaultType?: EventType;
  writable?: boolean;
  /** The application's own calendar. */
  local?: boolean;
  /** Address of a subscribed calendar. */
  ics?: string;
  icsError?: string | null;
  offBalance?: boolean;
  taskListId?: string | null;
  /** How tasks on the calendar's lists are drawn in its hue; light when absent. */
  taskShade?: 'dark' | 'same' | 'light' | 'muted';
  pillarId?: string | null;
  pillarIds?: string[];
  links?: ItemLink[];
  defaultReminders?: number[];
  spaceId?: string;
  primary?: boolean;
}

/** A guest or the organizer of an event. */
export interface Attendee {
  name: string | null;
  email: string | null;
  response?: string | undefined;
  organizer?: boolean;
  self?: boolean;
}

/** An event of any calendar, on one day. */
export interface CalendarEvent {
  id: string;
  sourceId: string;
  title: string;
  date: DayKey;
  start?: ClockTime | null;
  end?: ClockTime | null;
  /**
   * Where an event really ends that goes on past midnight, in hours since its day began: "30:45" is 6:45 AM on the next
   * day. `end` is then "23:59", which is all that older builds know. Once they have given it another `end`, that holds.
   */
  lateEnd?: ClockTime;
  allDay?: boolean;
  free?: boolean;
  seriesId?: string | null;
  /** This copy was changed on its own, so changes to its series no longer overwrite it. */
  seriesOwn?: boolean;
  /** The person's type for this event. */
  type?: EventType;
  /** The calendar service's own kind of event. */
  eventType?: string;
  location?: string | null;
  description?: string | null;
  link?: string | null;
  meetLink?: string | null;
  colorId?: string | null;
  myResponse?: string | null;
  organizer?: Attendee | null;
  attendees?: Attendee[];
  boardId?: string | null;
  pillarId?: string | null;
  pillarIds?: string[];
  tags?: string[];
  /** Minutes before the start. */
  reminders?: number[];
  syncedAt?: IsoTime;
  spaceId?: string;
}

/** Which calendars there are, and how their last fetch went. */
export interface CalendarState {
  connectedAs: string | null;
  sources: CalendarSource[];
  /** Google calendars that are not connected any more, as the person had set them up. */
  disconnected?: CalendarSource[];
  lastSyncedAt: IsoTime | null;
  lastError: string | null;
}

/** A repeating event of the application's own calendar. Each occurrence is stored as an event, called a copy. */
export interface LocalSeries {
  id: string;
  recurrence: string[];
  date: DayKey;
  start?: ClockTime | null;
  end?: ClockTime | null;
  /** As for an event. */
  lateEnd?: ClockTime;
  title: string;
  description?: string | null;
  location?: string | null;
  boardId?: string | null;
  pillarId?: string | null;
  pillarIds?: string[];
  tags?: string[];
  reminders?: number[];
  skip?: DayKey[];
  spaceId?: string;
  createdAt: IsoTime;
  updatedAt?: IsoTime;
}

/** Hours on one weekday in which a dedicated zone is held; an end at or before the start runs past midnight. */
export interface ZoneWindow {
  id: string;
  day: Weekday;
  start: ClockTime;
  end: ClockTime;
}

/** A dedicated zone: time kept for some lists, goals, pillars or habits. */
export interface TimeBlock {
  id: string;
  name: string;
  hue: number;
  /** The built-in zone in which nothing is ever scheduled. */
  dns?: boolean;
  date: DayKey;
  until?: DayKey;
  start: ClockTime;
  end: ClockTime;
  repeat?: Weekday[];
  windows?: ZoneWindow[];
  /** Occurrence key to the day and time that the occurrence was moved to. */
  moved?: Record<string, { date: DayKey; start: ClockTime; end: ClockTime }>;
  skip?: string[];
  /** Lists and goals. */
  boardIds?: string[];
  pillarIds?: string[];
  habitIds?: string[];
}
