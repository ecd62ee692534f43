import { moveEvent } from '#calendar/events/move-event.ts';
import { daysBetween, minutesOf } from '#foundation/dates.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { eventById } from '#plan/calendar/calendar-events.ts';
import { changedEvent, hoursText } from '#plan/calendar/event-hours.ts';
import { eventMinutes } from '#plan/calendar/event-timing.ts';
import { timeAfterChange } from '#plan/calendar/moved-event-times.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { bindGridDrag } from './drag-box.ts';
import type { GridBox } from './grid-box.ts';
import { dayMinutes, leastItemMinutes } from './grid-geometry.ts';
import type { TimeGridContext } from './time-grid-context.ts';

/** Lets an event be moved and resized on the grid. Dropping it on a list creates a task from it. */
export function bindEventBoxDrag(context: TimeGridContext, box: GridBox, event: CalendarEvent): void {
  const { store } = context;
  // The box may only show what is left of an event that began on an earlier day.
  const whole = () => eventById(store.data, event.id) ?? event;
  bindGridDrag(context, box, {
    startMin: minutesOf(event.start ?? ''),
    lengthMin: eventMinutes(event) ?? leastItemMinutes,
    preview: (change) => {
      const time = timeAfterChange(whole(), event, change);
      const daysAhead = daysBetween(change.day ?? event.date, time.date);
      return {
        from: daysAhead * dayMinutes + minutesOf(time.start ?? ''),
        says: hoursText(changedEvent(whole(), time)),
      };
    },
    commit: (change) => moveEvent(store, whole(), timeAfterChange(whole(), event, change)),
    dropOff: {
      on: '[data-event-drop]',
      drop: ({ dataset }) => {
        const listId = dataset.eventDrop?.replace(/^list:/, '') ?? '';
        const make = () => store.taskFromEvent(event.id, { listId });
        if (store.batch('Made a task from the event', make)) {
          undoToast(store, `Made a task from “${whole().title}”`);
        }
      },
    },
  });
}
