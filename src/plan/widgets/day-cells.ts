import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNameShort, dayNumber, monthStart, weekDates, weekStart } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { WidgetCell, WidgetColor } from './content-types.ts';
import { widgetDayTasks, widgetEventColor, widgetEvents } from './day-rows.ts';
import type { DaysWidgetFields } from './widget-config.ts';

/** The colour of tasks and habits among events. */
export const taskColor: Readonly<WidgetColor> = { color: '#8792a3', colorDark: '#8d9aad' };

/** The first day of the week that contains a day, by the widget's own setting for weeks. */
function widgetWeekStart({ weekStart: first }: DaysWidgetFields, day: DayKey): DayKey {
  return weekStart(day, first === 'sun' ? 0 : first === 'mon' ? 1 : undefined);
}

const mostDots = 3;

/** One dot for each colour that a day's events have, and one for its tasks if there is room. */
function dotsOf(plan: PlanDocument, config: DaysWidgetFields, day: DayKey): WidgetColor[] {
  const dots = new Map<string, WidgetColor>();
  for (const event of widgetEvents(plan, config, day)) {
    const dot = widgetEventColor(plan, event);
    if (!dots.has(dot.color)) dots.set(dot.color, dot);
  }
  if (dots.size < mostDots && widgetDayTasks(plan, config, day).length > 0) {
    dots.set(taskColor.color, { ...taskColor });
  }
  return [...dots.values()].slice(0, mostDots);
}

/** What pressing a day opens; `shown` is the day that the widget shows. */
export function dayUrl({ dateOpens }: DaysWidgetFields, day: DayKey, shown: DayKey): string {
  return dateOpens === 'plan' && day === shown ? 'dailyplan' : `calendar?q=${day}`;
}

const monthOf = (day: DayKey) => day.slice(0, 7);

function cellOf(plan: PlanDocument, config: DaysWidgetFields, day: DayKey, shown: DayKey): WidgetCell {
  return {
    dow: dayNameShort(day).charAt(0),
    num: dayNumber(day),
    today: day === shown,
    out: monthOf(day) !== monthOf(shown),
    dots: dotsOf(plan, config, day),
    url: dayUrl(config, day, shown),
  };
}

/** The days of the week that holds a day. */
export function widgetWeek(config: DaysWidgetFields, day: DayKey): DayKey[] {
  return weekDates(widgetWeekStart(config, day));
}

/** The week that holds a day, as a strip. */
export function weekCells(plan: PlanDocument, config: DaysWidgetFields, shown: DayKey): WidgetCell[] {
  return widgetWeek(config, shown).map((day) => cellOf(plan, config, day, shown));
}

const daysOfFiveWeeks = 35;

/** The weeks of the month that holds a day: five, or six where the month needs them. */
export function monthCells(plan: PlanDocument, config: DaysWidgetFields, shown: DayKey): WidgetCell[] {
  const first = widgetWeekStart(config, monthStart(shown));
  const needsSix = monthOf(addDays(first, daysOfFiveWeeks)) === monthOf(shown);
  return Array.from({ length: needsSix ? 42 : daysOfFiveWeeks }, (_, index) =>
    cellOf(plan, config, addDays(first, index), shown),
  );
}
