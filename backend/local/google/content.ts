import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { GoogleTask } from '#plan/calendar/google-tasks-fields.ts';

/** A stored event. Its times are days, or moments in UTC together with the zone in which they are meant. */
export interface KeptEvent extends GoogleEvent {
  id: string;
  status: string;
  created: string;
  updated: string;
  sequence: number;
}

/** A changed or cancelled event of a series: only what differs from the series, with null for what was removed. */
export type KeptOccurrence = Pick<KeptEvent, 'id' | 'status' | 'updated' | 'start' | 'end'> & {
  recurringEventId: string;
};

export interface KeptCalendar {
  id: string;
  summary: string;
  accessRole: 'owner' | 'writer' | 'reader';
  primary?: true;
  timeZone: string;
  defaultReminders: { method: string; minutes: number }[];
  events: Record<string, KeptEvent>;
  occurrences: Record<string, KeptOccurrence>;
}

export interface KeptTask extends GoogleTask {
  title: string;
  status: 'needsAction' | 'completed';
  updated: string;
  completed?: string;
  /** Whether it was done in Google's own pages, which then hide it. */
  hidden?: boolean;
}

export interface KeptTaskList {
  id: string;
  title: string;
  updated: string;
  /** From the top of the list down. */
  tasks: KeptTask[];
}

/** Everything in one Google account. */
export interface GoogleContent {
  address: string;
  calendars: KeptCalendar[];
  lists: KeptTaskList[];
  /** When something last changed, in milliseconds. */
  changedAt: number;
}

/** The time for a change that is being made. It is always later than the one before, however quickly changes follow. */
export function stampChange(content: GoogleContent): string {
  content.changedAt = Math.max(Date.now(), content.changedAt + 1);
  return new Date(content.changedAt).toISOString();
}
