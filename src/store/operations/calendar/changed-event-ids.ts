import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { calendarEventId, eventById } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { dayOfEventId, type MovedSeries } from '#plan/calendar/moved-series.ts';
import { threadsOfEvent } from '#plan/changes/comments.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { seriesCopyId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { eventsWithBegunComment, passOnBegunComment } from '#store/comment-drafts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the link to an event in a text has in its markup, up to the event's id. */
const textLink = 'data-k="event" data-id="';

/** The ids of all events that the text of a note links to. */
function eventsInNotes({ notes }: PlanDocument): string[] {
  return notes.flatMap(({ html = '' }) =>
    html
      .split(textLink)
      .slice(1)
      .map((rest) => rest.slice(0, rest.indexOf('"'))),
  );
}

function renamed(ids: readonly string[] | undefined, from: string, to: string): string[] | undefined {
  return ids?.includes(from) ? [...new Set(ids.map((id) => (id === from ? to : id)))] : undefined;
}

function renamedKey<Value>(
  marks: Readonly<Record<string, Value>> | undefined,
  from: string,
  to: string,
): Record<string, Value> | undefined {
  if (!marks || !(from in marks)) return undefined;
  return Object.fromEntries(Object.entries(marks).map(([id, mark]) => [id === from ? to : id, mark]));
}

/** Keeps tasks, pins and other marks with their event when its calendar gives the event another id. */
export const changedEventIdOperations = {
  /** Ties everything that was tied to an event to the event that replaced it. */
  succeedEvent(this: PlanStore, from: string, to: string): void {
    if (from === to) return;
    for (const task of this.data.tasks) if (task.eventId === from) this.edit(task).eventId = to;
    // The notes don't count as changed, because nobody has written in them.
    const linkTo = (id: string) => `${textLink}${id}"`;
    for (const note of this.data.notes) {
      const { html } = note;
      if (html?.includes(linkTo(from))) this.edit(note).html = html.replaceAll(linkTo(from), linkTo(to));
    }
    const { settings } = this.data;
    const { pinnedEvents, hiddenEvents, eventsDone, eventTypes } = settings;
    const changes = {
      pinnedEvents: renamed(pinnedEvents, from, to),
      hiddenEvents: renamed(hiddenEvents, from, to),
      eventsDone: renamedKey(eventsDone, from, to),
      // The type of an event is stored for its whole series.
      eventTypes: dayOfEventId(to, from) === undefined && renamedKey(eventTypes, from, to),
    };
    for (const [name, value] of Object.entries(changes))
      if (value) Object.assign(settings, { [name]: value });

    const isSame = calendarEventId({ id: from }) === calendarEventId({ id: to });
    for (const left of isSame ? [] : threadsOfEvent(this.data, from)) {
      const { comments = [], history = [] } = left;
      if (!comments.length && !history.length) continue;
      const next = this.edit(this.threadOf('event', to, true));
      Object.assign(next ?? {}, {
        comments: [...comments, ...(next?.comments ?? [])],
        history: [...history, ...(next?.history ?? [])],
      });
      Object.assign(this.edit(left), { comments: [], history: [] });
    }
    passOnBegunComment(from, to);
  },

  /** Ties everything that was tied to events of a series to the events that replaced them. */
  succeedSeries(this: PlanStore, { from, to, dayAfter = (day) => day }: MovedSeries): void {
    const { settings } = this.data;
    const { pinnedEvents = [], hiddenEvents = [], eventsDone = {}, eventTypes } = settings;
    if (from !== to) {
      const type = eventTypes?.[from];
      if (type) settings.eventTypes = { ...eventTypes, [to]: type };
      if (hiddenEvents.includes(`series:${from}`)) settings.hiddenEvents = [...hiddenEvents, `series:${to}`];
    }
    const now = eventsOf(this, to).sort((one, other) => compareKeys(one.date, other.date));
    const tied = new Set([
      ...this.data.tasks.map(({ eventId }) => eventId ?? ''),
      ...eventsInNotes(this.data),
      ...(this.data.threads ?? []).map(({ id }) => id),
      ...pinnedEvents,
      ...hiddenEvents,
      ...Object.keys(eventsDone),
      ...eventsWithBegunComment(),
    ]);
    for (const id of tied) {
      // What is tied to an event as a whole stays tied to it, whichever days the event is on.
      if (id.includes('::') ? recordById(this.data.events, id) : eventById(this.data, id)) continue;
      const planned = dayOfEventId(id, from);
      const day = planned && dayAfter(planned);
      if (planned && !day) continue;
      const sameDay =
        day &&
        (eventById(this.data, seriesCopyId(to, day)) ||
          now.find((event) => dayOfEventId(event.id, to) === day) ||
          now.find(({ date }) => date === day));
      // An event that repeats now goes on with the first one of its series, and one that has moved to another calendar
      // goes on there.
      const isFirst = calendarEventId({ id }) === from && (now[0]?.seriesId === to || from !== to);
      const next = sameDay || (isFirst && now[0]) || (day && copyNear(this, to, day));
      if (next) this.succeedEvent(id, next.id);
    }
    this.followLinkedEvents();
  },
};

/** The events with the id that an event or a series has in its calendar. */
function eventsOf({ data: { events } }: PlanStore, id: string): CalendarEvent[] {
  return events.filter((event) => event.seriesId === id || calendarEventId(event) === id);
}

/** The event of a series in the plan's own calendar that is nearest to a day, and at most a week away. */
function copyNear({ data: { events } }: PlanStore, seriesId: string, day: DayKey): CalendarEvent | undefined {
  const distance = ({ date }: CalendarEvent) => Math.abs(daysBetween(day, date));
  // Other calendars don't count: the plan holds only some weeks of them, so the nearest event may be far from the one
  // meant.
  const near = events.filter(
    (event) => event.seriesId === seriesId && isLocalCalendarId(event.sourceId) && distance(event) <= 7,
  );
  return near.sort((a, b) => distance(a) - distance(b))[0];
}
