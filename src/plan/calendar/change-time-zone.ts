import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { momentOnClock } from '#foundation/dates.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { isLocalCalendarId } from './calendar-sources.ts';
import type { EventDraft } from './event-draft.ts';
import { changedEvent, dayClockOf, endOf, endSince, lastMinuteOfDay } from './event-hours.ts';
import { localDateTimeOf } from './google-event-fields.ts';
import { isShownInPart } from './moved-event-times.ts';

const onOtherClock = (date: DayKey, clock: ClockTime, from: string, to: string) =>
  localDateTimeOf(momentOnClock(`${date}T${clock}:00`, from).toISOString(), to);

/**
 * An event after the plan has changed to another time zone. An event of an outside calendar takes place at the same
 * moment, so it gets another time. One of the plan's own calendar keeps its time, as tasks do.
 */
export function eventAfterZoneChange(event: CalendarEvent, from: string, to: string): CalendarEvent {
  const { sourceId, date, start, end } = event;
  if (!start || !end || isLocalCalendarId(sourceId)) return event;
  const starts = onOtherClock(date, start, from, to);
  const last = dayClockOf(date, endOf(event) ?? end);
  const ends = endSince(starts, onOtherClock(last.date, last.clock, from, to));
  return changedEvent(event, {
    date: starts.date,
    start: starts.clock,
    end: isShownInPart(event) ? lastMinuteOfDay : ends,
  });
}

/** The draft of an existing event after the plan has changed to another time zone, which affects it like the event. */
export function draftAfterZoneChange(draft: EventDraft, from: string, to: string): EventDraft {
  const { form, stored, calendarId } = draft;
  if (!stored || form.allDay || isLocalCalendarId(calendarId)) return draft;
  const { date: startDate, clock: startTime } = onOtherClock(form.startDate, form.startTime, from, to);
  const { date: endDate, clock: endTime } = onOtherClock(form.endDate, form.endTime, from, to);
  return { ...draft, form: { ...form, startDate, startTime, endDate, endTime } };
}
