import { showCalendarProblem } from '#calendar/calendar-problem.ts';
import { afterWrite } from '#calendar/events/calendar-sync.ts';
import { askRecurringScope, type EventTime, moveRecurringEvent } from '#calendar/events/recurring-events.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { clockOf, minutesOf } from '#foundation/dates.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { eventMinutes } from '#plan/calendar/event-timing.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { type BoxChange, bindGridDrag } from './drag-box.ts';
import type { GridBox } from './grid-box.ts';
import { lastMinute, leastItemMinutes } from './grid-geometry.ts';
import type { TimeGridContext } from './time-grid-context.ts';

/** Takes an event to another time: in the plan at once, then in its calendar. */
async function moveEvent(
  { store, rerender }: TimeGridContext,
  event: CalendarEvent,
  { start, length, day = event.date }: BoxChange,
): Promise<void> {
  const { id, sourceId, seriesId } = event;
  const scope = seriesId ? await askRecurringScope('edit') : 'this';
  if (!scope) return;
  const time = { date: day, start: clockOf(start), end: clockOf(Math.min(lastMinute, start + length)) };
  const write = () => {
    store.patchEvent(id, time);
    return scope === 'this'
      ? googleClient().updateEvent(sourceId, id, time)
      : moveRecurringEvent(sourceId, id, scope, time satisfies EventTime);
  };
  // Only of the own calendar can the plan alone take a move back.
  const isStep = scope === 'this' && isLocalCalendarId(sourceId);
  const writing = isStep ? store.batch('Moved the event', write) : write();
  rerender();
  const problem = await writing.then(
    () => undefined,
    (error: unknown) => (error instanceof Error ? error.message : String(error)),
  );
  await afterWrite(store, rerender, sourceId);
  if (problem !== undefined) showCalendarProblem(problem);
}

/** Lets an event be moved about the grid and made longer, and a task be made of it on a list. */
export function bindEventBoxDrag(context: TimeGridContext, box: GridBox, event: CalendarEvent): void {
  const { store, rerender } = context;
  bindGridDrag(context, box, {
    startMin: minutesOf(event.start ?? ''),
    lengthMin: eventMinutes(event) ?? leastItemMinutes,
    commit: (change) => moveEvent(context, event, change),
    dropOff: ({ dataset }) => {
      const listId = dataset.eventDrop?.replace(/^list:/, '') ?? '';
      const task = store.batch('Made a task from the event', () => store.taskFromEvent(event.id, { listId }));
      rerender();
      if (task) undoToast(store, `Made a task from “${event.title}”`, rerender);
    },
  });
}
