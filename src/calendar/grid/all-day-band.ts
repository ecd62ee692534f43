/*
 * Builds the row of untimed items in the time grid. For each shown day it gathers the events that
 * belong above the hours and, where allowed, the untimed tasks, then turns each day into a cell of
 * chips beside a gutter with the fold button. Whether the row is folded is kept in the plan's
 * settings, so all days fold together. Folding leaves out the chips, while the button still sums
 * up what is hidden.
 */
import type { DayKey } from '#foundation/basic-types.ts';
import { longDateLabel } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import { makeButton, makeDiv, makeSign, makeSpan } from '#foundation/ui/element.ts';
import { isAboveHours, isEventPinned } from '#plan/calendar/calendar-events.ts';
import { startText } from '#plan/calendar/event-hours.ts';
import { eventTaskProgress } from '#plan/calendar/event-tasks.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { openScreen } from '#shell/openers.ts';
import { dayTasksChip } from './day-tasks.ts';
import { bindPressToCreate, draftOnDay } from './draw-to-create.ts';
import { bindUntimedDrop } from './drop-on-day.ts';
import { pinMark } from './grid-box.ts';
import { eventItemColor, eventTip, gridEventsOfDay } from './grid-events.ts';
import type { TimeGridContext } from './time-grid-context.ts';
import { taskCountText, untimedTasksOfDay } from './untimed-tasks.ts';

/** The untimed items of a day. */
interface AllDay {
  day: DayKey;
  events: CalendarEvent[];
  tasks: Task[];
}

/**
 * Counts over all shown days together. A kind with no items is left out along with its "&", so two
 * events and no tasks give only the event count.
 */
function summaryOf(days: readonly AllDay[]): string {
  const events = days.flatMap((day) => day.events);
  const tasks = days.flatMap((day) => day.tasks);
  return [
    events.length > 0 && plural(events.length, 'all-day event'),
    tasks.length > 0 && taskCountText(tasks),
  ]
    .filter(Boolean)
    .join(' & ');
}

function eventChip({ store }: TimeGridContext, event: CalendarEvent): HTMLButtonElement {
  const { data } = store;
  const isPinned = isEventPinned(data, event);
  // Either is enough: the event's own done mark, or the progress of its tasks.
  const isDone = store.isEventDone(event.id) || eventTaskProgress(data, event.id).all;
  const chip = makeButton(
    ['tg-chip', isPinned && 'is-starred', isDone && 'is-done'].filter(Boolean).join(' '),
    (press) => {
      // The chip lies inside a cell that may have its own press handling for adding events, so the
      // press must end here.
      press.stopPropagation();
      openScreen('openEventPopover', store, event, { el: chip });
    },
    isPinned && pinMark(),
    makeSpan('one-line', `${startText(event)} ${event.title}`.trim()),
  );
  chip.title = eventTip(data, event);
  chip.dataset.record = `event:${event.id}`;
  chip.style.setProperty('--item', eventItemColor(data, event) ?? 'var(--accent)');
  return chip;
}

function dayCell(
  context: TimeGridContext,
  { day, events, tasks }: AllDay,
  isFolded: boolean,
  isAddable: boolean,
): HTMLElement {
  const { store } = context;
  const cell = makeDiv(
    'tg-allday-cell',
    !isFolded && events.map((event) => eventChip(context, event)),
    !isFolded && tasks.length > 0 && dayTasksChip(store, tasks, day),
    draftOnDay(context, day, true),
  );
  cell.role = 'group';
  cell.ariaLabel = `All day on ${longDateLabel(day)}`;
  // Bound before the early return, so a cell where nothing can be added by pressing still gets its
  // drop handling.
  bindUntimedDrop(store, cell, day);
  if (!isAddable) return cell;
  cell.dataset.date = day;
  cell.classList.add('is-addable');
  cell.title = 'Add an all-day event';
  bindPressToCreate(store, cell, day);
  return cell;
}

/** The row with all-day events and untimed tasks. Undefined if there are none and none can be added. */
export function allDayBand(
  context: TimeGridContext,
  days: readonly DayKey[],
  isAddable: boolean,
): HTMLElement | undefined {
  const { store, withTasks, place, passes } = context;
  const held = days.map((day): AllDay => {
    const events = gridEventsOfDay(context, day).filter((event) => isAboveHours(store.data, event));
    const tasks = isAddable && withTasks ? untimedTasksOfDay(store.data, day, place).filter(passes) : [];
    return { day, events, tasks };
  });
  const isEmpty = held.every(({ events, tasks }) => events.length + tasks.length === 0);
  if (isEmpty && !isAddable) return undefined;
  // An empty row never counts as folded. Its gutter has no button then, so nobody could unfold it.
  const isFolded = !isEmpty && store.data.settings.allDayFolded === true;
  // Only stores the opposite of the state this row was built with; the elements built here stay as
  // they are.
  const fold = () => store.updateSettings({ allDayFolded: !isFolded });
  const toggle = makeButton(
    'tg-fold',
    fold,
    makeSign('', isFolded ? '▸' : '▾'),
    makeSpan('', summaryOf(held)),
  );
  toggle.ariaExpanded = String(!isFolded);
  const [day, ...others] = days;
  const isOneDay = others.length === 0;
  // With several days, folded cells stay as empty columns. A single day needs no column, so its
  // cell is dropped.
  const isCellHidden = isOneDay && isFolded;
  const band = makeDiv(
    isOneDay ? 'tg-allday is-one' : 'tg-allday',
    makeDiv('tg-gutter', !isEmpty && toggle),
    !isCellHidden && held.map((each) => dayCell(context, each, isFolded, isAddable)),
  );
  // The hidden cell would have taken the drops, so the row itself takes them for that day.
  if (day && isCellHidden) bindUntimedDrop(store, band, day);
  return band;
}
