import { showCalendarProblem } from '#calendar/calendar-problem.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { pillarOfEvent } from '#plan/changes/activity.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { afterWrite } from './calendar-sync.ts';
import {
  askRecurringScope,
  type EventTime,
  moveRecurringEvent,
  type SeriesScope,
} from './recurring-events.ts';

/** Writes the new time of an event into the plan and into its calendar. */
async function writeTime(
  store: PlanStore,
  event: CalendarEvent,
  scope: SeriesScope,
  { date, start = null, end = null }: EventTime,
): Promise<void> {
  const { id, sourceId, title, date: from } = event;
  const pillarId = pillarOfEvent(store.data, event);
  // The own calendar shows a change at once, and notes what was changed.
  const isOwn = isLocalCalendarId(sourceId);
  if (!isOwn) store.patchEvent(id, { date, start, end });
  const moved = await moveRecurringEvent(sourceId, calendarEventId(event), scope, { date, start, end });
  if (moved) store.succeedSeries(moved);
  if (isOwn && date !== from) store.noteEvent('moved', { id, sourceId, title, pillarId, from, to: date });
}

/**
 * Takes an event to another time: in the plan at once, then in its calendar. Of one that repeats it asks which events
 * are meant. Tells whether it was moved.
 */
export async function moveEvent(
  store: PlanStore,
  event: CalendarEvent,
  time: EventTime,
  rerender: () => void,
): Promise<boolean> {
  const { sourceId, seriesId } = event;
  const scope = seriesId ? await askRecurringScope('edit') : 'this';
  if (!scope) return false;
  const write = () => writeTime(store, event, scope, time);
  // Only of the own calendar can the plan alone take a move back.
  const isOwn = isLocalCalendarId(sourceId);
  const writing = isOwn ? store.batchInTurn('Moved the event', write) : write();
  if (!isOwn) rerender();
  const problem = await writing.then(
    () => undefined,
    (error: unknown) => (error instanceof Error ? error.message : String(error)),
  );
  await afterWrite(store, rerender, sourceId);
  if (problem !== undefined) showCalendarProblem(problem);
  return problem === undefined;
}
