import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, longDateLabel, minutesOf, shiftStamp } from '#foundation/dates.ts';
import { isLocalCalendarId } from './calendar-sources.ts';
import {
  addMinutesToClock,
  type EventForm,
  type EventSeed,
  formToGoogleEvent,
  googleEventToForm,
  seedToForm,
} from './event-form.ts';
import { minutesBetween, minutesUntil } from './event-timing.ts';
import type { GoogleEvent } from './google-event.ts';
import {
  encodePillarProp,
  joinIds,
  migratePropKeys,
  pillarFromProp,
  pillarPropKey,
  pillarsPropKey,
  splitIds,
} from './google-event-fields.ts';
import { expandRecurrence } from './recurrence-lines.ts';
import { buildRepeatLines, isInLastWeek, parseRepeatForm } from './repeat-lines.ts';
import { firstOfRule } from './series-moves.ts';

/** An event while its editor is open. */
export interface EventDraft {
  form: EventForm;
  /** The event as its calendar gave it; none for a new one. */
  stored?: GoogleEvent;
  /** The id that a new one gets: whoever saves it again does not make a second one. */
  newId?: string;
  calendarId: string;
  /** The event's own pillars. Without them it belongs to those of its calendar. */
  pillarIds?: string[] | undefined;
  /** How it repeats was changed, and not only along with its day. */
  hasNewRepeat?: boolean;
  /** Guests hear of what is changed. */
  tellsGuests: boolean;
}

/** An event of a calendar, to be edited. One of a series shows how the series repeats. */
export function draftOfEvent(
  stored: GoogleEvent,
  calendarId: string,
  series: GoogleEvent | undefined,
): EventDraft {
  const form = googleEventToForm(stored);
  if (series) Object.assign(form, parseRepeatForm(series.recurrence, form.startDate));
  const props = migratePropKeys(stored.extendedProperties?.private) ?? {};
  const { pillarId } = pillarFromProp(props[pillarPropKey]);
  const single = pillarId === undefined ? undefined : pillarId === null ? [] : [pillarId];
  const pillarIds = splitIds(props[pillarsPropKey]) ?? single;
  return {
    form: withOwnLimits(form, calendarId),
    stored,
    calendarId,
    tellsGuests: true,
    ...(pillarIds && { pillarIds }),
  };
}

const usualNotice = { minutes: 10, method: 'popup' } as const;

/** A new event, as far as something is known of it. */
export function draftOfSeed(seed: EventSeed, calendarId: string, today: DayKey): EventDraft {
  const { newId, pillarId, pillarIds = pillarId === null ? [] : pillarId && [pillarId] } = seed;
  const seeded = seedToForm(seed, today);
  const form = endsTooEarly(seeded) ? endingAt(seeded, seeded.endTime) : seeded;
  if (isLocalCalendarId(calendarId) && form.remindDefault) form.reminders = [{ ...usualNotice }];
  return {
    form: withOwnLimits(form, calendarId),
    calendarId,
    tellsGuests: true,
    ...(newId && { newId }),
    ...(pillarIds && { pillarIds: [...pillarIds] }),
  };
}

/** A form as a calendar can hold it: the plan's own has no default notices, and what repeats there is no longer than a day. */
export function withOwnLimits(form: EventForm, calendarId: string): EventForm {
  if (!isLocalCalendarId(calendarId)) return form;
  const endDate = form.allDay && form.freq ? form.startDate : form.endDate;
  return { ...form, endDate, remindDefault: false };
}

/** The form of an event that begins on another day and lasts as long as before, and so does its series. */
export function onDay(form: EventForm, startDate: DayKey): EventForm {
  const length = Math.max(0, daysBetween(form.startDate, form.endDate));
  const freq = form.freq === 'MONTHLY_LAST' && !isInLastWeek(startDate) ? 'MONTHLY_NTH' : form.freq;
  const isPastEnd = form.until !== '' && form.until < startDate;
  const until = isPastEnd ? addDays(form.until, daysBetween(form.startDate, startDate)) : form.until;
  return { ...form, startDate, endDate: addDays(startDate, length), freq, until };
}

/** The form of an event that begins at another time; its end moves along, unless it lasts longer than a day. */
export function startingAt(form: EventForm, startTime: ClockTime): EventForm {
  const { startDate, startTime: before, endDate, endTime } = form;
  const minutes = minutesBetween(before, endTime);
  if (startDate === endDate) {
    return minutes > 0
      ? { ...form, startTime, endTime: addMinutesToClock(startTime, minutes) }
      : { ...form, startTime };
  }
  if (minutes > 0 || daysBetween(startDate, endDate) > 1) return { ...form, startTime };
  const overnight = minutesOf(endTime) - minutesOf(before) + 24 * 60;
  const [lastDay = endDate, end = endTime] = shiftStamp(`${startDate}T${startTime}`, overnight).split('T');
  return { ...form, startTime, endDate: lastDay, endTime: end };
}

/**
 * The form of an event that ends at another time. An evening that ends before it begins goes on past midnight; any other
 * event has to be given another day for that.
 */
export function endingAt(form: EventForm, endTime: ClockTime): EventForm {
  const { startDate, startTime, endDate } = form;
  if (daysBetween(startDate, endDate) > 1) return { ...form, endTime };
  const isPastMidnight =
    endTime <= startTime && (endDate > startDate || minutesUntil(startTime, endTime) !== undefined);
  return { ...form, endTime, endDate: isPastMidnight ? addDays(startDate, 1) : startDate };
}

/** Whether the times of an event name an end that is not after its start. */
export function endsTooEarly({ allDay, startDate, startTime, endDate, endTime }: EventForm): boolean {
  return !allDay && `${endDate}T${endTime}` <= `${startDate}T${startTime}`;
}

const sameJson = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** The private texts of an event with the pillars of a draft. */
function propsOf({ stored, pillarIds }: EventDraft): Record<string, string> {
  return {
    ...migratePropKeys(stored?.extendedProperties?.private),
    [pillarPropKey]: encodePillarProp(pillarIds && (pillarIds[0] ?? null)),
    [pillarsPropKey]: joinIds(pillarIds),
  };
}

/** The longest time until a rule that can be chosen comes to its first day: February 29, in a leap year. */
const longestWait = 8 * 366;

/** The form of an event on the first day on which it repeats: nobody else would show it on another one before. */
function onFirstDay(form: EventForm): EventForm {
  const lines = form.freq && form.freq !== 'KEEP' ? buildRepeatLines(form) : undefined;
  if (!lines) return form;
  const { startDate, endDate } = form;
  const ahead = daysBetween(startDate, firstOfRule(lines, startDate, startDate));
  return { ...form, startDate: addDays(startDate, ahead), endDate: addDays(endDate, ahead) };
}

/** Why an event, which was opened as another draft, can't be saved, in words for the person; none when it can. */
export function whyNotSaved(
  { form, stored, hasNewRepeat }: EventDraft,
  opened: EventDraft,
): string | undefined {
  const times = ({ form: { allDay, startDate, startTime, endDate, endTime } }: Pick<EventDraft, 'form'>) =>
    [allDay, startDate, startTime, endDate, endTime].join();
  if (endsTooEarly(form) && !(stored && times({ form }) === times(opened))) {
    return 'It ends before it begins.';
  }
  const isOwnRule = form.freq !== '' && form.freq !== 'KEEP' && (hasNewRepeat || !stored?.recurringEventId);
  const { startDate } = form;
  if (
    !isOwnRule ||
    expandRecurrence(buildRepeatLines(form), startDate, addDays(startDate, longestWait)).length
  ) {
    return undefined;
  }
  return `It would never take place: the series ends on ${longDateLabel(form.until || startDate)}, before its first day.`;
}

/** What its calendar has to be told of an event, which was opened as another draft: all of it when it is new. */
export function changesOfDraft(draft: EventDraft, opened: EventDraft): GoogleEvent {
  const { form, stored, pillarIds } = draft;
  const title = form.title.trim() || '(No title)';
  // One of a series shows how that repeats, and stays on its day.
  const bodyOf = (each: EventForm) =>
    formToGoogleEvent(stored?.recurringEventId ? each : onFirstDay(each), stored?.description);
  const body = bodyOf({ ...form, title });
  const hasNewPillars = stored ? !sameJson(pillarIds, opened.pillarIds) : pillarIds !== undefined;
  const props = hasNewPillars && { extendedProperties: { private: propsOf(draft) } };
  if (!stored) {
    if (!body.recurrence?.length) delete body.recurrence;
    if (!body.colorId) delete body.colorId;
    return { ...body, ...props };
  }
  const before = bodyOf(opened.form);
  const changes: GoogleEvent = Object.fromEntries(
    Object.entries(body).filter(([name, value]) => !sameJson(value, before[name as keyof GoogleEvent])),
  );
  // How a series repeats, its events don't say.
  if (stored.recurringEventId) delete changes.recurrence;
  return { ...changes, ...props };
}

/** All that a draft says, as a text by which two can be compared. */
export function draftText({ form, calendarId, pillarIds }: EventDraft): string {
  return JSON.stringify([form, calendarId, pillarIds ?? null]);
}

/** Whether anything in a draft is not as it was when it was opened. */
export function hasDraftChanged(draft: EventDraft, opened: EventDraft): boolean {
  return draftText(draft) !== draftText(opened);
}
