import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { GoogleTask } from '#plan/calendar/google-tasks-fields.ts';

/** An event as it is kept: its times are UTC moments, or days, beside the zone that they are meant in. */
export interface KeptEvent extends GoogleEvent {
  id: string;
  status: string;
  created: string;
  updated: string;
  sequence: number;
}

/** A changed or cancelled occurrence: what differs from its series, with null for what was taken away. */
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
  /** Done in Google's own pages, which then put it out of sight. */
  hidden?: boolean;
}

export interface KeptTaskList {
  id: string;
  title: string;
  updated: string;
  /** From the top of the list down. */
  tasks: KeptTask[];
}

/** All that lies in one Google account. */
export interface GoogleContent {
  address: string;
  calendars: KeptCalendar[];
  lists: KeptTaskList[];
  /** When something last changed, in milliseconds. */
  changedAt: number;
}

/** The time of a change that is being made. It rises with every one, however quickly they follow. */
export function stampChange(content: GoogleContent): string {
  content.changedAt = Math.max(Date.now(), content.changedAt + 1);
  return new Date(content.changedAt).toISOString();
}
