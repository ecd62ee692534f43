import { explainFixedEvent } from '#calendar/events/can-change.ts';
import { moveCalendarItemToDay } from '#calendar/events/move-to-day.ts';
import { dayTasksChip } from '#calendar/grid/day-tasks.ts';
import { bindPressToCreate } from '#calendar/grid/draw-to-create.ts';
import { untimedTasksOfDay } from '#calendar/grid/untimed-tasks.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, dayNumber, longDateLabel, monthName } from '#foundation/dates.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { memo, part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { type AgendaItem, agendaTime } from '#plan/calendar/day-agenda.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { moveKeys } from './cell-keys.ts';
import type { CellContent, CellItem, HabitShare } from './cell-room.ts';
import { openDayFrom } from './open-day.ts';
import { openAgendaItem } from './open-item.ts';

/** What the cell of a day is drawn from. */
export interface DayCell extends CellContent {
  /** The position of the cell among all cells. */
  readonly place: number;
  readonly day: DayKey;
  readonly isToday: boolean;
  /** Whether the day belongs to the previous or next month. */
  readonly isOutside: boolean;
  /** Whether it is the first cell of its row. */
  readonly isFirst: boolean;
}

const classOf = (...names: readonly (string | false)[]) => names.filter(Boolean).join(' ');

function itemClass({ kind, at, done, missed, hidden, hasBegun, goesOn }: AgendaItem): string {
  return classOf(
    `is-${kind}`,
    kind === 'event' && !at && 'is-all-day',
    done && 'is-done',
    missed && 'is-missed',
    hidden && 'is-hidden-ev',
    hasBegun && 'has-begun',
    goesOn && 'goes-on',
  );
}

function cellChip(store: PlanStore, item: CellItem): HTMLElement {
  const { kind, id, title, colour, done, movable, cells } = item;
  const time = agendaTime(item);
  // The time is shortened to the form 3:15p, because cells are narrow.
  const shortTime = time.replace(/ ([AP])M$/, (_, half: string) => half.toLowerCase());
  const chip = buildElement(
    'button',
    {
      class: classOf('cal-chip', itemClass(item), cells !== undefined && 'is-long'),
      type: 'button',
      title: time ? `${time} · ${title}` : title,
      'aria-label': [time, title, done && 'done'].filter(Boolean).join(' · '),
      style: { '--item': colour, '--cells': cells },
      'aria-keyshortcuts': movable && moveKeys,
      onClick: () => openAgendaItem(store, item, chip),
    },
    time && [makeSpan('cal-chip-time', shortTime), ' '],
    makeSpan('cal-chip-title', title),
  );
  if (kind === 'event' && !movable) explainFixedEvent(chip, item);
  return movable ? makeDraggable(chip, id, kind) : chip;
}

/** A small mark for a habit: open, done, or missed. */
function habitMark(store: PlanStore, item: AgendaItem): HTMLElement {
  const { title, colour, done, missed } = item;
  const says = done ? `${title} · done` : missed ? `${title} · missed` : title;
  const mark = buildElement('button', {
    class: `cal-mark ${itemClass(item)}`,
    type: 'button',
    title: says,
    'aria-label': says,
    style: { '--item': colour },
    onClick: () => openAgendaItem(store, item, mark),
  });
  return mark;
}

/** A ring that fills up as the habits of a day are done. */
function habitRing({ done, all }: HabitShare): HTMLElement {
  const says = `${done} of ${all} habits done`;
  return buildElement('span', {
    class: 'cal-ring',
    role: 'img',
    title: says,
    'aria-label': says,
    style: { '--part': done / all },
  });
}

function drawDayCell(store: PlanStore, content: DayCell): HTMLElement {
  const { day, isToday, isOutside, isFirst, habits, chips, hasTasks, more } = content;
  const open = () => openDayFrom(cell, day);
  const toDay = `Open ${longDateLabel(day)}`;
  const number = dayNumber(day);
  const cell = makeDiv(
    classOf('cal-cell', isToday && 'is-today', isOutside && 'is-outside', isFirst && 'is-first'),
    makeDiv(
      'cal-cell-top',
      buildElement(
        'button',
        {
          class: 'cal-day',
          type: 'button',
          title: toDay,
          'aria-label': toDay,
          'aria-current': isToday && 'date',
          onClick: open,
        },
        // On wide screens, the weekdays are above the cells.
        isPhoneWidth() && makeSpan('cal-day-name', dayNameShort(day)),
        makeSpan(
          'cal-day-number',
          number === 1 && makeSpan('cal-day-month', monthName(day).slice(0, 3)),
          number,
        ),
      ),
      'all' in habits
        ? habitRing(habits)
        : habits.length > 0 &&
            makeDiv(
              'cal-marks',
              habits.map((item) => habitMark(store, item)),
            ),
    ),
    chips.map((item) => (item ? cellChip(store, item) : makeDiv('cal-gap'))),
    hasTasks && part('tasks', () => dayTasksChip(store, untimedTasksOfDay(store.data, day), day)),
    more > 0 &&
      buildElement(
        'button',
        { class: 'cal-more', type: 'button', title: toDay, onClick: open },
        `+${more} more`,
      ),
  );
  cell.role = 'group';
  cell.ariaLabel = longDateLabel(day);
  cell.dataset.date = day;
  if (isPhoneWidth()) cell.addEventListener('click', ({ target }) => target === cell && open());
  else bindPressToCreate(store, cell, day);
  bindDropTarget(cell, {
    kind: ['task', 'event'],
    drop: (item) => {
      void moveCalendarItemToDay(store, item, day);
    },
  });
  return cell;
}

/**
 * A day as a cell with its items, which can be dragged to other cells. The cell is identified by its position, so it is
 * reused when the month changes.
 */
export const renderDayCell = memo((_store, { place }) => String(place), drawDayCell);
