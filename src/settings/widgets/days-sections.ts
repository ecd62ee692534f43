import type { Child } from '#foundation/ui/element.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { widgetCalendars } from '#plan/widgets/widget-calendars.ts';
import type { CalendarWidgetFields, DaysWidgetFields } from '#plan/widgets/widget-config.ts';
import {
  chipsRow,
  choicesOf,
  oneOrAnyRow,
  type WidgetEditing,
  widgetListChoices,
  widgetSection,
  yesNoRow,
} from './widget-editing.ts';

type Editing = WidgetEditing<DaysWidgetFields>;

/** The views of a calendar widget. */
export const calendarViews = [
  { id: 'agenda', label: 'Agenda' },
  { id: 'week', label: 'Week strip' },
  { id: 'month', label: 'Month' },
] as const;

const dayCounts = [
  { id: '1', label: '1 day' },
  { id: '3', label: '3 days' },
  { id: '7', label: '7 days' },
  { id: '14', label: '14 days' },
];

const taskChoices = [
  { id: 'scheduled', label: 'Scheduled' },
  { id: 'both', label: 'Scheduled and deadlines' },
  { id: 'pinned', label: 'Priority Pin only' },
] as const;

const taskPlaces = [
  { id: 'top', label: 'Top' },
  { id: 'mix', label: 'Mixed in' },
  { id: 'bottom', label: 'Bottom' },
] as const;

const taskOrders = [
  { id: 'priority', label: 'Impact' },
  { id: 'time', label: 'Time' },
] as const;

const dateTargets = [
  { id: 'calendar', label: 'Calendar' },
  { id: 'plan', label: 'Plan today' },
] as const;

const weekStarts = [
  { id: 'app', label: 'Same as app' },
  { id: 'sun', label: 'Sunday' },
  { id: 'mon', label: 'Monday' },
] as const;

function calendarsSection({ plan, config, change }: Editing): Child {
  const calendars = choicesOf(widgetCalendars(plan));
  const shown = calendars.flatMap(({ id }) => (config.hiddenCals.includes(id) ? [] : [id]));
  // Hidden calendars of other spaces aren't listed here. They stay hidden, because the widget shows all spaces.
  const others = config.hiddenCals.filter((id) => !calendars.some((calendar) => calendar.id === id));
  const show = (ids: string[]) =>
    change({ hiddenCals: [...others, ...calendars.flatMap(({ id }) => (ids.includes(id) ? [] : [id]))] });
  return widgetSection('Calendars', chipsRow('Calendars', calendars, shown, show));
}

function tasksSection({ plan, config, change }: Editing): Child {
  const { tasks, whichTasks, untimed, taskLists, habits, taskPlace, taskOrder } = config;
  return widgetSection(
    'Tasks',
    yesNoRow('Tasks on calendar', tasks, (on) => change({ tasks: on })),
    tasks && [
      selectRow('Which tasks', whichTasks, taskChoices, (which) => change({ whichTasks: which })),
      yesNoRow('Tasks without a time', untimed, (on) => change({ untimed: on })),
      oneOrAnyRow('Lists', 'All lists', widgetListChoices(plan), taskLists, (lists) =>
        change({ taskLists: lists }),
      ),
    ],
    yesNoRow('Habits', habits, (on) => change({ habits: on })),
    (tasks || habits) && [
      selectRow('Tasks go', taskPlace, taskPlaces, (place) => change({ taskPlace: place })),
      taskPlace !== 'mix' &&
        selectRow('Sort tasks by', taskOrder, taskOrders, (order) => change({ taskOrder: order })),
    ],
  );
}

/** The settings of a widget that shows days. `first` has the rows that only this kind of widget has. */
export function daysSections(editing: Editing, hasWeeks: boolean, first: Child = null): Child {
  const { config, change } = editing;
  return [
    widgetSection(
      'Shows',
      first,
      yesNoRow('Declined events', config.declined, (declined) => change({ declined })),
    ),
    calendarsSection(editing),
    tasksSection(editing),
    widgetSection(
      'Tap',
      selectRow('Date opens', config.dateOpens, dateTargets, (dateOpens) => change({ dateOpens })),
      hasWeeks &&
        selectRow('Week starts on', config.weekStart, weekStarts, (weekStart) => change({ weekStart })),
    ),
  ];
}

/** The settings of a calendar widget. */
export function calendarSections(editing: WidgetEditing<CalendarWidgetFields>): Child {
  const { config, change } = editing;
  return daysSections(editing, true, [
    selectRow('View', config.view, calendarViews, (view) => change({ view })),
    selectRow('Days ahead', String(config.daysAhead), dayCounts, (days) =>
      change({ daysAhead: Number(days) }),
    ),
  ]);
}
