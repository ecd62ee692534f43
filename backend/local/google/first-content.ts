/*
 * Builds the content that a new account starts with: calendars, events and task lists. Most dates
 * are counted from today or from the start of this week, so the events lie close to the day on
 * which the account is made. Everything goes through the same functions that serve requests, so it
 * passes the same checks and gets its ids and change times from them. The result is only returned;
 * openAccount stores it.
 */
import { addDays, deviceTimeZone, todayKey, weekStart } from '#foundation/dates.ts';
import type { GoogleContent, KeptCalendar } from './content.ts';
import { addEvent, cancelEvent, changeEvent } from './event-changes.ts';
import { occurrencesOf } from './series.ts';
import { addList, addTask } from './task-changes.ts';

/** An account with only what Google makes for everybody. */
export function emptyContent(address: string): GoogleContent {
  // With changedAt at 0, the first stampChange takes the current time, and later ones stay at
  // least a millisecond apart.
  const content: GoogleContent = { address, calendars: [], lists: [], changedAt: 0 };
  // The main calendar has the account's address as its id, and the primary mark lets calendarOf
  // find it as "primary" too.
  content.calendars.push({ ...calendar(address, address, 'owner'), primary: true });
  addList(content, 'My Tasks');
  return content;
}

function calendar(id: string, summary: string, accessRole: KeptCalendar['accessRole']): KeptCalendar {
  const defaultReminders = accessRole === 'owner' ? [{ method: 'popup', minutes: 30 }] : [];
  return {
    id,
    summary,
    accessRole,
    timeZone: deviceTimeZone(),
    defaultReminders,
    events: {},
    occurrences: {},
  };
}

/** The content of an account that somebody has used for a while. */
export function firstContent(address: string): GoogleContent {
  const content = emptyContent(address);
  const zone = deviceTimeZone();
  const today = todayKey();
  const monday = weekStart(today);
  const [own] = content.calendars;
  if (!own) return content;
  const family = calendar('family8k2v@group.calendar.google.com', 'Family', 'writer');
  const holidays = calendar(
    'en.swiss#holiday@group.v.calendar.google.com',
    'Holidays in Switzerland',
    'reader',
  );
  content.calendars.push(family, holidays);

  // The times carry no offset, so settleTime reads them on the clock of the given zone. A
  // different lastDay is for events that run past midnight, such as the concert from 21:00 to
  // 00:30.
  const at = (day: string, from: string, to: string, timeZone = zone, lastDay = day) => ({
    start: { dateTime: `${day}T${from}:00`, timeZone },
    end: { dateTime: `${lastDay}T${to}:00`, timeZone },
  });
  // The end is the first day after the event: three days from the 10th end on the 13th.
  const allDay = (from: string, days: number) => ({
    start: { date: from },
    end: { date: addDays(from, days) },
  });

  // The createRequest makes withMeeting draw up a new link. It has an effect only in a write with
  // withMeetings set; otherwise settleEvent drops it.
  const meeting = {
    conferenceData: {
      createRequest: { requestId: 'first', conferenceSolutionKey: { type: 'hangoutsMeet' } },
    },
  };
  const round = addEvent(
    content,
    own,
    {
      summary: 'Team round',
      ...at(monday, '09:30', '09:45'),
      recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO,WE,FR'],
      attendees: [
        { email: address, responseStatus: 'accepted' },
        { email: 'mara@example.com', displayName: 'Mara Keller', responseStatus: 'accepted' },
        { email: 'jonas@example.com', displayName: 'Jonas Frey' },
        {
          email: 'linden@resource.calendar.google.com',
          displayName: 'Linden, 3rd floor',
          responseStatus: 'accepted',
        },
      ],
      ...meeting,
    },
    { withMeetings: true },
  );
  // The series starts on Monday, so its second and third events are those of Wednesday and Friday.
  // Two weeks from now is far enough to include both.
  const [, wednesday, friday] = occurrencesOf(own, round, Date.now() + 14 * 86_400_000);
  // An id from occurrencesOf is not in calendar.events, so this change is stored separately and
  // the rest of the series keeps its time.
  if (wednesday) changeEvent(content, own, wednesday.id, at(addDays(monday, 2), '11:00', '11:30'));
  if (friday) cancelEvent(content, own, friday.id);
  addEvent(content, own, {
    summary: 'Dentist',
    ...at(addDays(today, 1), '08:15', '09:00'),
    location: 'Bahnhofstrasse 12, Winterthur',
  });
  // Written on the New York clock but shown on that of the calendar: for a calendar six hours
  // ahead, 10:00 appears as 16:00.
  addEvent(content, own, {
    summary: 'Call with the Boston office',
    ...at(addDays(today, 2), '10:00', '11:00', 'America/New_York'),
    description: 'Numbers of the last quarter',
    colorId: '5',
  });
  addEvent(content, own, {
    summary: 'Write the report',
    eventType: 'focusTime',
    ...at(today, '14:00', '16:00'),
  });
  // Eight days after Monday is Tuesday of next week, so the fair lasts until Thursday.
  addEvent(content, own, {
    summary: 'Trade fair',
    ...allDay(addDays(monday, 8), 3),
    transparency: 'transparent',
  });

  addEvent(content, family, {
    summary: 'Concert',
    ...at(addDays(today, 3), '21:00', '00:30', zone, addDays(today, 4)),
    location: 'Salzhaus',
  });
  addEvent(content, family, {
    summary: 'Grandma’s birthday',
    ...allDay(addDays(today, 5), 1),
    recurrence: ['RRULE:FREQ=YEARLY'],
  });
  const year = today.slice(0, 4);
  for (const [day, summary] of [
    ['01-01', 'New Year’s Day'],
    ['08-01', 'Swiss National Day'],
    ['12-25', 'Christmas Day'],
  ]) {
    // The role reader does not stop this, because writableOf checks it only for requests and
    // addEvent does not look at it.
    addEvent(content, holidays, {
      summary,
      ...allDay(`${year}-${day}`, 1),
      recurrence: ['RRULE:FREQ=YEARLY'],
      transparency: 'transparent',
    });
  }

  const [tasks] = content.lists;
  if (tasks) {
    const due = `${addDays(today, 1)}T00:00:00.000Z`;
    addTask(content, tasks, { title: 'Renew the passport', notes: 'Photos are in the drawer', due });
    addTask(content, tasks, { title: 'Call the landlord' });
    addTask(content, tasks, { title: 'Return the drill', status: 'completed', hidden: true });
  }
  const groceries = addList(content, 'Groceries');
  for (const title of ['Coffee', 'Olive oil', 'Bread']) addTask(content, groceries, { title });
  return content;
}
