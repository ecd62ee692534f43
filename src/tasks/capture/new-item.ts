import type { ClockTime, DayKey, Impact, ItemLink, MinuteStamp } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { reactive } from '#foundation/signals.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import type { ReminderRule, RepeatRule } from '#plan/document/task-types.ts';
import type { GoalCategory } from '#plan/goals/goal-categories.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { boardTitleOf } from '#plan/lists/board-reads.ts';
import { listIdOfBoard } from '#plan/lists/owned-lists.ts';
import { pillarLists } from '#plan/lists/pillar-lists.ts';
import { homeNotebookId } from '#plan/notes/home-notebook.ts';
import { pillarNotebookId } from '#plan/notes/pillar-notebooks.ts';
import { defaultNewTaskDay } from '#plan/tasks/new-task-day.ts';
import { ruleOnNewDay } from '#plan/tasks/repeat-choices.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import type { CreateKind, NewItemOptions } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { namesDay, readLineOf, typedReminderRule, typedRepeat } from './typed-task.ts';

/** The reminder of a new task: at the first time that suits it, by a rule, or at a certain time. */
export type NewReminder =
  { kind: 'first' } | { kind: 'rule'; rule: ReminderRule } | { kind: 'at'; at: MinuteStamp };

// The fields of these types are watched: when one changes, the parts of the Create sheet that show it are redrawn. An
// absent field wasn't changed by the person. Its value then comes from the typed line, or else from the defaults.

export interface NewTask {
  /** The list that the person chose. */
  listId?: string | undefined;
  /** The list that the sheet was opened for. */
  ownListId: string | undefined;
  /** The name of the board for the task, if the board has no list of its own. */
  boardTitle: string | undefined;
  /** Null for no day. */
  day?: DayKey | null | undefined;
  time?: ClockTime | undefined;
  /** The typed time in whose place the person has chosen another one. */
  replacedTime?: ClockTime | null;
  /** The typed time that the person has cleared in its field. */
  clearedTime?: ClockTime | null | undefined;
  showsTime: boolean;
  deadline: DayKey | null;
  deadlineTime: ClockTime | null;
  /** Null for no reminder. */
  reminder?: NewReminder | null;
  impact?: Impact;
  repeat?: RepeatRule | null;
  /** The day that the item had when the person chose the rule. */
  repeatDay?: DayKey;
  pillarIds: readonly string[];
  links: readonly ItemLink[];
  /** A link that the title suggests but the person has removed, as "pillar:<id>" or "goal:<id>". */
  unlinkedKey?: string | undefined;
  files: readonly File[];
}

/** A time on the calendar. An event is there unless the person chooses or types another one. */
export interface EventPlace {
  day: DayKey;
  start?: ClockTime | undefined;
  minutes?: number | undefined;
  allDay?: boolean | undefined;
}

export interface NewEvent {
  place?: EventPlace | undefined;
  day?: DayKey | undefined;
  start?: ClockTime | undefined;
  minutes?: number | undefined;
  allDay?: boolean | undefined;
  repeat?: RepeatRule | null;
  repeatDay?: DayKey;
  /** Minutes before the start, or -1 for no notification. */
  notice: number;
  calendarId: string;
  /** If absent, the event has the pillars of its calendar. */
  pillarIds?: readonly string[];
  /** The list that it belongs to. */
  boardId?: string;
  /** The id that was used in a failed attempt to create the event at Google. */
  newId?: string;
}

export interface NewHabit {
  /** The list that the person chose, or an empty string for none. */
  listId?: string;
  pillarIds: readonly string[];
  links: readonly ItemLink[];
}

export interface NewNote {
  notebookId: string | null;
  sketch: Sketch | undefined;
  showsSketch: boolean;
  pillarIds: readonly string[];
  links: readonly ItemLink[];
  files: readonly File[];
}

export interface NewGoal {
  pillarId: string | undefined;
  stage: GoalCategory;
  /** The title of the goal while the person creates its first pillar. */
  waitingTitle?: string | undefined;
}

/**
 * The typed texts. They are changed in place at each keystroke, without a redraw. Code that sets a text from outside
 * must replace the whole object, so that the fields are redrawn.
 */
export interface TypedTexts {
  title: string;
  /** When the title was typed, in milliseconds. */
  titleAt: number;
  /** The description of a task. */
  description: string;
  /** The text of a note, as HTML and as plain text. */
  html: string;
  text: string;
}

/** The content of the open Create sheet. Nothing of it is in the plan until the item is added. */
export interface NewItem {
  readonly store: PlanStore;
  readonly options: NewItemOptions;
  kind: CreateKind;
  typed: TypedTexts;
  /** Words of the title that must be kept as text. */
  keptWords: readonly string[];
  /** Whether the item gets the Priority Pin. */
  isPinned: boolean;
  /** The key of the editor for the note's text. */
  readonly noteKey: string;
  readonly task: NewTask;
  readonly event: NewEvent;
  readonly habit: NewHabit;
  readonly note: NewNote;
  readonly goal: NewGoal;
}

/** The default reminder of a new event, in minutes before its start. */
const usualNotice = 10;

/** The place of a new event that the sheet was opened for. */
function placeOf({ slot, day }: NewItemOptions): EventPlace | undefined {
  if (!slot) return day ? { day } : undefined;
  const { date, start, lengthMin: minutes, allDay } = slot;
  return { day: date, start, minutes, allDay: allDay === true || !start };
}

function newTask({ data }: PlanStore, options: NewItemOptions): NewTask {
  const { kind, board, pillarId, slot, fromNote, make } = options;
  const note = recordById(data.notes, fromNote);
  const boardListId = board && listIdOfBoard(data, board);
  const [onlyList, ...others] = pillarId ? pillarLists(data, pillarId) : [];
  const ownListId = boardListId ?? (board || others.length ? undefined : onlyList?.id);
  return {
    ownListId,
    boardTitle: board && !boardListId && make && kind === 'task' ? boardTitleOf(data, board.id) : undefined,
    ...(slot && { day: slot.date, ...(slot.start && { time: slot.start }) }),
    showsTime: false,
    deadline: null,
    deadlineTime: null,
    pillarIds: note ? pillarIdsOf(note) : [pillarId].filter((id) => id !== undefined),
    links: note ? [{ kind: 'note', id: note.id }] : [],
    files: [],
  };
}

/** The initial content of the Create sheet. */
export function newItem(store: PlanStore, options: NewItemOptions, calendarId: string): NewItem {
  const { pillarId, board, goalId, eventListId } = options;
  const pillarIds = pillarId ? [pillarId] : [];
  const notebookId = pillarId && pillarNotebookId(store.data, pillarId);
  const body = recordById(store.data.notes, options.fromNote)?.body ?? '';
  return reactive<NewItem>({
    store,
    options,
    kind: options.kind,
    typed: {
      title: options.title ?? '',
      titleAt: Date.now(),
      description: body.trim() && body,
      html: '',
      text: '',
    },
    keptWords: [],
    isPinned: false,
    noteKey: `newitem-note-${Date.now()}`,
    task: reactive(newTask(store, options)),
    event: reactive<NewEvent>({
      calendarId,
      notice: usualNotice,
      place: placeOf(options),
      ...(pillarId && { pillarIds }),
      ...(eventListId && { boardId: eventListId }),
    }),
    habit: reactive<NewHabit>({ pillarIds, links: [] }),
    note: reactive<NewNote>({
      notebookId: notebookId || (board || goalId ? null : (homeNotebookId(store.data) ?? null)),
      sketch: undefined,
      showsSketch: false,
      pillarIds,
      links: [],
      files: [],
    }),
    goal: reactive<NewGoal>({ pillarId, stage: 'goal' }),
  });
}

/** The pillar of a new goal: the chosen one, else the first one. */
export function newGoalPillarId(
  { data }: Pick<PlanStore, 'data'>,
  { pillarId }: NewGoal,
): string | undefined {
  return pillarId ?? userPillars(data)[0]?.id;
}

/**
 * The function by which another screen creates the record itself. It only applies to the kind that the sheet was opened
 * for.
 */
export function ownMaker({ kind, options }: NewItem): NewItemOptions['make'] {
  return kind === options.kind ? options.make : undefined;
}

/** Interprets the title of a new task or event. */
export function readTitle({ store, kind, typed, keptWords, task, event }: NewItem): SmartAddResult {
  const read = (noDates = false) =>
    readLineOf(store, typed.title, typed.titleAt, {
      keep: keptWords,
      // Events have no list or impact.
      plainSigns: kind === 'event',
      noDates,
      repeatsFrom: event.place?.day,
    });
  const line = read();
  if (kind !== 'task') return line;
  const { day, time, replacedTime } = task;
  const { scheduledFor, scheduledStart: start, repeat } = line;
  // If the person has chosen a time, another one in the title must mean something else.
  const isOtherTime = time !== undefined && start !== null && start !== time && start !== replacedTime;
  if (day === undefined) {
    return isOtherTime ? { ...read(true), scheduledFor: namesDay(line) ? scheduledFor : null, repeat } : line;
  }
  // The same goes for a date if they have chosen a day. But a time is one of that day.
  const isOnlyTime = day !== null && start !== null && !isOtherTime && !namesDay(line);
  return isOnlyTime ? line : read(true);
}

/** The list for a new task, if one is chosen, typed or given. */
export function newTaskListId({ task }: NewItem, line: SmartAddResult): string | undefined {
  return task.listId ?? line.destination?.listId ?? task.ownListId;
}

/**
 * The day of a new task. `madeFor` is the day that the task got from the screen that created it, such as a column for a
 * day. Without any of these, it is the default day of the list, and today if the person has chosen a time.
 */
export function newTaskDay(
  { store, options, task }: NewItem,
  line: SmartAddResult,
  listId: string | undefined,
  madeFor?: DayKey | null,
): DayKey | null {
  if (task.day !== undefined) return task.day;
  if (line.scheduledFor && namesDay(line)) return line.scheduledFor;
  const given = options.day === undefined ? madeFor : options.day;
  // Nobody means a morning that is over. In the evening, a typed "3am" is that of tomorrow on a page for today, too.
  if (given === todayKey() && line.scheduledFor && !task.time) return line.scheduledFor;
  const usual = given === undefined ? defaultNewTaskDay(store.data, listId) : null;
  return given ?? line.scheduledFor ?? usual ?? (task.time ? todayKey() : null);
}

/** Gives a new task a chosen time. If the title names one, that is replaced. */
export function chooseTime(task: NewTask, line: SmartAddResult, time: ClockTime | undefined): void {
  task.time = time;
  task.replacedTime = line.scheduledStart;
}

/** Gives a new task or event on a day a repeat rule that the person chose. */
export function chooseRepeat(item: NewTask | NewEvent, repeat: RepeatRule | null, day: DayKey | null): void {
  item.repeat = repeat;
  item.repeatDay = day ?? todayKey();
}

/** The repeat rule of a new task or event on a day. One that was chosen for another day follows to this one. */
export function newRepeat(
  { repeat, repeatDay }: NewTask | NewEvent,
  line: SmartAddResult,
  day: DayKey | null,
): RepeatRule | null {
  if (repeat === undefined) return typedRepeat(line);
  return repeat && repeatDay ? ruleOnNewDay(repeat, repeatDay, day ?? todayKey()) : repeat;
}

/** The reminder of a new task, if it has one. */
export function newReminder({ reminder }: NewTask, line: SmartAddResult): NewReminder | null {
  if (reminder !== undefined) return reminder;
  if (!line.remind) return null;
  const rule = typedReminderRule(line);
  return rule ? { kind: 'rule', rule } : { kind: 'first' };
}

/** Makes a new item one of another kind. A task and an event have the same chosen day, time and repetition. */
export function changeKind(item: NewItem, kind: CreateKind): void {
  const { kind: before, task, event } = item;
  const { place } = event;
  if (before === 'task') {
    // The place on the calendar for which the sheet was opened gives way to a typed one, unlike what was chosen.
    event.day = task.day && task.day !== place?.day ? task.day : undefined;
    event.start = task.time === place?.start ? undefined : task.time;
    if (task.repeat !== undefined) chooseRepeat(event, task.repeat, task.repeatDay ?? null);
  } else if (before === 'event') {
    if (event.day) task.day = event.day;
    if (event.start && !event.allDay) chooseTime(task, readTitle(item), event.start);
    if (event.repeat !== undefined) chooseRepeat(task, event.repeat, event.repeatDay ?? null);
  }
  item.kind = kind;
}

/** The pillar or goal that the title suggests, unless the person has removed this link. */
function namedLink({ unlinkedKey }: NewTask, { destination }: SmartAddResult): ItemLink | undefined {
  if (!destination || destination.kind === 'list') return undefined;
  const { kind, id } = destination;
  return `${kind}:${id}` === unlinkedKey ? undefined : { kind, id };
}

/** The pillars of a new task, including one that the title suggests. */
export function newTaskPillars(task: NewTask, line: SmartAddResult): string[] {
  const named = namedLink(task, line);
  return [...new Set(named?.kind === 'pillar' ? [...task.pillarIds, named.id] : task.pillarIds)];
}

/** The goals and notes that a new task is linked to, including a goal that the title suggests. */
export function newTaskLinks(task: NewTask, line: SmartAddResult): ItemLink[] {
  const named = namedLink(task, line);
  const isNew = named?.kind === 'goal' && !task.links.some(({ id }) => id === named.id);
  return isNew ? [...task.links, named] : [...task.links];
}

/** Returns the links with one added or removed. */
export function withLink(links: readonly ItemLink[], link: ItemLink, on: boolean): ItemLink[] {
  const others = links.filter(({ kind, id }) => kind !== link.kind || id !== link.id);
  return on ? [...others, link] : others;
}

/** Remembers whether the person accepts the link that the title suggests. */
function wantNamed(task: NewTask, { kind, id }: ItemLink, on: boolean): void {
  task.unlinkedKey = on ? undefined : `${kind}:${id}`;
}

/**
 * Sets the pillars of a new task. If the title suggests one of them, it is only linked for as long as the title names
 * it.
 */
export function setTaskPillars(
  task: NewTask,
  { destination }: SmartAddResult,
  pillarIds: readonly string[],
): void {
  const named = destination?.kind === 'pillar' ? destination.id : undefined;
  if (named) wantNamed(task, { kind: 'pillar', id: named }, pillarIds.includes(named));
  task.pillarIds = pillarIds.filter((id) => id !== named || task.pillarIds.includes(id));
}

/** Links a new task to a goal or note, or removes the link. */
export function setTaskLink(
  task: NewTask,
  { destination }: SmartAddResult,
  link: ItemLink,
  on: boolean,
): void {
  if (link.kind === destination?.kind && link.id === destination.id) wantNamed(task, link, on);
  task.links = withLink(task.links, link, on);
}
