import { showOnCalendar } from '#calendar/calendar-state.ts';
import { dayTasksChip } from '#calendar/grid/day-tasks.ts';
import { bindPressToCreate } from '#calendar/grid/draw-to-create.ts';
import { bindDayDrop } from '#calendar/grid/drop-on-day.ts';
import { untimedTasksOfDay } from '#calendar/grid/untimed-tasks.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, dayNumber, longDateLabel, monthName } from '#foundation/dates.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { memo, part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { type AgendaItem, agendaTime } from '#plan/calendar/day-agenda.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { moveKeys } from './cell-keys.ts';
import type { CellContent } from './cell-room.ts';
import { openAgendaItem } from './open-item.ts';

/** What the cell of a day is drawn from. */
export interface DayCell extends CellContent {
  /** The position of the cell among all cells. */
  readonly place: number;
  readonly day: DayKey;
  readonly isToday: boolean;
  /** Whether the day belongs to the previous or next month. */
  readonly isOutside: boolean;
}

const classOf = (...names: readonly (string | false)[]) => names.filter(Boolean).join(' ');

function itemClass({ kind, at, done, missed, hidden }: AgendaItem): string {
  return classOf(
    `is-${kind}`,
    kind === 'event' && !at && 'is-all-day',
    done && 'is-done',
    missed && 'is-missed',
    hidden && 'is-hidden-ev',
  );
}

function cellChip(store: PlanStore, item: AgendaItem): HTMLElement {
  const { kind, id, title, colour, done, missed, movable } = item;
  const time = agendaTime(item);
  const chip = buildElement(
    'button',
    {
      class: classOf('cal-chip', itemClass(item)),
      type: 'button',
      title: time ? `${time} · ${title}` : title,
      'aria-label': [time, title, done && 'done', missed && 'missed'].filter(Boolean).join(' · '),
      style: { '--item': colour },
      'aria-keyshortcuts': movable && moveKeys,
      onClick: () => openAgendaItem(store, item, chip),
    },
    time && [makeSpan('cal-chip-time', time), ' '],
    makeSpan('cal-chip-title one-line', title),
  );
  return movable ? makeDraggable(chip, id, kind) : chip;
}

function drawDayCell(store: PlanStore, content: DayCell): HTMLElement {
  const { day, isToday, isOutside, chips, hasTasks, more } = content;
  const open = () => showOnCalendar({ cursor: day, view: 'day' });
  const toDay = `Open ${longDateLabel(day)}`;
  const number = dayNumber(day);
  const cell = makeDiv(
    classOf('cal-cell', isToday && 'is-today', isOutside && 'is-outside'),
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
    chips.map((item) => cellChip(store, item)),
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
  bindDayDrop(store, cell, day, ['task', 'event']);
  return cell;
}

/**
 * A day as a cell with its items, which can be dragged to other cells. The cell is identified by its position, so it is
 * reused when the month changes.
 */
export const renderDayCell = memo((_store, { place }) => String(place), drawDayCell);
