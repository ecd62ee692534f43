import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, longDayOrYear, shiftStamp } from '#foundation/dates.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { isLocalCalendarId } from './calendar-sources.ts';
import {
  type EventForm,
  type EventGuest,
  type EventSeed,
  formToGoogleEvent,
  googleEventToForm,
  laterDay,
  seedToForm,
} from './event-form.ts';
import { minutesBetween } from './event-timing.ts';
import type { GoogleEvent } from './google-event.ts';
import {
  boardPropKey,
  encodePillarProp,
  joinIds,
  migratePropKeys,
  pillarFromProp,
  pillarPropKey,
  pillarsPropKey,
  splitIds,
} from './google-event-fields.ts';
import { buildRepeatLines, dayCode, isInLastWeek, parseRepeatForm } from './repeat-lines.ts';
import { expandRecurrence, longestPause } from './series-days.ts';
import { firstOfRule } from './series-moves.ts';
import { repeatLinesHere } from './series-zones.ts';

/** An event while its editor is open. */
export interface EventDraft {
  form: EventForm;
  /** The event as it came from its calendar. A new event has none. */
  stored?: GoogleEvent;
  /** The id for a new event. It stays the same, so that saving again does not create a second event. */
  newId?: string;
  calendarId: string;
  /** The event's own pillars. Without them it belongs to those of its calendar. */
  pillarIds?: string[] | undefined;
  /** The list that a new event belongs to. */
  boardId?: string;
  /** Whether the person changed how it repeats, other than by moving its day. */
  hasNewRepeat?: boolean;
  /** What was typed for guests, but can't be their address. */
  wrongGuests?: string;
  /** Whether guests are told of the changes. */
  tellsGuests: boolean;
}

/** Makes a draft for editing an event. If the event belongs to a series, the draft shows how the series repeats. */
export function draftOfEvent(
  stored: GoogleEvent,
  calendarId: string,
  series: GoogleEvent | undefined,
): EventDraft {
  const form = googleEventToForm(stored);
  if (series) Object.assign(form, parseRepeatForm(repeatLinesHere(series, stored), form.startDate));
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

/** The draft of a new event, filled with what is already known of it. */
export function draftOfSeed(seed: EventSeed, calendarId: string, today: DayKey): EventDraft {
  const { newId, boardId, pillarId, pillarIds = pillarId === null ? [] : pillarId && [pillarId] } = seed;
  const form = seedToForm(seed, today);
  if (isLocalCalendarId(calendarId) && form.remindDefault) form.reminders = [{ ...usualNotice }];
  return {
    form: withOwnLimits(form, calendarId),
    calendarId,
    tellsGuests: true,
    ...(newId && { newId }),
    ...(boardId && { boardId }),
    ...(pillarIds && { pillarIds: [...pillarIds] }),
  };
}

/**
 * Adapts a form to what its calendar can hold. The plan's own calendar has no default reminders, and its repeating
 * events last a day at most.
 */
export function withOwnLimits(form: EventForm, calendarId: string): EventForm {
  if (!isLocalCalendarId(calendarId)) return form;
  const endDate = form.allDay && form.freq ? form.startDate : form.endDate;
  return { ...form, endDate, remindDefault: false };
}

/**
 * The form of an event for which another calendar was chosen. In the plan's own calendar, the event keeps the default
 * reminders of its calendar so far, as far as these are known. A new event gets the usual one there.
 */
export function inCalendar(
  { form, stored }: EventDraft,
  calendarId: string,
  defaults: readonly number[] | undefined,
): EventForm {
  const minutes = (stored && defaults) ?? [usualNotice.minutes];
  const reminders = minutes.map((each) => ({ ...usualNotice, minutes: each }));
  const isReminded = isLocalCalendarId(calendarId) && form.remindDefault;
  return withOwnLimits({ ...form, ...(isReminded && { reminders }) }, calendarId);
}

/**
 * The form of an event after its start day was changed. The event lasts as long as before, and so does its series. If
 * it repeats on the weekday that it was on, it now repeats on the new one.
 */
export function onDay(form: EventForm, startDate: DayKey): EventForm {
  const length = Math.max(0, daysBetween(form.startDate, form.endDate));
  const freq = form.freq === 'MONTHLY_LAST' && !isInLastWeek(startDate) ? 'MONTHLY_NTH' : form.freq;
  const isPastEnd = form.until !== '' && form.until < startDate;
  const until = isPastEnd ? addDays(form.until, daysBetween(form.startDate, startDate)) : form.until;
  const isOnOwnDay = sameJson(form.byDay, [dayCode(form.startDate)]);
  const byDay = isOnOwnDay ? [dayCode(startDate)] : form.byDay;
  return { ...form, startDate, endDate: addDays(startDate, length), freq, byDay, until };
}

/** Whether an event lasts longer than a day. Then only the person changes on which day it ends. */
const isLongerThanDay = ({ startDate, startTime, endDate, endTime }: EventForm) =>
  `${endDate}T${endTime}` > `${addDays(startDate, 1)}T${startTime}`;

/** The form of an event after its start time was changed. The end moves along, unless it lasts longer than a day. */
export function startingAt(form: EventForm, startTime: ClockTime): EventForm {
  if (isLongerThanDay(form)) return { ...form, startTime };
  const { startDate, startTime: before, endDate, endTime } = form;
  const minutes = daysBetween(startDate, endDate) * 24 * 60 + minutesBetween(before, endTime);
  const [lastDay = endDate, end = endTime] = shiftStamp(`${startDate}T${startTime}`, minutes).split('T');
  return { ...form, startTime, endDate: lastDay, endTime: end };
}

/** The form of an event after its end time was changed. An end that is not after the start is on the next day. */
export function endingAt(form: EventForm, endTime: ClockTime): EventForm {
  if (isLongerThanDay(form)) return { ...form, endTime };
  const { startDate, startTime } = form;
  return { ...form, endTime, endDate: endTime > startTime ? startDate : addDays(startDate, 1) };
}

/** The form of an event after its last day was changed. */
export function lastingUntil(form: EventForm, day: DayKey): EventForm {
  const changed = { ...form, endDate: laterDay(form.startDate, day) };
  return form.allDay ? changed : endingAt(changed, form.endTime);
}

/** What is said of an event that ends after the day on which it begins. */
export function endDayText(startDate: DayKey, endDate: DayKey, endTime: ClockTime): string {
  const days = daysBetween(startDate, endDate);
  if (days === 0 || (days === 1 && endTime === '00:00')) return '';
  return days === 1 ? 'Ends the next day' : `Ends on ${longDayOrYear(endDate)}`;
}

/** The private properties of an event, with the list and the pillars of a draft. */
function propsOf({ stored, boardId, pillarIds }: EventDraft): Record<string, string> {
  return {
    ...migratePropKeys(stored?.extendedProperties?.private),
    ...(boardId && { [boardPropKey]: boardId }),
    [pillarPropKey]: encodePillarProp(pillarIds && (pillarIds[0] ?? null)),
    [pillarsPropKey]: joinIds(pillarIds),
  };
}

/**
 * Moves the form of a repeating event to the first day of its rule. Other applications would not show the event on an
 * earlier day.
 */
function onFirstDay(form: EventForm): EventForm {
  const lines = form.freq && form.freq !== 'KEEP' ? buildRepeatLines(form) : undefined;
  if (!lines) return form;
  const { startDate, endDate } = form;
  const ahead = daysBetween(startDate, firstOfRule(lines, startDate, startDate));
  return { ...form, startDate: addDays(startDate, ahead), endDate: addDays(endDate, ahead) };
}

/** Why some of the typed guests can't be invited, in words for the person; undefined when there are none. */
export function whyNotInvited({ wrongGuests, calendarId }: EventDraft): string | undefined {
  return wrongGuests && !isLocalCalendarId(calendarId)
    ? `“${wrongGuests}” is not an email address.`
    : undefined;
}

/** Why a draft can't be saved, in words for the person; undefined when it can. */
export function whyNotSaved(draft: EventDraft): string | undefined {
  const { form, stored, hasNewRepeat } = draft;
  const isOwnRule = form.freq !== '' && form.freq !== 'KEEP' && (hasNewRepeat || !stored?.recurringEventId);
  const { startDate } = form;
  if (
    !isOwnRule ||
    expandRecurrence(buildRepeatLines(form), startDate, addDays(startDate, longestPause)).length
  ) {
    return whyNotInvited(draft);
  }
  return `It would never take place: the series ends on ${longDayOrYear(form.until || startDate)}, before its first day.`;
}

/** The fields of a record that differ from what they were before. */
function changedSince<Fields extends object>(before: Fields, now: Fields): Partial<Fields> {
  const isChanged = ([name, value]: [string, unknown]) => !sameJson(value, before[name as keyof Fields]);
  return Object.fromEntries(Object.entries(now).filter(isChanged)) as Partial<Fields>;
}

/** The time of an event without its day. Half of one time and half of another could end before it begins. */
function hoursOf({ startDate, endDate, allDay, startTime, endTime }: EventForm) {
  return { days: daysBetween(startDate, endDate), hours: { allDay, startTime, endTime } };
}

/** A draft whose event has changed since it was opened: as the event is now, with what the person has changed. */
export function draftOverNews(draft: EventDraft, opened: EventDraft, now: EventDraft): EventDraft {
  const invites = ({ form }: EventDraft, { email }: EventGuest) =>
    form.guests.some((guest) => guest.email === email);
  const guests = [
    ...now.form.guests.filter((guest) => invites(draft, guest) || !invites(opened, guest)),
    ...draft.form.guests.filter((guest) => !invites(opened, guest) && !invites(now, guest)),
  ];
  const form = { ...now.form, ...changedSince(opened.form, draft.form), guests };
  const isSameTime = sameJson(hoursOf(draft.form), hoursOf(opened.form));
  const { days, hours } = hoursOf(isSameTime ? now.form : draft.form);
  const endDate = addDays(form.startDate, days);
  return { ...now, ...changedSince(opened, draft), form: { ...form, ...hours, endDate } };
}

/** What the calendar has to be told: the changes since the draft was opened or, for a new event, everything. */
export function changesOfDraft(draft: EventDraft, opened: EventDraft): GoogleEvent {
  const { form, stored, boardId, pillarIds } = draft;
  const title = form.title.trim() || '(No title)';
  // A single event of a series shows how the series repeats, but stays on its own day.
  const bodyOf = (each: EventForm) =>
    formToGoogleEvent(stored?.recurringEventId ? each : onFirstDay(each), stored?.description);
  const body = bodyOf({ ...form, title });
  const hasNewLinks = stored ? !sameJson(pillarIds, opened.pillarIds) : !!boardId || pillarIds !== undefined;
  const props = hasNewLinks && { extendedProperties: { private: propsOf(draft) } };
  if (!stored) {
    if (!body.recurrence?.length) delete body.recurrence;
    if (!body.colorId) delete body.colorId;
    return { ...body, ...props };
  }
  const changes = changedSince(bodyOf(opened.form), body);
  // How a series repeats is not stored with its single events.
  if (stored.recurringEventId) delete changes.recurrence;
  return { ...changes, ...props };
}

/** All that a draft contains, as a text by which two drafts can be compared. */
export function draftText({ form, calendarId, pillarIds, wrongGuests }: EventDraft): string {
  return JSON.stringify([form, calendarId, pillarIds ?? null, wrongGuests || null]);
}

/** Whether a draft differs from what it was when it was opened. */
export function hasDraftChanged(draft: EventDraft, opened: EventDraft): boolean {
  return draftText(draft) !== draftText(opened);
}
