import type { DayKey, Impact } from '#foundation/basic-types.ts';
import type { WidgetButton } from './widget-actions.ts';
import type {
  ActionsWidgetFields,
  CalendarWidgetFields,
  DaysWidgetFields,
  TasksWidgetFields,
  WidgetKind,
  WidgetLookFields,
} from './widget-config.ts';
import type { WidgetLook } from './widget-themes.ts';

/** A heading among the rows. */
export interface WidgetGroupRow {
  t: 'group';
  label: string;
  tone: 'bad' | 'quiet';
}

/** A task or a habit. */
export interface WidgetTaskRow {
  t: 'task';
  kind: 'task' | 'habit';
  id: string;
  title: string;
  /** A few words next to the title. */
  meta: string;
  metaTone: 'bad' | 'quiet';
  /** Its impact, which the colour of its ring shows. */
  ring: Impact;
  done: boolean;
  pinned: boolean;
  url: string;
}

export interface WidgetEventRow {
  t: 'event';
  title: string;
  allDay: boolean;
  /** "All day", from when to when, or since when. */
  time: string;
  /** When it ends, for an event that ends later than it starts. */
  ends?: string;
  color: string;
  colorDark: string;
  url: string;
}

/** A line of a note. */
export interface WidgetLineRow {
  t: 'line';
  text: string;
}

export type WidgetRow = WidgetGroupRow | WidgetTaskRow | WidgetEventRow | WidgetLineRow;

/** A colour on light and on dark widgets. */
export interface WidgetColor {
  color: string;
  colorDark: string;
}

/** A day of a week strip or of a month. */
export interface WidgetCell {
  /** The initial of its weekday. */
  dow: string;
  num: number;
  today: boolean;
  /** Whether it is outside the month that is shown. */
  out: boolean;
  /** Dots for what it holds, three at most. */
  dots: WidgetColor[];
  url: string;
}

/** A column of a grid of hours. */
export interface WidgetGridColumn {
  date: DayKey;
  dow: string;
  num: number;
  today: boolean;
  url: string;
}

/** Something without a time on a grid of hours. */
export interface WidgetGridItem extends WidgetColor {
  /** The index of its column. */
  col: number;
  title: string;
  task: boolean;
  done: boolean;
}

/** Something with a time on a grid of hours, in minutes after midnight. */
export interface WidgetGridBlock extends WidgetGridItem {
  start: number;
  end: number;
}

export interface WidgetGrid {
  cols: WidgetGridColumn[];
  /** The first and the last whole hour. */
  from: number;
  to: number;
  blocks: WidgetGridBlock[];
  allDay: WidgetGridItem[];
}

/** What a widget shows on one day. */
export interface WidgetDay {
  head: string;
  /** The heading of a narrow widget. */
  headShort: string;
  rows: WidgetRow[];
  strip?: WidgetCell[];
  month?: WidgetCell[];
  grid?: WidgetGrid;
  /** The rows that are shown when the widget is too small for its grid. */
  compact?: WidgetRow[];
}

/** Today and the two days after it. */
export type WidgetDays = Record<DayKey, WidgetDay>;

/** The note on a widget, for changing it there. */
export interface WidgetNote {
  id: string;
  title: string;
  body: string;
  /** Whether the note is longer than this text. */
  cut?: true;
}

type Look<Kind extends WidgetKind> = { kind: Kind } & WidgetLook &
  Pick<WidgetLookFields, 'opacity' | 'textSize'>;

export type ActionsWidgetContent = Look<'actions'> &
  Pick<ActionsWidgetFields, 'layout' | 'labels'> & { actions: WidgetButton[]; addUrl: string };

/** What all widgets that show days have in common. */
interface DaysContent {
  header: boolean;
  days: WidgetDays;
  /** What pressing the title and the plus opens. */
  titleUrl: string;
  addUrl: string;
}

export type NoteWidgetContent = Look<'note'> & DaysContent & { title: string; note?: WidgetNote };

export type TasksWidgetContent = Look<'tasks'> &
  DaysContent &
  Pick<TasksWidgetFields, 'checkDone'> & { title: string };

export type CalendarWidgetContent = Look<'calendar'> &
  DaysContent & { checkDone: true } & Pick<CalendarWidgetFields, 'view'>;

export type GridWidgetContent = Look<'schedule' | 'weekgrid'> &
  DaysContent & { checkDone: true } & Pick<DaysWidgetFields, 'taskPlace'>;

/** Everything that a widget shows, and what pressing its parts opens. The phone gets this as text and draws it. */
export type WidgetContent =
  ActionsWidgetContent | NoteWidgetContent | TasksWidgetContent | CalendarWidgetContent | GridWidgetContent;
