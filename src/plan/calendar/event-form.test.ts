/*
 * Checks how a calendar event becomes the form that the editor works on, and how a form becomes
 * the event that is sent. Round trips go through googleEventToForm and formToGoogleEvent; new
 * events start at seedToForm instead. Descriptions have tests of their own, since stored markup is
 * shown as plain text.
 */
import { expect, test } from 'vitest';
import {
  formToGoogleEvent,
  googleEventToForm,
  instanceOriginalDate,
  plainDescriptionText,
  seedToForm,
} from './event-form.ts';
import type { GoogleEvent } from './google-event.ts';

const today = '2026-03-02';
const zone = 'Europe/Berlin';

// The form shows the device's own clock, whatever that is here.
const at = (day: string, clock: string) => new Date(`${day}T${clock}:00`).toISOString();

test('an event that is opened and saved stays the event it was', () => {
  const room = { email: 'room@example.com', resource: true, responseStatus: 'accepted' };
  const guest = { email: 'ada@example.com', responseStatus: 'accepted', comment: 'Late' };
  const event: GoogleEvent = {
    summary: 'Review',
    description: '<p>See <a href="https://a.example">this</a></p>',
    location: 'Room 4',
    start: { dateTime: at(today, '09:30') },
    end: { dateTime: at('2026-03-03', '01:00') },
    recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO', 'EXDATE:20260309'],
    attendees: [room, guest],
    transparency: 'transparent',
    visibility: 'private',
    reminders: { useDefault: false, overrides: [{ method: 'email', minutes: 60 }] },
    colorId: '4',
  };
  const form = googleEventToForm(event);
  expect(form).toMatchObject({
    startDate: today,
    startTime: '09:30',
    endDate: '2026-03-03',
    endTime: '01:00',
    freq: 'WEEKLY',
    description: 'See this',
    guests: [{ email: 'ada@example.com' }],
  });
  // The stored description still reads like the form's text, so its markup is sent again. The
  // guest goes back as its raw record, comment included, and rooms follow guests, which swaps the
  // two.
  expect(formToGoogleEvent(form, event.description, zone)).toEqual({
    ...event,
    start: { dateTime: '2026-03-02T09:30:00', timeZone: zone },
    end: { dateTime: '2026-03-03T01:00:00', timeZone: zone },
    attendees: [guest, room],
  });

  // Bob has no raw record, so just his address is sent, while the room stays booked through
  // form.rooms.
  const changed = { ...form, description: 'See that', guests: [{ email: 'bob@example.com' }] };
  expect(formToGoogleEvent(changed, event.description, zone)).toMatchObject({
    description: 'See that',
    attendees: [{ email: 'bob@example.com' }, room],
  });
});

test('whole days are shown with their last day and sent with the day after it', () => {
  const read = (first: string, end?: string) =>
    googleEventToForm({ start: { date: first }, ...(end && { end: { date: end } }) });
  expect(read(today, '2026-03-05')).toMatchObject({ allDay: true, startDate: today, endDate: '2026-03-04' });
  // An end on the start day would make March 1 the last day, so it is raised to the start.
  expect([read(today, '2026-03-03').endDate, read(today, today).endDate, read(today).endDate]).toEqual([
    today,
    today,
    today,
  ]);
  const backwards = { ...read(today, '2026-03-05'), endDate: '2026-02-01' };
  expect(formToGoogleEvent(backwards)).toMatchObject({ start: { date: today }, end: { date: '2026-03-03' } });
});

// An end that is not after the start becomes the start plus 30 minutes. From 23:45 that would pass
// midnight, so it stops at 23:59.
test.each([
  ['09:00', '10:00', '10:00'],
  ['09:00', '09:00', '09:30'],
  ['23:45', '23:45', '23:59'],
])('an event from %s to %s ends at %s', (start, end, sent) => {
  const form = seedToForm({ start, end }, today);
  expect(formToGoogleEvent(form, null, zone).end).toEqual({
    dateTime: `${today}T${sent}:00`,
    timeZone: zone,
  });
});

test('a new event starts from what is known of it', () => {
  expect(seedToForm({}, today)).toMatchObject({
    startDate: today,
    endDate: today,
    startTime: '09:00',
    endTime: '10:00',
    allDay: false,
    freq: '',
    byDay: ['MO'],
    remindDefault: true,
  });
  // An hour after 23:30 is cut to 23:59. An empty list of reminders means none, while a missing
  // one leaves the defaults on.
  expect(
    seedToForm(
      { date: '2026-03-10', start: '23:30', recurrence: ['RRULE:FREQ=DAILY'], reminders: [] },
      today,
    ),
  ).toMatchObject({
    startDate: '2026-03-10',
    endTime: '23:59',
    freq: 'DAILY',
    remindDefault: false,
    reminders: [],
  });
  expect(seedToForm({ start: null, reminders: [10] }, today)).toMatchObject({
    allDay: true,
    reminders: [{ minutes: 10, method: 'popup' }],
  });
});

test('an occurrence is known by the day it was planned for', () => {
  const start = { dateTime: at('2026-03-05', '09:00') };
  // The planned time wins over the moved start. At 23:30, a day read in UTC could already be the
  // next one.
  expect(instanceOriginalDate({ start, originalStartTime: { dateTime: at(today, '23:30') } })).toBe(today);
  expect(instanceOriginalDate({ start })).toBe('2026-03-05');
});

// Text without an angle bracket or ampersand comes back untouched, blank lines included. Otherwise
// an opening paragraph adds no line end, hence "cd", and three or more line ends in a row shrink
// to two.
test.each([
  ['  plain\n\n\n\ntext ', '  plain\n\n\n\ntext '],
  ['a<br>b<BR/>c<p>d</p><p>e</p>', 'a\nb\ncd\ne'],
  ['<ul><li>a</li><li>b &amp; c</li></ul>', 'a\nb & c'],
  ['Ada <ada@example.org> & <https://a.example/b?c=1>', 'Ada <ada@example.org> & <https://a.example/b?c=1>'],
  ['a<br><br><br><br>b<style>p{}</style><script>x</script>', 'a\n\nb'],
])('a description is read as plain text: %j', (description, text) => {
  expect(plainDescriptionText(description)).toBe(text);
});

// Typed text is escaped when reading it raw would give something else: a name in angle brackets
// would be lost as an element, but "1 < 2" survives.
test.each([
  ['Ask <Anna> & <Ben>', 'Ask &lt;Anna> &amp; &lt;Ben>'],
  ['Write &amp; for &\nand <br> for a new line', 'Write &amp;amp; for &amp;\nand &lt;br> for a new line'],
  ['R&D, 1 < 2', 'R&D, 1 < 2'],
  ['Ada <ada@example.org> \n', 'Ada <ada@example.org> \n'],
])('a description typed as %j reads back the same', (typed, sent) => {
  const { description } = formToGoogleEvent({ ...seedToForm({}, today), description: typed }, 'Earlier');
  expect(description).toBe(sent);
  // Trimmed on both sides, as reading text with such characters drops the space around it.
  expect(googleEventToForm({ description: sent }).description.trim()).toBe(typed.trim());
});
