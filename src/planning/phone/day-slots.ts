import './day-slots.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockText, isToday, minutesNow, minutesOf, padClock } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { eventsOnDate, isAboveHours, isBusyTimed } from '#plan/calendar/calendar-events.ts';
import { windowEndMinutes, zonesForDay } from '#plan/calendar/zones.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { shownInPlanner } from '#plan/planning/planner-prefs.ts';
import { changePlanningSteps, planningSteps } from '#planning/planner-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type Placeable, placeableChip } from './placeable.ts';

const slotMinutes = 30;
const [firstMinute, lastMinute] = [6 * 60, 23 * 60];

/**
 * The half hours of a day that haven't passed, as minutes after midnight. Those of the last hour only follow when no
 * others are left.
 */
function slotsOf(day: DayKey): number[] {
  const now = minutesNow();
  const first = isToday(day) ? Math.max(firstMinute, now - (now % slotMinutes)) : firstMinute;
  const count = ((first < lastMinute ? lastMinute : 24 * 60) - first) / slotMinutes;
  return Array.from({ length: count }, (_, at) => first + at * slotMinutes);
}

/** An event, with the minutes from and to which it takes place on a day. */
interface EventOfDay {
  readonly event: CalendarEvent;
  readonly from: number;
  readonly to: number;
}

/**
 * The timed events of a day, from the calendars that the planner shows. One that lasts a day or longer only counts when
 * it begins.
 */
function timedEvents(plan: PlanDocument, day: DayKey): EventOfDay[] {
  return eventsOnDate(plan, day)
    .filter(shownInPlanner(plan))
    .filter((event) => !event.allDay && event.start)
    .map((event) => {
      const from = minutesOf(event.start ?? '');
      const end = isAboveHours(plan, event) ? 0 : minutesOf(event.end ?? '');
      return { event, from, to: Math.max(from + 1, end) };
    });
}

function say(store: PlanStore, text: string): void {
  changePlanningSteps({ pick: undefined });
  undoToast(store, text);
}

/**
 * Gives a time to the picked task or habit. Habits have ids that begin with "h:". A task that was done elsewhere since
 * it was picked gets none.
 */
function place(store: PlanStore, day: DayKey, pickId: string, minute: number): void {
  if (!pickId.startsWith('h:') && recordById(store.data.tasks, pickId)?.status !== 'open') {
    changePlanningSteps({ pick: undefined });
    return;
  }
  const time = padClock(minute);
  store.batch('Put on the calendar', () => {
    if (pickId.startsWith('h:')) store.setHabitPlanTime(pickId.slice(2), day, time);
    else store.scheduleTask(pickId, day, time);
  });
  say(store, `At ${clockText(time)}`);
}

/** An event. A task that is dropped on it is linked to it. */
function eventLabel(store: PlanStore, { id, title }: CalendarEvent): HTMLElement {
  const label = makeSpan('slot-event one-line', title);
  bindDropTarget(label, {
    kind: 'task',
    drop: ({ id: taskId }) => {
      const says = `Linked to ${title}`;
      store.batch(says, () => store.linkTaskToEvent(taskId, id));
      say(store, says);
    },
  });
  return label;
}

/**
 * The half hours of a day with their events, tasks and habits. A press or a drop on one gives that time to the task or
 * habit.
 */
export function renderDaySlots(store: PlanStore, day: DayKey, placed: readonly Placeable[]): HTMLElement {
  const { data } = store;
  const { pick } = planningSteps.value;
  const slots = slotsOf(day);
  const events = timedEvents(data, day);
  const busy = events.filter(({ event }) => isBusyTimed(data, event));
  const zones = zonesForDay(data, day).map(({ block, start, end }) => ({
    name: block.name || 'Dedicated zone',
    from: minutesOf(start),
    to: windowEndMinutes(start, end),
  }));

  const [earliest = firstMinute] = slots;
  const latest = slots.at(-1) ?? earliest;
  const inOrder = [...placed].sort((a, b) => minutesOf(a.time) - minutesOf(b.time));
  /**
   * The minute at which an item is shown. An item outside the shown hours is shown in the first or last half hour, so
   * that it can still be moved.
   */
  const placeOf = ({ time }: Placeable) => Math.min(Math.max(minutesOf(time), earliest), latest);

  const drawSlot = (from: number) => {
    const to = from + slotMinutes;
    const isHere = (minute: number) => minute >= from && minute < to;
    const isAround = (item: { from: number; to: number }) => item.from < to && item.to > from;
    // What has begun before is named in the first half hour.
    const isNamed = (item: { from: number; to: number }) =>
      isAround(item) && (item.from >= from || from === slots[0]);
    const isHalf = from % 60 !== 0;
    const clock = clockText(padClock(from));
    const timeText = isHalf ? '' : clock;
    const putHere = () => {
      if (!pick) return;
      place(store, day, pick, from);
      // After this, the time isn't a button any more. The focus moves to the item that was placed there.
      drawNow();
      document.querySelector<HTMLElement>(`.placeable[value="${CSS.escape(pick)}"]`)?.focus();
    };
    const time = pick ? makeButton('slot-time', putHere, timeText) : makeSpan('slot-time', timeText);
    if (pick) time.ariaLabel = `At ${clock}`;

    const slot = buildElement(
      'li',
      {
        class: [
          'slot',
          pick && 'is-target',
          [...zones, ...busy].some(isAround) && 'in-block',
          isHalf && 'is-half',
        ]
          .filter(Boolean)
          .join(' '),
        // A press anywhere in the half hour counts, except on other buttons.
        onClick: ({ target }) => {
          if (target instanceof Element && !target.closest('button')) putHere();
        },
      },
      time,
      makeDiv(
        'slot-items',
        zones.filter(isNamed).map(({ name }) => makeSpan('slot-zone', name)),
        events.filter(isNamed).map(({ event }) => eventLabel(store, event)),
        inOrder.filter((item) => isHere(placeOf(item))).map((item) => placeableChip(item)),
      ),
    );
    bindDropTarget(slot, { kind: 'task', drop: ({ id }) => place(store, day, id, from) });
    return slot;
  };
  return buildElement('ol', { class: 'day-slots' }, slots.map(drawSlot));
}
