/*
 * Draws a month as a grid: a row of weekday names, then a cell for each day. A computed list first
 * turns the days into plain cell records, and a memoised renderer keyed by the day then makes the
 * elements. Cells are tied to the plan in both directions, because pressing a chip opens its item
 * and the cell is bound as a place to drop things on its day.
 */
import { bindDayDrop } from '#calendar/grid/drop-on-day.ts';
import { openAgendaItem } from '#calendar/page/open-item.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, dayNumber, todayKey } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { memo } from '#foundation/ui/parts.ts';
import { type ScheduleItem, scheduleDayItems } from '#plan/calendar/schedule.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { DrawnSchedule } from './drawn-schedule.ts';
import { scheduleItemClass } from './schedule-agenda.ts';

/** How many items the cell of a day shows. The others are only counted. */
const mostChips = 3;

interface MonthCell {
  readonly day: DayKey;
  readonly isToday: boolean;
  /** Whether the day belongs to the previous or next month. */
  readonly isOutside: boolean;
  readonly chips: readonly ScheduleItem[];
  /**
   * The number of items beyond the chips. It is zero or negative when they all fit, for example 1
   * - 3 = -2, so it must be compared with zero before it is shown.
   */
  readonly more: number;
}

function monthChip(store: PlanStore, item: ScheduleItem): HTMLElement {
  const { title, when, colour } = item;
  // The press handler refers to this constant itself, which works because it runs after the
  // assignment.
  const chip = buildElement(
    'button',
    {
      class: scheduleItemClass('agenda-chip', item),
      type: 'button',
      title: `${when} · ${title}`,
      style: { '--item': colour },
      onClick: () => openAgendaItem(store, item, chip),
    },
    title,
  );
  return chip;
}

const renderCell = memo(
  (_store, { day }) => day,
  (store: PlanStore, cell: MonthCell): HTMLElement => {
    const { day, isToday, isOutside, chips, more } = cell;
    const element = makeDiv(
      ['agenda-cell', isToday && 'is-today', isOutside && 'is-outside'].filter(Boolean).join(' '),
      makeDiv('agenda-cell-day', dayNumber(day)),
      chips.map((item) => monthChip(store, item)),
      more > 0 && makeDiv('agenda-more', `+${more}`),
    );
    bindDayDrop(store, element, day);
    return element;
  },
);

/** The month of a schedule, with a cell for each day that shows its first items. */
export function renderScheduleMonth(schedule: DrawnSchedule): HTMLElement {
  const { store, settings, anchor, days } = schedule;
  // The first 7 or 5 days also name the columns, so the days have to begin with a full week that
  // leaves out weekends by the same setting.
  const columns = settings.weekends ? 7 : 5;
  const today = todayKey();
  const cells = computed(() =>
    days.map((day): MonthCell => {
      const items = scheduleDayItems(store.data, settings, day, schedule);
      // The first seven characters of a day are its year and month: with the anchor 2026-03-04,
      // the day 2026-04-01 is outside. Five items give three chips and a rest of 2.
      return {
        day,
        isToday: day === today,
        isOutside: day.slice(0, 7) !== anchor.slice(0, 7),
        chips: items.slice(0, mostChips),
        more: items.length - mostChips,
      };
    }),
  );
  return buildElement(
    'div',
    { class: 'agenda-month', style: { '--columns': columns } },
    days.slice(0, columns).map((day) => makeDiv('agenda-month-head', dayNameShort(day))),
    cells.map((cell) => renderCell(store, cell)),
  );
}
