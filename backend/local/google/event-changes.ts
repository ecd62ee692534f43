import { randomBytes } from 'node:crypto';
import type { GoogleAttendee, GoogleEvent } from '#plan/calendar/google-event.ts';
import { meetLinkOf } from '#plan/calendar/google-event-fields.ts';
import { type GoogleContent, type KeptCalendar, type KeptEvent, stampChange } from './content.ts';
import { lengthOf, settleTime } from './event-times.ts';
import { merge, type Sent } from './merge.ts';
import { invalid, refuse } from './refusals.ts';
import { checkRecurrence, isSeries, occurrenceById } from './series.ts';

/** Fields that Google sets by itself, whatever is sent for them. */
const ownFields = [
  'kind',
  'etag',
  'id',
  'created',
  'updated',
  'creator',
  'organizer',
  'htmlLink',
  'iCalUID',
  'hangoutLink',
  'recurringEventId',
  'originalStartTime',
  'sequence',
] as const;

function withoutOwnFields(body: Sent): Sent {
  const sent = { ...body };
  for (const field of ownFields) delete sent[field];
  return sent;
}

/** Whether the sender knows about video meetings. Otherwise, a write leaves them as they are. */
export interface WriteMode {
  withMeetings: boolean;
}

/** Adds an event to a calendar. */
export function addEvent(
  content: GoogleContent,
  calendar: KeptCalendar,
  body: Sent,
  mode: WriteMode = { withMeetings: false },
): KeptEvent {
  const id = typeof body.id === 'string' ? body.id : newEventId();
  if (!/^[a-v0-9]{5,1024}$/.test(id)) throw invalid('Invalid resource id value.');
  if (calendar.events[id]) throw refuse('duplicate');
  const updated = stampChange(content);
  const event: KeptEvent = {
    reminders: { useDefault: true },
    status: 'confirmed',
    ...settleEvent(content, calendar, {}, body, mode),
    id,
    created: updated,
    updated,
    sequence: 0,
    organizer: organizerOf(content, calendar),
  };
  calendar.events[id] = event;
  return event;
}

/** Changes an event, a series, or one event of a series, which is then stored separately. */
export function changeEvent(
  content: GoogleContent,
  calendar: KeptCalendar,
  id: string,
  body: Sent,
  mode: WriteMode = { withMeetings: false },
): KeptEvent {
  const event = eventOf(calendar, id);
  if (event.status === 'cancelled' && body.status !== 'confirmed') throw refuse('gone');
  const settled = settleEvent(content, calendar, event, body, mode);
  const updated = stampChange(content);
  const kept = calendar.events[id];
  if (kept) {
    const changed = { ...settled, updated, sequence: kept.sequence + 1 };
    calendar.events[id] = changed;
    return changed;
  }
  if (isSeries(settled)) throw invalid('An occurrence cannot repeat by itself.');
  const named = [...Object.keys(body), 'hangoutLink'].map((field) => [
    field,
    settled[field as keyof GoogleEvent] ?? null,
  ]);
  calendar.occurrences[id] = {
    ...calendar.occurrences[id],
    ...Object.fromEntries(named),
    status: settled.status ?? 'confirmed',
    id,
    updated,
    recurringEventId: event.recurringEventId ?? '',
    ...(settled.start && { start: settled.start }),
    ...(settled.end && { end: settled.end }),
  };
  return eventOf(calendar, id);
}

/** Deletes an event, a series with all its events, or one event of a series. */
export function cancelEvent(content: GoogleContent, calendar: KeptCalendar, id: string): void {
  const event = eventOf(calendar, id);
  if (event.status === 'cancelled') throw refuse('gone');
  const change = { status: 'cancelled', updated: stampChange(content) };
  if (calendar.events[id]) calendar.events[id] = { ...calendar.events[id], ...change };
  else {
    calendar.occurrences[id] = {
      ...calendar.occurrences[id],
      ...change,
      id,
      recurringEventId: event.recurringEventId ?? '',
    };
  }
}

/** Moves an event to another calendar. It keeps its id and, if it is a series, everything that was changed in it. */
export function moveEvent(
  content: GoogleContent,
  from: KeptCalendar,
  to: KeptCalendar,
  event: KeptEvent,
): KeptEvent {
  const updated = stampChange(content);
  for (const occurrence of Object.values(from.occurrences)) {
    if (occurrence.recurringEventId === event.id) to.occurrences[occurrence.id] = occurrence;
  }
  from.events[event.id] = { ...event, status: 'cancelled', updated };
  const moved = { ...event, organizer: organizerOf(content, to), updated };
  to.events[event.id] = moved;
  return moved;
}

/** An event, a series or one event of a series by its id, even if it is cancelled. */
export function eventOf(calendar: KeptCalendar, id: string): KeptEvent {
  const event = calendar.events[id] ?? occurrenceById(calendar, id);
  if (!event) throw refuse('notFound');
  return event;
}

/** The fields of an event after a change to it. Invalid values are refused. */
function settleEvent<Before extends GoogleEvent>(
  { address }: GoogleContent,
  { timeZone }: KeptCalendar,
  before: Before,
  body: Sent,
  { withMeetings }: WriteMode,
): Before {
  const { conferenceData, ...sent } = withoutOwnFields(body);
  const event = merge(before, sent);
  if (!event.start) throw invalid('Missing start time.');
  if (!event.end) throw invalid('Missing end time.');
  event.start = settleTime(event.start, 'start', timeZone);
  event.end = settleTime(event.end, 'end', timeZone);
  if (Boolean(event.start.date) !== Boolean(event.end.date)) throw invalid('Invalid start time.');
  if (lengthOf(event.start, event.end) < 0) throw invalid('The specified time range is empty.');
  if (isSeries(event)) checkRecurrence(event.recurrence, event.start);
  else delete event.recurrence;
  if (event.attendees) event.attendees = event.attendees.map((guest) => settleGuest(guest, address));
  return withMeetings ? withMeeting(event, conferenceData) : event;
}

function settleGuest(guest: GoogleAttendee, address: string): GoogleAttendee {
  if (!guest.email?.includes('@')) throw invalid('Invalid attendee email.');
  const email = guest.email.toLowerCase();
  return {
    responseStatus: 'needsAction',
    ...guest,
    email,
    ...(email === address && { self: true }),
    ...(email.endsWith('@resource.calendar.google.com') && { resource: true }),
  };
}

function withMeeting<Event extends GoogleEvent>(event: Event, sent: unknown): Event {
  const none = { conferenceData: null, hangoutLink: null };
  if (sent === null) return merge(event, none);
  const { createRequest, ...meeting } = (sent as GoogleEvent['conferenceData']) ?? {};
  // The sender takes over the meeting of another event.
  if (meeting.entryPoints) {
    return merge(merge(event, none), {
      hangoutLink: meetLinkOf({ conferenceData: meeting }),
      conferenceData: meeting,
    });
  }
  if (!createRequest) return event;
  const letters = [...randomBytes(10)].map((byte) => String.fromCharCode(97 + (byte % 26))).join('');
  const uri = `https://meet.google.com/${letters.slice(0, 3)}-${letters.slice(3, 7)}-${letters.slice(7)}`;
  const entryPoints = [{ entryPointType: 'video', uri }];
  return merge(merge(event, none), { hangoutLink: uri, conferenceData: { entryPoints } });
}

function organizerOf({ address }: GoogleContent, { id, primary, summary }: KeptCalendar) {
  return primary ? { email: address, self: true } : { email: id, displayName: summary, self: true };
}

/** A new id, with only the letters that Google allows. */
function newEventId(): string {
  return BigInt(`0x${randomBytes(16).toString('hex')}`).toString(32);
}
