import { recordById } from '#foundation/records.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { inCurrentSpace } from '#plan/lists/current-space.ts';

/** Id of the application's own calendar. */
export const localCalendarId = 'orvane-local';

/** The application's own calendar, for plans that have not stored it yet. */
export const ownCalendarSource: Readonly<CalendarSource> = {
  id: localCalendarId,
  name: 'Orvane only',
  hue: 265,
  enabled: true,
  consumesCapacity: true,
  writable: true,
  local: true,
};

/** Whether an id is that of the application's own calendar. */
export function isLocalCalendarId(id: string | null | undefined): boolean {
  return id === localCalendarId;
}

const storedSources = ({ calendar }: PlanDocument): CalendarSource[] => calendar?.sources ?? [];

/** Every calendar of the plan; its own is always there. */
export function calendarSources(plan: PlanDocument): CalendarSource[] {
  const stored = storedSources(plan);
  return recordById(stored, localCalendarId) ? stored : [...stored, { ...ownCalendarSource }];
}

/** The calendars that come from Google. */
export function googleSources(plan: PlanDocument): CalendarSource[] {
  return storedSources(plan).filter((source) => !source.local && !source.ics);
}

/**
 * A plan's calendars and events without those from Google. What the person chose for each Google calendar is kept in
 * case they connect again.
 */
export function withoutGoogle(plan: PlanDocument): Pick<PlanDocument, 'calendar' | 'events'> {
  const left = googleSources(plan);
  const google = new Set(left.map(({ id }) => id));
  const sources = plan.calendar.sources.filter(({ id }) => !google.has(id));
  const before = plan.calendar.disconnected?.filter(({ id }) => !google.has(id)) ?? [];
  const disconnected = [...left, ...before];
  const kept = new Set([localCalendarId, ...sources.map(({ id }) => id)]);
  return {
    calendar: {
      connectedAs: null,
      sources,
      lastSyncedAt: null,
      lastError: null,
      ...(disconnected.length > 0 && { disconnected }),
    },
    events: plan.events.filter(({ sourceId }) => kept.has(sourceId)),
  };
}

/** The subscribed calendars. */
export function icsSources(plan: PlanDocument): CalendarSource[] {
  return storedSources(plan).filter((source) => source.ics);
}

/** The calendar with an id, the application's own included. */
export function sourceById(plan: PlanDocument, id: string | null | undefined): CalendarSource | undefined {
  return recordById(storedSources(plan), id) ?? (isLocalCalendarId(id) ? ownCalendarSource : undefined);
}

/** What the person calls a calendar. */
export function calendarName(source: Pick<CalendarSource, 'name' | 'nickname'>): string {
  return source.nickname?.trim() || source.name;
}

/** Whether a calendar's events are shown on a view, or at all when no view is named. */
export function sourceShownInView(source: CalendarSource, view?: string): boolean {
  return source.enabled && !source.hidden && (!view || source.showIn?.[view] !== false);
}

/** Whether a calendar's events are shown on a view, given the space that the person is looking at. */
export function sourceShownIn(source: CalendarSource, view?: string): boolean {
  return sourceShownInView(source, view) && inCurrentSpace(undefined, source.spaceId);
}

/** Recognises the names of calendars that only label days, such as holidays. */
const labelCalendars = /holiday|birthday|school|elementary|week [ab]/i;

/**
 * The record for a calendar that was just found in the person's Google account, at a given position in the list there.
 */
export function googleSourceDefaults(
  id: string,
  name: string,
  position: number,
  accessRole: string | undefined,
): CalendarSource {
  const labels = labelCalendars.test(name);
  return {
    id,
    name,
    hue: (position * 47 + 200) % 360,
    enabled: !labels,
    consumesCapacity: !labels,
    defaultType: labels ? 'marker' : 'appointment',
    writable: accessRole === 'owner' || accessRole === 'writer',
  };
}

/** The record for a calendar that the person subscribes to. */
export function subscribedSource(
  plan: PlanDocument,
  id: string,
  name: string,
  address: string,
): CalendarSource {
  return {
    id,
    name: name.trim() || 'Subscribed calendar',
    ics: address.trim(),
    hue: (icsSources(plan).length * 47 + 30) % 360,
    enabled: true,
    consumesCapacity: true,
    defaultType: 'appointment',
    writable: false,
  };
}
