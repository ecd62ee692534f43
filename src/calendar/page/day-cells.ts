import './day-cells.css';
import { calendarCursorDay, showOnCalendar } from '#calendar/calendar-state.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { clockText, dayNameShort, dayNumber, dayTitle, shortDateLabel, todayKey } from '#foundation/dates.ts';
import { answer } from '#foundation/reads.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { kept } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { type AgendaItem, dayAgendaItems } from '#plan/calendar/day-agenda.ts';
import type { CreateKind } from '#shell/openers.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { offeredCalendars } from '#tasks/capture/event-calendars.ts';
import { moveCalendarItemToDay } from './move-to-day.ts';
import { openAgendaItem } from './open-item.ts';
import { monthDaysShown, weekDaysShown } from './shown-days.ts';
import { pageHeight } from './window-height.ts';

/** What a day's cell is drawn from. */
interface CellFacts {
  readonly day: DayKey;
  readonly isToday: boolean;
  /** It belongs to the month before or after. */
  readonly isOutside: boolean;
  readonly chips: readonly AgendaItem[];
  /** The tasks without a time, which share one chip. */
  readonly untimed: readonly AgendaItem[];
  /** How many things the cell has no room for. */
  readonly more: number;
}

// What stands over the cells of a month, what a cell keeps for its number, and the height of a chip, in pixels.
const aboveCells = 142;
const dayNumberHeight = 30;
const chipHeight = 19;
const weeksOfMonth = 6;

/** How many things a cell of the month has room for. */
function monthCellRoom(): number {
  if (isPhoneWidth()) return Number.POSITIVE_INFINITY;
  const cellHeight = (pageHeight() - aboveCells) / weeksOfMonth;
  return Math.max(1, Math.floor((cellHeight - dayNumberHeight) / chipHeight));
}

// What gives way first where there is no room for all: what comes back every day says least about this one.
const weights = { event: 2, task: 1, habit: 0 };
const weightOf = ({ kind, at }: AgendaItem) => weights[kind] + (at ? 0.5 : 0);

/** The weightiest things, in the order of the day. */
function weightiest(items: readonly AgendaItem[], count: number): AgendaItem[] {
  const chosen = new Set(items.toSorted((a, b) => weightOf(b) - weightOf(a)).slice(0, count));
  return items.filter((item) => chosen.has(item));
}

/** Shares the room of a cell between chips, the chip for all tasks without a time, and what leads to the rest. */
export function fitInCell(
  items: readonly AgendaItem[],
  room: number,
): Pick<CellFacts, 'chips' | 'untimed' | 'more'> {
  const untimed = items.filter(({ kind, at }) => kind === 'task' && !at);
  const others = items.filter((item) => !untimed.includes(item));
  const forOthers = room - (untimed.length > 0 ? 1 : 0);
  if (others.length <= forOthers) return { chips: others, untimed, more: 0 };
  const chips = weightiest(others, Math.max(0, forOthers - 1));
  return { chips, untimed, more: others.length - chips.length };
}

function openDay(day: DayKey, rerender: () => void): void {
  showOnCalendar({ cursor: day, view: 'day' });
  rerender();
}

function cellChip(store: PlanStore, item: AgendaItem, rerender: () => void): HTMLElement {
  const { kind, id, title, at, colour, done, missed, hidden, movable } = item;
  const time = clockText(at);
  const marks = {
    'is-all-day': kind === 'event' && !at,
    'is-done': done,
    'is-missed': missed,
    'is-hidden-ev': hidden,
  };
  const on = Object.entries(marks).flatMap(([name, isOn]) => (isOn ? name : []));
  const chip = buildElement(
    'button',
    {
      class: ['cal-chip', `is-${kind}`, ...on].join(' '),
      type: 'button',
      title: time ? `${time} · ${title}` : title,
      style: { '--item': colour },
      onClick: () => openAgendaItem(store, item, chip, rerender),
    },
    time && makeSpan('cal-chip-time', time),
    makeSpan('cal-chip-title', title),
  );
  return movable ? makeDraggable(chip, id, kind) : chip;
}

/** Begins something new for a whole day, beside the pointer. */
function createOnDay(store: PlanStore, day: DayKey, event: MouseEvent, rerender: () => void): void {
  const kinds: CreateKind[] = offeredCalendars(store.data).length > 0 ? ['event', 'task'] : ['task'];
  openScreen('openNew', store, {
    kind: kinds[0] ?? 'task',
    order: kinds,
    slot: { date: day, allDay: true },
    anchor: { x: event.clientX, y: event.clientY },
    rerender,
    toast() {},
  });
}

function drawDayCell(store: PlanStore, facts: CellFacts, rerender: () => void): HTMLElement {
  const { day, isToday, isOutside, chips, untimed, more } = facts;
  const open = () => openDay(day, rerender);
  const toDay = `Open ${dayTitle(day)}`;
  const number = dayNumber(day);
  const cell = makeDiv(
    ['cal-cell', isToday && 'is-today', isOutside && 'is-outside'].filter(Boolean).join(' '),
    buildElement(
      'button',
      { class: 'cal-day', type: 'button', title: toDay, 'aria-label': toDay, onClick: open },
      makeSpan('cal-day-number', number === 1 ? shortDateLabel(day) : number),
    ),
    chips.map((item) => cellChip(store, item, rerender)),
    untimed.length > 0 &&
      makeButton('cal-more', open, `${untimed.length} ${untimed.length === 1 ? 'task' : 'tasks'}`),
    more > 0 &&
      buildElement(
        'button',
        { class: 'cal-more', type: 'button', title: toDay, onClick: open },
        `+${more} more`,
      ),
  );
  cell.dataset.date = day;
  cell.addEventListener('click', (event) => {
    if (event.target !== cell) return;
    if (isPhoneWidth()) open();
    else createOnDay(store, day, event, rerender);
  });
  bindDropTarget(cell, {
    kind: ['task', 'event'],
    drop: (item) => moveCalendarItemToDay(store, item, day, rerender),
  });
  return cell;
}

const renderDayCell = kept((_store, { day }) => day, drawDayCell);

/** Days as cells that hold their things: those of a month, or those of a week one below the other on a phone. */
export function renderDayCells(store: PlanStore, shape: 'month' | 'week', rerender: () => void): HTMLElement {
  const { data } = store;
  const cursor = calendarCursorDay();
  const days = shape === 'month' ? monthDaysShown(data, cursor) : weekDaysShown(data, cursor);
  const today = todayKey();
  const facts = answer(() => {
    const room = shape === 'month' ? monthCellRoom() : Number.POSITIVE_INFINITY;
    return days.map((day) => ({
      day,
      isToday: day === today,
      isOutside: shape === 'month' && day.slice(0, 7) !== cursor.slice(0, 7),
      ...fitInCell(dayAgendaItems(data, day), room),
    }));
  });
  const columns = days.length % 7 === 0 ? 7 : 5;
  return buildElement(
    'div',
    { class: `cal-cells is-${shape}`, style: { '--columns': columns } },
    makeDiv(
      'cal-cell-heads',
      days.slice(0, columns).map((day) => makeDiv('cal-cell-head', dayNameShort(day))),
    ),
    makeDiv(
      'cal-cell-grid',
      facts.map((each) => renderDayCell(store, each, rerender)),
    ),
  );
}
