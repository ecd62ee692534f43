import { sayAloud } from '#foundation/ui/screen-reader.ts';
import './mini-month.css';
import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  dayNumber,
  longDateLabel,
  monthStart,
  shortDayLabel,
  todayKey,
  weekdayInitials,
  weekStart,
} from '#foundation/dates.ts';
import { computed, Signal } from '#foundation/signals.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { bindGridKeys } from '#foundation/ui/focus.ts';
import { memo, standingDiv } from '#foundation/ui/parts.ts';
import { eventsForView } from '#plan/calendar/calendar-events.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isOffCalendar, tasksByDay } from '#plan/tasks/task-queries.ts';
import { monthTitle } from './shown-days.ts';

const weeksShown = 6;

/** A day of the month to which the person has browsed. Undefined for the current one. */
const browsedTo = new Signal<DayKey | undefined>(undefined);

/** Whether a day has a visible event or an open task. */
function hasItems(plan: PlanDocument, day: DayKey): boolean {
  return (
    (tasksByDay(plan).get(day) ?? []).some((task) => task.status === 'open' && !isOffCalendar(plan, task)) ||
    eventsForView(plan, day, 'calendar').length > 0
  );
}

/** What a week of the mini month is drawn from. */
interface WeekLook {
  days: readonly DayKey[];
  /** The shown month, such as "2026-03". */
  month: string;
  /** Today and the selected day, if they are in this week. */
  now: DayKey | undefined;
  selected: DayKey | undefined;
  marked: readonly DayKey[];
  /** The day that is the tab stop, if it is in this week. */
  stop: DayKey | undefined;
}

/** A week of the mini month. It isn't redrawn if another week's day is selected. */
const weekOfDays = memo(
  ({ days }: WeekLook) => days[0] ?? '',
  ({ days, month, now, selected, marked, stop }: WeekLook, open: (day: DayKey) => void): HTMLElement => {
    const dayButton = (day: DayKey) => {
      const states = {
        out: !day.startsWith(month),
        now: day === now,
        sel: day === selected,
        has: marked.includes(day),
      };
      return buildElement(
        'button',
        {
          class: ['mm-day', ...Object.entries(states).flatMap(([name, on]) => (on ? name : []))].join(' '),
          type: 'button',
          title: longDateLabel(day),
          'aria-label': shortDayLabel(day),
          'aria-current': day === selected && 'date',
          tabIndex: day === stop ? 0 : -1,
          onClick: () => open(day),
        },
        dayNumber(day),
      );
    };
    return makeDiv('mm-week', days.map(dayButton));
  },
);

const dayNames = memo(
  () => 'names',
  (initials: readonly string[]): HTMLElement => {
    const name = (initial: string) =>
      buildElement('span', { class: 'mm-name', 'aria-hidden': 'true' }, initial);
    return makeDiv('mm-week', initials.map(name));
  },
);

/**
 * A button to another month. It isn't redrawn, so it stays under the pointer and keeps the focus while the person
 * browses.
 */
const leafButton = memo(
  (label) => label,
  (label: string, mark: string, press: () => void): HTMLElement => {
    const button = makeButton('icon-btn', press, mark);
    button.title = label;
    button.ariaLabel = label;
    return button;
  },
);

export interface MiniMonthOptions {
  data: PlanDocument;
  selected: DayKey;
  open: (day: DayKey) => void;
}

/** A month for choosing a day. Days with items are marked. */
export function renderMiniMonth({ data, selected, open }: MiniMonthOptions): HTMLElement {
  const today = todayKey();
  const shown = browsedTo.value ?? today;
  const first = weekStart(monthStart(shown));
  const days = Array.from({ length: weeksShown * 7 }, (_, index) => addDays(first, index));
  const weeks = Array.from({ length: weeksShown }, (_, index) => days.slice(index * 7, index * 7 + 7));
  // With `computed`, the month is only redrawn when the marks change, not with every task or event.
  const marked = computed(() => days.filter((day) => hasItems(data, day)));

  const leaf = (months: 1 | -1) => () => {
    const to = addMonths(shown, months);
    browsedTo.value = to;
    sayAloud(() => monthTitle(to));
  };
  const head = [
    makeSpan('mm-title', monthTitle(shown)),
    leafButton('Previous month', '‹', leaf(-1)),
    leafButton('Next month', '›', leaf(1)),
  ];
  const stop = days.includes(selected) ? selected : monthStart(shown);
  const shownWeeks = weeks.map((days) => {
    const ofWeek = (day: DayKey) => (days.includes(day) ? day : undefined);
    const look = {
      days,
      month: shown.slice(0, 7),
      now: ofWeek(today),
      selected: ofWeek(selected),
      marked: marked.filter(ofWeek),
      stop: ofWeek(stop),
    };
    return weekOfDays(look, open);
  });
  return standingDiv('mini-month', [
    standingDiv('mm-head', head),
    standingDiv('mm-grid', [dayNames(weekdayInitials()), ...shownWeeks], (grid) =>
      bindGridKeys(grid, '.mm-day'),
    ),
  ]);
}
