/*
 * Serves the calendar list and the events of an account from its stored content. A request passes
 * through answerer, which finds the account, reads its content and hands it to the handler below.
 * Handlers look up the calendar in that content, change it in place through event-changes.ts, and
 * give back the object to show. Nothing here stores the content: answerer does so after a handler
 * has finished, for methods other than GET. Times are stored in UTC and turned to the clock of the
 * calendar only on the way out.
 */
import type { Database, Sql } from '../database.ts';
import { type Call, type Routes, readJson } from '../exchange.ts';
import { sendMessage } from '../outbox.ts';
import { type AccountReader, answerer } from './accounts.ts';
import type { GoogleContent, KeptCalendar, KeptEvent } from './content.ts';
import { addEvent, cancelEvent, changeEvent, eventOf, moveEvent, type WriteMode } from './event-changes.ts';
import { momentOfTime, showTime } from './event-times.ts';
import { pageOf } from './paging.ts';
import { personPage } from './person-page.ts';
import { invalid, refuse } from './refusals.ts';
import { isSeries, occurrencesOf } from './series.ts';

const day = 86_400_000;
/**
 * From least to most access, because roles are compared by their place here. With
 * minAccessRole=writer the least place is 1, so calendars with the role reader, at 0, are left
 * out.
 */
const ranks = ['reader', 'writer', 'owner'];

/** Google Calendar, version 3. */
export function googleCalendarRoutes(database: Database, base: string, readAccount: AccountReader): Routes {
  // The scope is fixed when an answerer is made, so the calendar list, which needs another scope,
  // has its own.
  const answer = answerer(database, readAccount, 'calendar.events');
  const answerList = answerer(database, readAccount, 'calendar.calendarlist.readonly');
  const events = `${base}/calendars/:/events`;
  return {
    [`GET ${base}/users/me/calendarList`]: answerList(({ calendars }, { query }) => {
      const least = ranks.indexOf(query.get('minAccessRole') ?? 'reader');
      const asked = calendars.filter(({ accessRole }) => ranks.indexOf(accessRole) >= least);
      return {
        kind: 'calendar#calendarList',
        ...pageOf(asked.map(showCalendar), query, { usual: 100, most: 250 }),
      };
    }),

    [`GET ${events}`]: answer((content, call, [calendarId]) => {
      const { query } = call;
      const calendar = calendarOf(content, calendarId);
      const { summary, timeZone, accessRole, defaultReminders } = calendar;
      const found = findEvents(calendar, query).map((event) =>
        showEvent(calendar, event, pageOfAccount(call, content)),
      );
      const page = pageOf(found, query, { usual: 250, most: 2500 });
      return { kind: 'calendar#events', summary, timeZone, accessRole, defaultReminders, ...page };
    }),
    [`POST ${events}`]: answer(async (content, call, [calendarId], sql) => {
      const calendar = writableOf(content, calendarId);
      const made = addEvent(content, calendar, readJson(call), modeOf(call));
      // This runs before answerer stores the content. If a message cannot be sent, the error also
      // keeps the new event from being stored.
      await tellGuests(sql, call, content, 'Invitation', made);
      return showEvent(calendar, made, pageOfAccount(call, content));
    }),
    [`GET ${events}/:`]: answer((content, call, [calendarId, id = '']) => {
      const calendar = calendarOf(content, calendarId);
      // eventOf also finds cancelled events and single events of a series, so a deleted event is
      // still shown here, with the status cancelled.
      return showEvent(calendar, eventOf(calendar, id), pageOfAccount(call, content));
    }),
    [`PATCH ${events}/:`]: answer(async (content, call, [calendarId, id = ''], sql) => {
      const calendar = writableOf(content, calendarId);
      const changed = changeEvent(content, calendar, id, readJson(call), modeOf(call));
      await tellGuests(sql, call, content, 'Updated invitation', changed);
      return showEvent(calendar, changed, pageOfAccount(call, content));
    }),
    [`DELETE ${events}/:`]: answer(async (content, call, [calendarId, id = ''], sql) => {
      const calendar = writableOf(content, calendarId);
      // cancelEvent puts a new object into the calendar and leaves this one as it was, so the
      // message has the summary and guests from before.
      const event = eventOf(calendar, id);
      cancelEvent(content, calendar, id);
      await tellGuests(sql, call, content, 'Cancelled event', event);
      // Without an object to show, answerer replies with status 204.
      return undefined;
    }),
    [`POST ${events}/:/move`]: answer((content, call, [calendarId, id = '']) => {
      const calendar = writableOf(content, calendarId);
      // Both calendars must be writable. A missing destination matches no calendar and is refused
      // as not found.
      const target = writableOf(content, call.query.get('destination') ?? undefined);
      const event = calendar.events[id];
      // Only whole events and series are in calendar.events. For an unknown id, eventOf itself
      // throws not found; for one event of a series it returns an object, and the error after &&
      // is thrown.
      if (!event) throw eventOf(calendar, id) && invalid('Cannot change the organizer of an instance.');
      // moveEvent leaves a cancelled copy in the old calendar, so moving the same event from there
      // a second time ends here.
      if (event.status === 'cancelled') throw refuse('gone');
      const moved = moveEvent(content, calendar, target, event);
      return showEvent(target, moved, pageOfAccount(call, content));
    }),
  };
}

function calendarOf({ calendars }: GoogleContent, id: string | undefined): KeptCalendar {
  // Returns the object inside the content, not a copy, so that changes to it are stored with the
  // content.
  const calendar = calendars.find((each) => each.id === id || (id === 'primary' && each.primary));
  if (!calendar) throw refuse('notFound');
  return calendar;
}

function writableOf(content: GoogleContent, id: string | undefined): KeptCalendar {
  const calendar = calendarOf(content, id);
  if (calendar.accessRole === 'reader') throw refuse('readOnly');
  return calendar;
}

/**
 * A missing parameter counts as 0 and text that is no number as NaN; both leave video meetings
 * untouched.
 */
const modeOf = ({ query }: Call): WriteMode => ({
  withMeetings: Number(query.get('conferenceDataVersion')) >= 1,
});

/**
 * Expands series first, then filters and sorts, so that time range and search words apply to
 * single events of a series too.
 */
function findEvents(calendar: KeptCalendar, query: URLSearchParams): KeptEvent[] {
  const { timeZone } = calendar;
  const from = readMoment(query, 'timeMin') ?? Number.NEGATIVE_INFINITY;
  // A series without an end has to stop somewhere.
  const until = readMoment(query, 'timeMax') ?? Date.now() + 730 * day;
  if (from >= until) throw invalid('The specified time range is empty.');
  const single = query.get('singleEvents') === 'true';
  const byStart = query.get('orderBy') === 'startTime';
  if (byStart && !single) throw invalid('The requested ordering is not available for the particular query.');

  const asked = query.get('iCalUID');
  // The id is compared before series are expanded, so a matching series brings its events along.
  const events = Object.values(calendar.events).filter((event) => !asked || sharedIdOf(event) === asked);
  const all = events.flatMap((event): KeptEvent[] => {
    if (!isSeries(event)) return [event];
    const occurrences = occurrencesOf(calendar, event, until);
    // Either the events take the place of their series, or the series stays and is followed only
    // by those events that were changed or cancelled.
    return single ? occurrences : [event, ...occurrences.filter(({ id }) => calendar.occurrences[id])];
  });
  const startOf = ({ start = {} }: KeptEvent) => momentOfTime(start, timeZone);
  const endOf = ({ end = {} }: KeptEvent) => momentOfTime(end, timeZone);
  const words = (query.get('q') ?? '').toLowerCase().split(/\s+/).filter(Boolean);
  // The range includes its start but not its end. With timeMin at 10:00, an event from 9:00 to
  // 10:00 is left out, but one that starts and ends at 10:00 is found. A series skips the lower
  // bound because its stored end is that of its first event.
  const found = all.filter(
    (event) =>
      (event.status !== 'cancelled' ||
        query.get('showDeleted') === 'true' ||
        // Without its cancelled events, a series would seem to take place on all days of its rule.
        (!single &&
          event.recurringEventId &&
          calendar.events[event.recurringEventId]?.status !== 'cancelled')) &&
      (isSeries(event) || endOf(event) > from || startOf(event) >= from) &&
      startOf(event) < until &&
      words.every((word) => wordsOf(event).includes(word)),
  );
  const place = (event: KeptEvent) => (byStart ? startOf(event) : Date.parse(event.updated));
  return found.sort((one, other) => place(one) - place(other));
}

function readMoment(query: URLSearchParams, name: string): number | undefined {
  const text = query.get(name);
  if (!text) return undefined;
  // The time needs a zone: "2026-03-04T19:00:00Z" passes, but the same text without the Z is
  // refused, as is a day alone.
  if (!/T[^T]*(Z|[+-]\d\d:\d\d)$/.test(text) || Number.isNaN(Date.parse(text))) throw invalid('Bad Request');
  return Date.parse(text);
}

/** The id that a series and all its events have in common, in every calendar. */
const sharedIdOf = ({ id, recurringEventId = id }: KeptEvent) => `${recurringEventId}@google.com`;

function wordsOf({ summary, description, location, attendees = [] }: KeptEvent): string {
  const guests = attendees.flatMap(({ displayName, email }) => [displayName, email]);
  // Fields that are absent join as empty text. Lower case is needed because findEvents lowers the
  // search words as well.
  return [summary, description, location, ...guests].join(' ').toLowerCase();
}

function showCalendar({ events: _, occurrences: __, ...calendar }: KeptCalendar) {
  return { kind: 'calendar#calendarListEntry', ...calendar };
}

/** The address at which an event can be opened at Google. Here, all events of an account are on one page. */
function pageOfAccount({ headers }: Call, { address }: GoogleContent): string {
  return `http://${headers.host}${personPage}?account=${encodeURIComponent(address)}`;
}

/**
 * The order of the spreads matters: an event's own eventType replaces the default, and the
 * converted times replace the stored ones. A start stored as 18:00 UTC shows as 19:00:00+01:00 in
 * a calendar one hour ahead.
 */
function showEvent({ timeZone }: KeptCalendar, event: KeptEvent, htmlLink: string) {
  const { start, end, originalStartTime } = event;
  return {
    kind: 'calendar#event',
    eventType: 'default',
    htmlLink,
    iCalUID: sharedIdOf(event),
    ...event,
    ...(start && { start: showTime(start, timeZone) }),
    ...(end && { end: showTime(end, timeZone) }),
    ...(originalStartTime && { originalStartTime: showTime(originalStartTime, timeZone) }),
  };
}

/** Writes to the guests of an event, if the sender wants that. The message appears in the outbox. */
async function tellGuests(
  sql: Sql,
  { query }: Call,
  { address }: GoogleContent,
  what: string,
  { summary, attendees = [] }: KeptEvent,
): Promise<void> {
  // Any other value, or none, sends nothing.
  if (query.get('sendUpdates') !== 'all') return;
  for (const { email, self, resource } of attendees) {
    // settleGuest has marked the account's own address and bookable resources, which get no
    // message.
    if (!email || self || resource) continue;
    await sendMessage(sql, {
      to: email,
      subject: `${what}: ${summary ?? '(no title)'}`,
      text: `From ${address}`,
    });
  }
}
