import { minutesOf } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import {
  calendarEventId,
  isBusyEvent,
  isEventHidden,
  isEventPinned,
} from '#plan/calendar/calendar-events.ts';
import { hoursText, isRest } from '#plan/calendar/event-hours.ts';
import { eventTaskProgress, eventTasks, followsEventTime } from '#plan/calendar/event-tasks.ts';
import type { GridPlacement } from '#plan/calendar/overlaps.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';
import { bindEventBoxDrag } from './drag-event.ts';
import { bindTaskThroughEvent } from './drag-items.ts';
import { gridBox, pinMark } from './grid-box.ts';
import { eventItemColor, eventTip } from './grid-events.ts';
import { clampToGrid, leastItemMinutes } from './grid-geometry.ts';
import type { TimeGridContext } from './time-grid-context.ts';

/** How many tasks of an event are done. The day is only redrawn when this changes. */
function progressOf({ data }: PlanStore, { id }: CalendarEvent): ReturnType<typeof eventTaskProgress> {
  return computed(() => eventTaskProgress(data, id));
}

/**
 * The checkbox of an event. It completes the only task that follows the event's time, or shows how many of several
 * tasks are done.
 */
function eventCheck(
  { store }: TimeGridContext,
  event: CalendarEvent,
  open: () => void,
): HTMLButtonElement | undefined {
  const { total, done, all } = progressOf(store, event);
  const isMarked = total === 0 && store.isEventDone(event.id);
  if (total === 0 && !isMarked) return undefined;
  const isDone = all || isMarked;
  const press = () => {
    const [task, ...others] = eventTasks(store.data, event.id).filter(followsEventTime);
    if (others.length > 0) {
      open();
      return;
    }
    if (task) setTaskDone(store, task.id, !isDone);
    else store.batch('Marked the event not done', () => store.setEventDone(event.id, false));
    drawNow();
  };
  const says =
    total > 1 ? `${done} of ${total} tasks done` : isDone ? 'Done — press to undo' : 'Mark its task done';
  const check = makeButton('tg-check', press, isDone ? '✓' : total > 1 && `${done}/${total}`);
  check.title = check.ariaLabel = says;
  check.addEventListener('pointerdown', (press) => press.stopPropagation());
  return check;
}

/** The box of an event. Undefined if it is outside the shown hours. */
export function renderEventBox(
  context: TimeGridContext,
  event: CalendarEvent,
  placement: GridPlacement,
): HTMLElement | undefined {
  const { store, writable } = context;
  const { data } = store;
  if (!event.start || !event.end) return undefined;
  const from = minutesOf(event.start);
  const to = Math.max(from + leastItemMinutes, minutesOf(event.end));
  if (from >= context.endHour * 60 || to <= context.startHour * 60) return undefined;

  const isMine = writable.has(event.sourceId);
  const isPinned = isEventPinned(data, event);
  const { total, all } = progressOf(store, event);
  const open = () => {
    openScreen('openEventPopover', store, event, { el: box.element });
  };
  const tip = [
    eventTip(data, event),
    event.free && 'marked free',
    isMine && 'drag to move, drag the edge to resize',
  ];
  const box = gridBox(context, [clampToGrid(context, from), clampToGrid(context, to)], placement, {
    // The morning of a night is named without its day, so that it keeps the focus when it moves to another one.
    record: isRest(event) ? `event:${calendarEventId(event)}::rest` : `event:${event.id}`,
    classes: [
      'tg-event',
      !isBusyEvent(data, event) && 'is-free',
      isMine && 'is-mine',
      isRest(event) && !event.lateEnd && 'is-rest',
      isEventHidden(data, event) && 'is-hidden-ev',
      isPinned && 'is-starred',
      total > 0 && 'has-tasks',
      (total > 0 ? all : store.isEventDone(event.id)) && 'is-done',
    ],
    color: eventItemColor(data, event) ?? 'var(--ink-faint)',
    title: event.title,
    marks: isPinned && pinMark(),
    time: hoursText(event),
    tip: tip.filter(Boolean).join(' · '),
    tick: eventCheck(context, event, open),
    resizes: isMine,
    open,
  });
  box.element.dataset.event = event.id;
  const [task, ...others] = computed(() =>
    eventTasks(data, event.id).filter((each) => each.status === 'open' && followsEventTime(each)),
  );
  if (isMine) bindEventBoxDrag(context, box, event);
  else if (task && others.length === 0) bindTaskThroughEvent(context, box, event, task);
  return box.element;
}
