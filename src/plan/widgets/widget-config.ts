import { normalizeWidgetTheme, type WidgetThemeId } from './widget-themes.ts';

/** The kinds of home-screen widgets, in the order in which they are named. */
export const widgetKinds = ['calendar', 'schedule', 'weekgrid', 'tasks', 'actions', 'note'] as const;

export type WidgetKind = (typeof widgetKinds)[number];

/** What the kinds are called. */
export const widgetKindNames: Readonly<Record<WidgetKind, string>> = {
  calendar: 'Calendar',
  schedule: 'Schedule',
  weekgrid: 'Week',
  tasks: 'Task list',
  actions: 'Quick action bar',
  note: 'Note',
};

/** How every widget looks. */
export interface WidgetLookFields {
  theme: WidgetThemeId;
  /** How much the background covers, in percent. */
  opacity: number;
  textSize: 'small' | 'medium' | 'large';
}

export type WidgetTaskSort = 'date' | 'priority' | 'order' | 'title' | 'added';

/** What a list of tasks shows. */
export interface TasksWidgetFields {
  /** "today", "week", "all", "view:<id>" or "list:<id>". */
  source: string;
  /** The box of the view whose tasks are shown; its first one when there is none with that id. */
  box: string;
  /** Lists, pillars and tags to which the tasks are held; none holds them to nothing. */
  lists: string[];
  pillars: string[];
  tags: string[];
  /** The least impact. */
  priority: 'any' | 'medium' | 'high';
  pinnedOnly: boolean;
  overdue: boolean;
  /** With the tasks done on the shown day. */
  done: boolean;
  habits: boolean;
  group: 'none' | 'date' | 'list' | 'priority' | 'pinned' | 'pillar';
  sort: WidgetTaskSort;
  thenBy: WidgetTaskSort;
  header: boolean;
  /** A press on the check box does the task. */
  checkDone: boolean;
  /** What a press on a task opens: its window or its list. */
  taskOpens: 'task' | 'list';
  /** What a press on the title opens: the widget's settings or the page of the source. */
  titleOpens: 'switch' | 'open';
}

/** What the widgets show that are made of days: events with tasks and habits. */
export interface DaysWidgetFields {
  hiddenCals: string[];
  /** With the events that the person declined. */
  declined: boolean;
  tasks: boolean;
  /** Tasks scheduled on the day, also those whose deadline it is, or of both only the pinned ones. */
  whichTasks: 'scheduled' | 'both' | 'pinned';
  /** With the tasks that have no start time. */
  untimed: boolean;
  /** The lists to which tasks are held; none holds them to nothing. */
  taskLists: string[];
  habits: boolean;
  taskPlace: 'top' | 'mix' | 'bottom';
  taskOrder: 'priority' | 'time';
  /** What a press on a date opens: the calendar, or for today the day planner. */
  dateOpens: 'calendar' | 'plan';
  weekStart: 'app' | 'sun' | 'mon';
}

export interface CalendarWidgetFields extends DaysWidgetFields {
  view: 'agenda' | 'week' | 'month';
  /** 1, 3, 7 or 14. */
  daysAhead: number;
}

export interface NoteWidgetFields {
  /** The empty text stands for the latest note. */
  noteId: string;
}

export interface ActionsWidgetFields {
  /** Buttons alone, or a line for a task before them. */
  layout: 'buttons' | 'line';
  labels: boolean;
  /** Ids of buttons, in order. */
  actions: string[];
}

interface FieldsOfKind {
  calendar: CalendarWidgetFields;
  schedule: DaysWidgetFields;
  weekgrid: DaysWidgetFields;
  tasks: TasksWidgetFields;
  actions: ActionsWidgetFields;
  note: NoteWidgetFields;
}

type Configs = { [Kind in WidgetKind]: { kind: Kind } & WidgetLookFields & FieldsOfKind[Kind] };

/** The settings of a widget of one kind. */
export type WidgetConfigOf<Kind extends WidgetKind> = Configs[Kind];

/** The settings of one widget. The phone keeps them as text. */
export type WidgetConfig = Configs[WidgetKind];

const defaultLook: WidgetLookFields = { theme: 'app', opacity: 92, textSize: 'medium' };

const defaultDays: DaysWidgetFields = {
  hiddenCals: [],
  declined: false,
  tasks: true,
  whichTasks: 'scheduled',
  untimed: true,
  taskLists: [],
  habits: false,
  taskPlace: 'top',
  taskOrder: 'priority',
  dateOpens: 'calendar',
  weekStart: 'app',
};

const defaultFields: Readonly<FieldsOfKind> = {
  calendar: { ...defaultDays, view: 'agenda', daysAhead: 7 },
  schedule: defaultDays,
  weekgrid: defaultDays,
  tasks: {
    source: 'today',
    box: '',
    lists: [],
    pillars: [],
    tags: [],
    priority: 'any',
    pinnedOnly: false,
    overdue: true,
    done: false,
    habits: false,
    group: 'date',
    sort: 'date',
    thenBy: 'priority',
    header: true,
    checkDone: true,
    taskOpens: 'task',
    titleOpens: 'switch',
  },
  actions: {
    layout: 'buttons',
    labels: true,
    actions: ['new:task', 'new:note', 'new:event', 'open:dailyplan', 'open:inbox'],
  },
  note: { noteId: '' },
};

/** The settings of a new widget. A kind that only a newer phone app knows is taken for a bar of buttons. */
export function defaultWidgetConfig<Kind extends WidgetKind>(kind: Kind): WidgetConfigOf<Kind> {
  const fields = defaultFields[Object.hasOwn(defaultFields, kind) ? kind : 'actions'];
  const config: object = { kind, ...defaultLook, ...fields };
  return structuredClone(config) as WidgetConfigOf<Kind>;
}

function isSameType(value: unknown, example: unknown): boolean {
  return typeof value === typeof example && Array.isArray(value) === Array.isArray(example);
}

/** Stored settings with each field that is missing or of another type as in a new widget, and without unknown ones. */
export function normalizeWidgetConfig<Kind extends WidgetKind>(
  kind: Kind,
  stored?: unknown,
): WidgetConfigOf<Kind> {
  const config = defaultWidgetConfig(kind);
  const given = Object(stored) as Record<string, unknown>;
  const kept = Object.entries(config).flatMap(([field, standard]) => {
    const value = given[field] ?? undefined;
    return field !== 'kind' && value !== undefined && isSameType(value, standard) ? [[field, value]] : [];
  });
  Object.assign(config, Object.fromEntries(kept));
  config.opacity = Math.min(100, Math.max(0, Math.round(config.opacity)));
  config.theme = normalizeWidgetTheme(given.theme);
  return config;
}
