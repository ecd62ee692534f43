import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  currentTimeZone,
  keyOfUtcDate,
  momentOnClock,
  nowStamp,
  padClock,
  zoneOffsetMinutes,
} from '#foundation/dates.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { cutText } from '#foundation/text.ts';
import type { Attendee, CalendarEvent } from '#plan/document/calendar-types.ts';
import { mostEventDays } from './event-hours.ts';

/** Keys under which an event in a Google calendar carries its links to the plan. */
export const boardPropKey = 'orvaneBoard';
export const pillarPropKey = 'orvanePillar';
export const pillarsPropKey = 'orvanePillars';
export const tagsPropKey = 'orvaneTags';

// Events that were made long ago still carry these; nothing writes them any more.
const olderKeys: readonly (readonly [older: string, key: string])[] = [
  ['vindleBoard', boardPropKey],
  ['vindlePillar', pillarPropKey],
  ['vindlePillars', pillarsPropKey],
  ['vindleTags', tagsPropKey],
];

/** The private properties of an event in a Google calendar. */
export type EventProps = Readonly<Record<string, string>>;

/** The most guests that are taken over from one event. */
export const maxAttendees = 20;

/** Google's colours of events, by their id. */
export const googleEventColors: Readonly<Record<string, string>> = {
  1: '#7986cb',
  2: '#33b679',
  3: '#8e24aa',
  4: '#e67c73',
  5: '#f6bf26',
  6: '#f4511e',
  7: '#039be5',
  8: '#616161',
  9: '#3f51b5',
  10: '#0b8043',
  11: '#d50000',
};

/** The colour that an event was given in its Google calendar. */
export function eventColor(event: Pick<CalendarEvent, 'colorId'>): string | undefined {
  return event.colorId ? googleEventColors[event.colorId] : undefined;
}

/**
 * An event's pillar as a private property: "none" means that the person chose no pillar, an empty text that they chose
 * nothing.
 */
export function encodePillarProp(pillarId: string | null | undefined): string {
  return pillarId === null ? 'none' : (pillarId ?? '');
}

/** The pillar that a private property names. Without a choice, the field is absent. */
export function pillarFromProp(value: string | null | undefined): { pillarId?: string | null } {
  if (!value) return {};
  return { pillarId: value === 'none' ? null : value };
}

/** The ids in a comma-separated text; undefined when the text is empty. */
export function splitIds(text: string | null | undefined): string[] | undefined {
  if (!text) return undefined;
  return text
    .split(',')
    .map((id) => id.trim())
    .filter(Boolean);
}

/** Ids as a comma-separated text. */
export function joinIds(ids: readonly string[] | null | undefined): string {
  return ids?.join(',') ?? '';
}

/** An event's private properties, with those under older keys moved to the current ones. */
export function migratePropKeys(props: EventProps | undefined): EventProps | undefined {
  if (!props) return props;
  const missing = olderKeys.filter(([older, key]) => older in props && !(key in props));
  if (!missing.length) return props;
  return { ...props, ...Object.fromEntries(missing.map(([older, key]) => [key, props[older] ?? ''])) };
}

/** The pillars and tags that an event carries. A field without any is absent. */
export function pillarsAndTagsOf(props: EventProps | undefined): { pillarIds?: string[]; tags?: string[] } {
  const current = migratePropKeys(props);
  const pillarIds = splitIds(current?.[pillarsPropKey]);
  const tags = splitIds(current?.[tagsPropKey]);
  return { ...(pillarIds?.length && { pillarIds }), ...(tags?.length && { tags }) };
}

/** Somebody as Google names them on an event. */
export interface GooglePerson {
  displayName?: string;
  email?: string;
  responseStatus?: string;
  organizer?: boolean;
  self?: boolean;
}

const longestName = 320;

/** A person on an event, or none when neither a name nor an address is known. */
export function attendeeOf(person: GooglePerson | null | undefined): Attendee | null {
  if (!person?.email && !person?.displayName) return null;
  return {
    name: cutText(person.displayName ?? '', longestName) || null,
    email: cutText(person.email ?? '', longestName) || null,
    response: person.responseStatus,
    ...(person.organizer && { organizer: true }),
    ...(person.self && { self: true }),
  };
}

/** The address of the video meeting of an event, if it is an address on the web. */
export function meetLinkOf(event: {
  hangoutLink?: string;
  conferenceData?: { entryPoints?: { entryPointType?: string; uri?: string }[] };
}): string | null {
  const video = event.conferenceData?.entryPoints?.find((entry) => entry.entryPointType === 'video');
  return safeLink(event.hangoutLink || video?.uri) ?? null;
}

/** How a time is written that has no offset. */
export const timeWithoutOffset = /^\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d)?$/;

/**
 * The day and time of a moment on the plan's clock, or on that of a zone. A moment that is written without an offset is
 * on the plan's clock.
 */
export function localDateTimeOf(moment: string, zone?: string): { date: DayKey; clock: ClockTime } {
  const isOnPlanClock = timeWithoutOffset.test(moment);
  if (!zone) {
    const [date = '', clock = ''] = (isOnPlanClock ? moment : nowStamp(new Date(moment))).split('T');
    return { date, clock: clock.slice(0, 5) };
  }
  const at = isOnPlanClock ? momentOnClock(moment, currentTimeZone()) : new Date(moment);
  const wall = new Date(at.getTime() + zoneOffsetMinutes(zone, at) * 60_000);
  return { date: keyOfUtcDate(wall), clock: padClock(wall.getUTCHours() * 60 + wall.getUTCMinutes()) };
}

/** The days from the first one up to the end, which is not included; always at least the first one. */
export function allDayDates(first: DayKey, end: DayKey): DayKey[] {
  const days = [first];
  for (let day = addDays(first, 1); day < end && days.length < mostEventDays; day = addDays(day, 1)) {
    days.push(day);
  }
  return days;
}
