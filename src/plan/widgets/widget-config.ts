import { normalizeWidgetTheme, type WidgetThemeId } from './widget-themes.ts';

/** The kinds of home-screen widgets, in the order in which they are named. */
export const widgetKinds = ['calendar', 'schedule', 'weekgrid', 'tasks', 'actions', 'note'] as const;

export type WidgetKind = (typeof widgetKinds)[number];

/** The names of the kinds. */
export const widgetKindNames: Readonly<Record<WidgetKind, string>> = {
  calendar: 'Calendar',
  schedule: 'Schedule',
  weekgrid: 'Week',
  tasks: 'Task list',
  actions: 'Quick action bar',
  note: 'Note',
};

/** The settings for the look of any widget. */
export interface WidgetLookFields {
  theme: WidgetThemeId;
  /** How much the background covers, in percent. */
  opacity: number;
  textSize: 'small' | 'medium' | 'large';
}

export type WidgetTaskSort = 'date' | 'priority' | 'order' | 'title' | 'added';

/** The settings of a task list. */
export interface TasksWidgetFields {
  /** "today", "week", "all", "view:<id>" or "list:<id>". */
  source: string;
  /** The box of the view whose tasks are shown. If there is none with that id, it is the view's first one. */
  box: string;
  /** Only tasks with one of these lists, pillars and tags are shown. An empty list does not limit them. */
  lists: string[];
  pillars: string[];
  tags: string[];
  /** The lowest impact that is shown. */
  priority: 'any' | 'medium' | 'high';
  pinnedOnly: boolean;
  overdue: boolean;
  /** Whether tasks that were done on the shown day are included. */
  done: boolean;
  habits: boolean;
  group: 'none' | 'date' | 'list' | 'priority' | 'pinned' | 'pillar';
  sort: WidgetTaskSort;
  thenBy: WidgetTaskSort;
  header: boolean;
  /** Whether pressing the check box marks the task done. */
  checkDone: boolean;
  /** What pressing a task opens: its window or its list. */
  taskOpens: 'task' | 'list';
  /** What pressing the title opens: the widget's settings or the page of the source. */
  titleOpens: 'switch' | 'open';
}

/** The settings of widgets that show days, with events, tasks and habits. */
export interface DaysWidgetFields {
  hiddenCals: string[];
  /** Whether events that the person has declined are included. */
  declined: boolean;
  tasks: boolean;
  /**
   * Which tasks a day shows: those scheduled on it, also those with their deadline on it, or only the pinned ones of
   * both.
   */
  whichTasks: 'scheduled' | 'both' | 'pinned';
  /** Whether tasks without a start time are included. */
  untimed: boolean;
  /** Only tasks on these lists are shown. An empty list does not limit them. */
  taskLists: string[];
  habits: boolean;
  taskPlace: 'top' | 'mix' | 'bottom';
  taskOrder: 'priority' | 'time';
  /** What pressing a date opens: the calendar or, for today, the day planner. */
  dateOpens: 'calendar' | 'plan';
  weekStart: 'app' | 'sun' | 'mon';
}

export interface CalendarWidgetFields extends DaysWidgetFields {
  view: 'agenda' | 'week' | 'month';
  /** 1, 3, 7 or 14. */
  daysAhead: number;
}

export interface NoteWidgetFields {
  /** Empty for the latest note. */
  noteId: string;
}

export interface ActionsWidgetFields {
  /** Only buttons, or a line for adding a task before them. */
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

/** The settings of a new widget. A kind that only a newer phone app knows is treated as a quick action bar. */
export function defaultWidgetConfig<Kind extends WidgetKind>(kind: Kind): WidgetConfigOf<Kind> {
  const fields = defaultFields[Object.hasOwn(defaultFields, kind) ? kind : 'actions'];
  const config: object = { kind, ...defaultLook, ...fields };
  return structuredClone(config) as WidgetConfigOf<Kind>;
}

function isSameType(value: unknown, example: unknown): boolean {
  return typeof value === typeof example && Array.isArray(value) === Array.isArray(example);
}

/**
 * Turns stored settings into valid ones. Fields that are missing or of the wrong type are as in a new widget, and
 * unknown fields are removed.
 */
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
