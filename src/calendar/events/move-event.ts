import { showCalendarProblem } from '#calendar/calendar-problem.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { answeredCalendars, newSeriesId } from '#cloud/google/resumable-changes.ts';
import {
  isForgotten,
  isMeantBy,
  noteUnsentEvent,
  settleUnsentEvent,
  type UnsentEvent,
} from '#cloud/google/unsent-events.ts';
import { withLock } from '#cloud/named-locks.ts';
import { addDays, daysBetween } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { googleErrorText, PlanLeftError } from '#plan/calendar/google-access.ts';
import { type EventTime, timeOfEvent } from '#plan/calendar/moved-event-times.ts';
import type { MovedSeries } from '#plan/calendar/moved-series.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import { pillarOfEvent } from '#plan/changes/activity.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { afterWrite } from './calendar-sync.ts';
import { sendWaitingDeletion } from './delete-event.ts';
import { askRecurringScope, moveRecurringEvent, type SeriesWrite } from './recurring-events.ts';

/** Saves the new time of an event in its calendar. For a series, returns which events replaced which. */
async function writeTime(
  store: PlanStore,
  event: CalendarEvent,
  scope: SeriesScope,
  time: EventTime,
  way?: SeriesWrite,
): Promise<MovedSeries | undefined> {
  const { id, sourceId, title, date: from } = event;
  const pillarId = pillarOfEvent(store.data, event);
  const moved = await moveRecurringEvent(event, scope, time, way);
  if (moved && isLocalCalendarId(sourceId)) store.succeedSeries(moved);
  if (time.date !== from && moved?.taken === undefined) {
    store.noteEvent('moved', { id, sourceId, title, pillarId, from, to: time.date });
  }
  return moved;
}

/**
 * Shows an event at its new time before its calendar knows about it. For an all-day event, all of its days are moved.
 */
function showMoved(store: PlanStore, event: CalendarEvent, time: EventTime): void {
  if (!event.allDay) {
    store.showEventAt(event.id, time);
    return;
  }
  const days = daysBetween(event.date, time.date);
  for (const { id, date } of store.data.events.filter(isMeantBy({ event, scope: 'this' }))) {
    store.showEventAt(id, { date: addDays(date, days), start: null, end: null });
  }
}

/**
 * Sends a move to an outside calendar, or continues one that was interrupted. If it is refused, the plan shows the old
 * time again.
 */
export async function sendMove(
  store: PlanStore,
  unsent: UnsentEvent,
  time: EventTime,
): Promise<MovedSeries | undefined> {
  const { event, scope } = unsent;
  const way = { client: answeredCalendars(googleClient(), unsent), newId: newSeriesId(unsent) };
  // Moves of the same series run one after the other, so that a second move is based on the result of the first.
  const turn = `orvane.event.${event.seriesId ?? calendarEventId(event)}`;
  try {
    const moved = await withLock(turn, async () => {
      if (scope !== 'this') await sendWaitingDeletion();
      return writeTime(store, event, scope, time, way);
    });
    settleUnsentEvent(unsent, true);
    return moved;
  } catch (error) {
    const hasLeft = isForgotten(unsent);
    settleUnsentEvent(unsent, false);
    if (hasLeft) throw new PlanLeftError();
    const shown = recordById(store.data.events, event.id);
    // The old time is restored here, because the calendar may not be reachable. If the event was moved again in the
    // meantime, it stays there.
    if (shown?.date === time.date && shown.start === time.start) {
      showMoved(store, { ...event, date: time.date }, timeOfEvent(event));
    }
    throw error;
  }
}

/** Moves an event of an outside calendar. The plan shows the new time at once. */
function moveElsewhere(
  store: PlanStore,
  event: CalendarEvent,
  scope: SeriesScope,
  time: EventTime,
): Promise<MovedSeries | undefined> {
  const parts = store.data.events.filter(isMeantBy({ event, scope: 'this' }));
  const [firstDay = event.date] = parts.map(({ date }) => date).sort();
  const unsent = noteUnsentEvent({ event, firstDay, scope, time });
  showMoved(store, event, time);
  return sendMove(store, unsent, time);
}

/** Syncs after a move, and shows why it was refused, if it was. */
export async function endMove(
  store: PlanStore,
  calendarId: string,
  moving: Promise<MovedSeries | undefined>,
  tell = showCalendarProblem,
): Promise<void> {
  let moved: MovedSeries | undefined;
  try {
    moved = await moving;
  } catch (error) {
    if (error instanceof PlanLeftError) return;
    tell(googleErrorText(error));
  }
  await afterWrite(store, calendarId, moved);
}

/**
 * Moves an event to another time, in the plan at once and then in its calendar. For a repeating event, it first asks
 * which ones to move.
 */
export async function moveEvent(
  store: PlanStore,
  event: CalendarEvent,
  { date, start = null, end = null }: EventTime,
): Promise<void> {
  const { sourceId, seriesId } = event;
  const time = { date, start, end };
  const from = timeOfEvent(event);
  if (date === from.date && start === from.start && end === from.end) return;
  const scope = seriesId ? await askRecurringScope('edit') : 'this';
  if (!scope) return;
  const before = { ...event };
  if (!isLocalCalendarId(sourceId)) {
    return endMove(store, sourceId, moveElsewhere(store, before, scope, time));
  }
  if (scope === 'this') store.keepLocalCopy(event.id);
  // Only a move in the plan's own calendar can be undone, because undo doesn't change other calendars.
  const write = () => writeTime(store, before, scope, time);
  return endMove(store, sourceId, store.batchInTurn('Moved the event', write));
}
