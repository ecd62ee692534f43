import { addDays, weekStart } from '#foundation/dates.ts';

/** The calendar of a choir as somebody might publish it, with rehearsals around today, for trying out subscriptions. */
export function sampleCalendar(): string {
  const on = (days: number) => addDays(weekStart(), days).replaceAll('-', '');
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Harbour Choir//Concerts//EN',
    'X-WR-CALNAME:Harbour Choir',
    'BEGIN:VEVENT',
    'UID:rehearsal@harbour-choir.example',
    'DTSTAMP:20240101T120000Z',
    `DTSTART:${on(-26)}T193000`,
    `DTEND:${on(-26)}T210000`,
    'RRULE:FREQ=WEEKLY',
    `EXDATE:${on(23)}T193000`,
    'SUMMARY:Rehearsal',
    'LOCATION:Old Fire Station\\, Quay Street',
    'END:VEVENT',
    'BEGIN:VEVENT',
    'UID:rehearsal@harbour-choir.example',
    'DTSTAMP:20240101T120000Z',
    `RECURRENCE-ID:${on(16)}T193000`,
    `DTSTART:${on(17)}T180000`,
    `DTEND:${on(17)}T210000`,
    'SUMMARY:Dress rehearsal',
    'END:VEVENT',
    'BEGIN:VEVENT',
    'UID:weekend@harbour-choir.example',
    'DTSTAMP:20240101T120000Z',
    `DTSTART;VALUE=DATE:${on(11)}`,
    `DTEND;VALUE=DATE:${on(14)}`,
    'SUMMARY:Singing weekend by the sea',
    'END:VEVENT',
    'END:VCALENDAR',
    '',
  ].join('\r\n');
}
