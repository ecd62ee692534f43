import './recurring-events.css';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { Calendars, SavedEvent } from '#cloud/google/event-calendar.ts';
import { readSeries, type SeriesTarget, writeSeries } from '#cloud/google/whole-series.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { type GoogleEvent, newGoogleEventId } from '#plan/calendar/google-event.ts';
import {
  carriedTimes,
  type EventTime,
  isShownInPart,
  timesAsTold,
} from '#plan/calendar/moved-event-times.ts';
import { type MovedSeries, movedEvent } from '#plan/calendar/moved-series.ts';
import { changeSeries, linesBefore, type SeriesChange } from '#plan/calendar/series-changes.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';

/** Options for saving a series. */
export interface SeriesWrite extends Partial<Omit<SeriesTarget, 'occurrenceId'>> {
  /** The new recurrence lines, if the repetition was changed. Empty for an event that no longer repeats. */
  rule?: string[] | undefined;
  /** The client for the calendar. Without it, the usual one is used. */
  client?: Calendars | undefined;
}

/** Asks which events of a series to change or delete. Null if the person cancels. */
export async function askRecurringScope(
  change: 'edit' | 'delete',
  offerThis = true,
): Promise<SeriesScope | null> {
  const choices: readonly (readonly [SeriesScope, string])[] = [
    ['this', 'This event'],
    ['following', 'This and following events'],
    ['all', 'All events'],
  ];
  const offered = offerThis ? choices : choices.slice(1);
  let scope = offered[0]?.[0] ?? null;
  const options = offered.map(([value, label]) =>
    buildElement(
      'label',
      { class: 'scope-option' },
      buildElement('input', {
        type: 'radio',
        name: 'recurring-scope',
        checked: value === scope,
        onChange: () => {
          scope = value;
        },
      }),
      label,
    ),
  );
  const isSure = await askChoice(
    change === 'edit' ? 'Edit recurring event' : 'Delete recurring event',
    buildElement(
      'div',
      { class: 'scope-options', role: 'radiogroup', 'aria-label': 'Which events' },
      options,
    ),
    [
      { label: 'Cancel', value: false },
      { label: 'OK', value: true, isDefault: true },
    ],
  );
  return isSure ? scope : null;
}

/** Changes several events of a series as one of them was changed, and returns what has become of them. */
async function saveSeries(
  calendarId: string,
  { occurrence, scope, changes }: Pick<SeriesChange, 'scope' | 'changes'> & { occurrence: SavedEvent },
  { rule, client = googleClient(), toCalendar = calendarId, notify = false, newId, onNoted }: SeriesWrite,
): Promise<MovedSeries> {
  const series = await readSeries(client, calendarId, occurrence, toCalendar);
  const goesTo = toCalendar === calendarId ? undefined : isLocalCalendarId(toCalendar) ? 'own' : 'other';
  const changed = changeSeries(series, { occurrence, scope, changes, rule, goesTo });
  const target = {
    occurrenceId: occurrence.id,
    toCalendar,
    notify,
    newId: newId ?? newGoogleEventId(),
    onNoted,
  };
  const to = await writeSeries(client, calendarId, series, changed, target);
  return { from: series.event.id, to, dayAfter: changed.dayAfter, taken: changed.taken };
}

/** Changes an event of a series and all following ones, which become a series of their own. */
export function saveFollowing(
  calendarId: string,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  how: SeriesWrite,
): Promise<MovedSeries> {
  return saveSeries(calendarId, { occurrence, scope: 'following', changes }, how);
}

/** Changes all events of a series. */
export function saveWholeSeries(
  calendarId: string,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  how: SeriesWrite,
): Promise<MovedSeries> {
  return saveSeries(calendarId, { occurrence, scope: 'all', changes }, how);
}

/** Moves an event, alone or together with others of its series. */
export async function moveRecurringEvent(
  event: CalendarEvent,
  scope: SeriesScope,
  time: EventTime,
  way: SeriesWrite = {},
): Promise<MovedSeries | undefined> {
  const { client = googleClient() } = way;
  const { sourceId } = event;
  const eventId = calendarEventId(event);
  const isPart = isLocalCalendarId(sourceId) ? eventId !== event.id : isShownInPart(event);
  if (scope === 'this' && !isPart) {
    const { date, start = null, end = null } = time;
    await client.updateEvent(sourceId, eventId, { date, start, end });
    return undefined;
  }
  const occurrence = await client.getEvent(sourceId, eventId);
  const changes = isPart ? carriedTimes(occurrence, event, time) : timesAsTold(time);
  if (scope !== 'this') return saveSeries(sourceId, { occurrence, scope, changes }, way);
  const { id } = await client.saveRaw(sourceId, eventId, changes);
  return movedEvent(eventId, id, [event.date, time.date]);
}

/** Deletes an event of a series and all following ones. */
export async function deleteFollowing(
  calendarId: string,
  occurrence: SavedEvent,
  notify: boolean,
  client: Calendars = googleClient(),
): Promise<void> {
  const series = await client.getEvent(calendarId, occurrence.recurringEventId ?? occurrence.id);
  const recurrence = linesBefore(series, occurrence);
  if (recurrence) await client.saveRaw(calendarId, series.id, { recurrence }, { notify });
  else await client.deleteEventNotify(calendarId, series.id, notify);
}
