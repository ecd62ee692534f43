/*
 * Turns a plan and the settings of one widget into the finished content that the widget displays.
 * buildWidgetContent picks a builder by kind; all but the action bar prepare today and the next
 * two days through eachDay, so that the widget can move on at midnight without the application.
 * Each day is built as if it were the present one, which is why the day is handed down to the row,
 * cell and grid helpers. The plan is only read.
 */
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateRangeLabel, longDateLabel, monthName, shortDayLabel } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type {
  ActionsWidgetContent,
  CalendarWidgetContent,
  GridWidgetContent,
  NoteWidgetContent,
  TasksWidgetContent,
  WidgetContent,
  WidgetDay,
  WidgetDays,
  WidgetRow,
} from './content-types.ts';
import { monthCells, weekCells, widgetWeek } from './day-cells.ts';
import { widgetGrid } from './day-grid.ts';
import { agendaRows, dayTaskRows } from './day-rows.ts';
import { dayLabel, groupRow, tasksWidgetRows } from './task-rows.ts';
import { isTaskSourceGone, readTaskSource, tasksWidgetLink, tasksWidgetTitle } from './task-source.ts';
import { resolveWidgetAction } from './widget-actions.ts';
import type { DaysWidgetFields, WidgetConfig, WidgetConfigOf } from './widget-config.ts';
import { noteLines, noteOnWidget, widgetNote } from './widget-notes.ts';
import { widgetLook } from './widget-themes.ts';

/** How many days after today a widget can show while the application is closed. */
const daysAhead = 2;

/**
 * The result is keyed by day: for 2026-03-10 it holds that day, 2026-03-11 and 2026-03-12.
 */
function eachDay(today: DayKey, dayOf: (day: DayKey) => WidgetDay): WidgetDays {
  const days = Array.from({ length: daysAhead + 1 }, (_, index) => addDays(today, index));
  return Object.fromEntries(days.map((day) => [day, dayOf(day)]));
}

function lookOf<Kind extends WidgetConfig['kind']>(
  plan: PlanDocument,
  { kind, theme, opacity, textSize }: WidgetConfigOf<Kind>,
) {
  return { kind, ...widgetLook(theme, plan.settings), opacity, textSize };
}

function actionsContent(plan: PlanDocument, config: WidgetConfigOf<'actions'>): ActionsWidgetContent {
  // An id that resolves to nothing becomes an empty array, which flatMap drops, so the other
  // buttons keep their order.
  return {
    ...lookOf(plan, config),
    layout: config.layout,
    labels: config.labels,
    actions: config.actions.flatMap((id) => resolveWidgetAction(plan, id) ?? []),
    addUrl: 'new:task',
  };
}

function noteContent(
  plan: PlanDocument,
  config: WidgetConfigOf<'note'>,
  today: DayKey,
  titleUrl: string,
): NoteWidgetContent {
  const note = widgetNote(plan, config);
  // Covers both a missing note and a title of nothing but spaces. Without a note the rows are
  // empty and the note field is left out altogether.
  const title = note?.title.trim() || 'Note';
  const rows = note ? noteLines(note) : [];
  return {
    ...lookOf(plan, config),
    header: true,
    days: eachDay(today, () => ({ head: title, headShort: title, rows })),
    title,
    titleUrl,
    addUrl: 'new:note',
    ...(note && { note: noteOnWidget(note) }),
  };
}

function tasksContent(
  plan: PlanDocument,
  config: WidgetConfigOf<'tasks'>,
  today: DayKey,
  settingsUrl: string,
): TasksWidgetContent {
  const { source, header, checkDone, titleOpens } = config;
  const title = tasksWidgetTitle(plan, source);
  const { kind, id } = readTaskSource(source);
  // One answer decides three things below: the rows give way to a message, the title leads to the
  // settings, and new tasks go to no particular list.
  const isGone = isTaskSourceGone(plan, source);
  return {
    ...lookOf(plan, config),
    header,
    checkDone,
    days: eachDay(today, (day) => ({
      head: title,
      headShort: title,
      rows: isGone ? [groupRow(`This ${kind} was deleted`)] : tasksWidgetRows(plan, config, day),
    })),
    title,
    titleUrl: titleOpens === 'switch' || isGone ? settingsUrl : tasksWidgetLink(source),
    addUrl: kind === 'list' && !isGone ? `new:task:${id}` : 'new:task',
  };
}

/** The rows of several days, each under the name of its day. */
function rowsByDay(
  days: readonly DayKey[],
  shown: DayKey,
  rowsOf: (day: DayKey) => readonly WidgetRow[],
  isNamed: (day: DayKey) => boolean = () => true,
): WidgetRow[] {
  // A day without rows gets no heading either, so empty days leave no trace.
  return days.flatMap((day) => {
    const rows = rowsOf(day);
    return rows.length > 0 && isNamed(day) ? [groupRow(dayLabel(day, shown)), ...rows] : rows;
  });
}

const weekLabel = (week: readonly DayKey[], day: DayKey) =>
  dateRangeLabel(week[0] ?? day, week.at(-1) ?? day);

function calendarDay(plan: PlanDocument, config: WidgetConfigOf<'calendar'>, day: DayKey): WidgetDay {
  const { view } = config;
  // At least the day itself is shown, even if the stored number is zero or negative.
  const ahead = Array.from({ length: Math.max(1, config.daysAhead) }, (_, index) => addDays(day, index));
  // In an agenda the widget's head already names the first day, so only later days get a heading.
  // Under a week or a month the head names the whole span, and the first day needs its own.
  const rows = rowsByDay(
    ahead,
    day,
    (each) => agendaRows(plan, config, each, day),
    (each) => view !== 'agenda' || each !== day,
  );
  const headShort = shortDayLabel(day);
  if (view === 'week') {
    const head = weekLabel(widgetWeek(config, day), day);
    return { head, headShort, rows, strip: weekCells(plan, config, day) };
  }
  if (view === 'month') {
    // Day keys have the form YYYY-MM-DD, so the first four characters are the year.
    const head = `${monthName(day)} ${day.slice(0, 4)}`;
    return { head, headShort, rows, month: monthCells(plan, config, day) };
  }
  return { head: longDateLabel(day), headShort, rows };
}

function gridDay(
  plan: PlanDocument,
  config: WidgetConfigOf<'schedule'> | WidgetConfigOf<'weekgrid'>,
  day: DayKey,
): WidgetDay {
  const isWeek = config.kind === 'weekgrid';
  const days = isWeek ? widgetWeek(config, day) : [day];
  const taskRows = (each: DayKey) => dayTaskRows(plan, config, each, day);
  // Keys of this form sort as text in the order of time. On a Wednesday this leaves Wednesday to
  // the end of the week for the task rows, while the grid still gets all the days.
  const left = days.filter((each) => each >= day);
  // With 'mix' the tasks stand among the events in the grid, so listing them in rows as well would
  // show them twice.
  return {
    head: isWeek ? weekLabel(days, day) : longDateLabel(day),
    headShort: shortDayLabel(day),
    rows: config.taskPlace === 'mix' ? [] : rowsByDay(left, day, taskRows, () => isWeek),
    grid: widgetGrid(plan, config, days, day),
    compact: agendaRows(plan, config, day, day),
  };
}

const calendarLinks = ({ dateOpens }: DaysWidgetFields) => ({
  titleUrl: dateOpens === 'plan' ? 'dailyplan' : 'calendar',
  addUrl: 'new:event',
});

/** Everything that a widget shows from a day on, in the space that the person is looking at. */
export function buildWidgetContent(
  plan: PlanDocument,
  config: WidgetConfig,
  today: DayKey,
  widgetId: number,
): WidgetContent {
  // Handed on only to notes and task lists, whose titles can lead to the widget's settings; the
  // others have fixed links or no title.
  const settingsUrl = `widget:${widgetId}`;
  switch (config.kind) {
    case 'note':
      return noteContent(plan, config, today, settingsUrl);
    case 'tasks':
      return tasksContent(plan, config, today, settingsUrl);
    case 'calendar': {
      const content: CalendarWidgetContent = {
        ...lookOf(plan, config),
        header: true,
        checkDone: true,
        days: eachDay(today, (day) => calendarDay(plan, config, day)),
        view: config.view,
        ...calendarLinks(config),
      };
      return content;
    }
    case 'schedule':
    case 'weekgrid': {
      const content: GridWidgetContent = {
        ...lookOf(plan, config),
        header: true,
        checkDone: true,
        days: eachDay(today, (day) => gridDay(plan, config, day)),
        taskPlace: config.taskPlace,
        ...calendarLinks(config),
      };
      return content;
    }
    // Besides 'actions' this takes in any kind unknown here, which matches defaultWidgetConfig: it
    // gives such a kind the fields of an action bar.
    default:
      return actionsContent(plan, config);
  }
}
