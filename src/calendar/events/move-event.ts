import { showCalendarProblem } from '#calendar/calendar-problem.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { EventTime } from '#plan/calendar/carried-event.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import { pillarOfEvent } from '#plan/changes/activity.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { MovedSeries } from '#store/operations/calendar/event-successors.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { afterWrite } from './calendar-sync.ts';
import { askRecurringScope, moveRecurringEvent, type SeriesScope } from './recurring-events.ts';

/** Writes the new time of an event into the plan and into its calendar. Tells what took the place of its series. */
async function writeTime(
  store: PlanStore,
  event: CalendarEvent,
  scope: SeriesScope,
  { date, start = null, end = null }: EventTime,
): Promise<MovedSeries | undefined> {
  const { id, sourceId, title, date: from, allDay } = event;
  const pillarId = pillarOfEvent(store.data, event);
  const before = { ...event };
  // The own calendar shows a change at once, and notes what was changed. Of an event that lasts several days elsewhere,
  // the others have to move too.
  const isShownLater = isLocalCalendarId(sourceId) || allDay;
  const changed =
    scope === 'this' ? undefined : store.changedCopies(event.seriesId).filter((other) => other.id !== id);
  if (!isShownLater) store.showEventAt(id, { date, start, end });
  const moved = await moveRecurringEvent(before, scope, { date, start, end }).catch((error: unknown) => {
    // Nobody may be able to ask its calendar when it really is.
    if (!isShownLater) store.showEventAt(id, before);
    throw error;
  });
  if (moved && isLocalCalendarId(sourceId)) store.succeedSeries(moved, changed);
  if (date !== from && moved?.taken === undefined) {
    store.noteEvent('moved', { id, sourceId, title, pillarId, from, to: date });
  }
  return moved;
}

/**
 * Takes an event to another time: in the plan at once, then in its calendar. Of one that repeats it asks which events
 * are meant. Tells whether it was moved.
 */
export async function moveEvent(store: PlanStore, event: CalendarEvent, time: EventTime): Promise<boolean> {
  const { sourceId, seriesId } = event;
  const scope = seriesId ? await askRecurringScope('edit') : 'this';
  if (!scope) return false;
  const write = () => writeTime(store, event, scope, time);
  // Only of the own calendar can the plan alone take a move back.
  const isOwn = isLocalCalendarId(sourceId);
  if (isOwn && scope === 'this') store.keepLocalCopy(event.id);
  const writing = isOwn ? store.batchInTurn('Moved the event', write) : write();
  let problem: string | undefined;
  const moved = await writing.catch((error: unknown) => {
    problem = googleErrorText(error);
    return undefined;
  });
  if (problem !== undefined) showCalendarProblem(problem);
  await afterWrite(store, sourceId, moved);
  return problem === undefined;
}
