import type { ClockTime, DayKey, Impact, ItemLink, MinuteStamp } from '#foundation/basic-types.ts';
import { minutesNow, minutesOf, padClock, todayKey } from '#foundation/dates.ts';
import { remembered } from '#foundation/reads.ts';
import { recordById } from '#foundation/records.ts';
import { addMinutesToClock } from '#plan/calendar/event-form.ts';
import { minutesUntil } from '#plan/calendar/event-timing.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import type { ReminderRule, RepeatRule } from '#plan/document/task-types.ts';
import type { GoalCategory } from '#plan/goals/goal-categories.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { boardTitleOf } from '#plan/lists/board-reads.ts';
import { listIdOfBoard } from '#plan/lists/owned-lists.ts';
import { pillarLists } from '#plan/lists/pillar-lists.ts';
import { pillarNotebookId } from '#plan/notes/pillar-notebooks.ts';
import { defaultNewTaskDay } from '#plan/tasks/new-task-day.ts';
import { parseTypedLine, type SmartAddResult } from '#plan/typing/typed-line.ts';
import type { CreateKind, NewItemOptions } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { typedRepeat } from './typed-task.ts';

/** When a new task reminds: at the time that fits it first, by a rule, or at one moment. */
export type NewReminder =
  { kind: 'first' } | { kind: 'rule'; rule: ReminderRule } | { kind: 'at'; at: MinuteStamp };

// What the Create sheet draws from what follows is drawn again when a field is given another value. One that is absent was not touched
// by the person: the typed line decides, then the defaults.

export interface NewTask {
  /** The list picked by hand. */
  listId?: string | undefined;
  /** The list that the sheet was opened for. */
  ownListId: string | undefined;
  /** The board that takes the task without having a list of its own. */
  boardTitle: string | undefined;
  /** Null for no day. */
  day?: DayKey | null | undefined;
  time?: ClockTime | undefined;
  /** The typed time that was cleared in its field. */
  clearedTime?: ClockTime | null | undefined;
  showsTime: boolean;
  deadline: DayKey | null;
  deadlineTime: ClockTime | null;
  /** Null for none. */
  reminder?: NewReminder | null;
  impact?: Impact;
  repeat?: RepeatRule | null;
  pillarIds: readonly string[];
  links: readonly ItemLink[];
  /** What the line names but the person took off, as "pillar:<id>" or "goal:<id>". */
  unlinkedKey?: string | undefined;
  files: readonly File[];
}

export interface NewEvent {
  day?: DayKey | undefined;
  start?: ClockTime | undefined;
  minutes?: number | undefined;
  /** An end that was picked before the start. It is shown as it is, and nothing is saved with it. */
  earlyEnd?: ClockTime | undefined;
  allDay?: boolean | undefined;
  repeat?: RepeatRule | null;
  /** Minutes before the start; -1 for no notification. */
  notice: number;
  calendarId: string;
  /** Absent: those of its calendar. */
  pillarIds?: readonly string[];
  /** The id by which it was already tried to make it at Google. */
  newId?: string;
}

export interface NewHabit {
  /** Picked by hand; blank for no list. */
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
  /** Its title, while the first pillar is made for it. */
  waitingTitle?: string | undefined;
}

/**
 * What is typed, letter by letter. The letters are put into it and noted by nobody, or each would have the whole screen
 * looked through; who sets a text that is shown gives the item another one of these.
 */
export interface TypedTexts {
  title: string;
  /** What is written about a task. */
  description: string;
  /** The text of a note, with its markup and without. */
  html: string;
  text: string;
}

/** What the Create sheet holds while it is open. Nothing of it is in the plan until it is added. */
export interface NewItem {
  readonly store: PlanStore;
  readonly options: NewItemOptions;
  kind: CreateKind;
  typed: TypedTexts;
  /** Words of the title that are to stay words. */
  keptWords: readonly string[];
  /** The Priority Pin. */
  isPinned: boolean;
  /** Names the editor of the note's text. */
  readonly noteKey: string;
  readonly task: NewTask;
  readonly event: NewEvent;
  readonly habit: NewHabit;
  readonly note: NewNote;
  readonly goal: NewGoal;
}

const latestDefaultStart = 23 * 60;
const defaultEventMinutes = 60;
/** How many minutes before it a new event reminds. */
export const usualNotice = 10;

/** The next half hour, at most eleven in the evening. */
export function nextHalfHour(now: number = minutesNow()): ClockTime {
  return padClock(Math.min(latestDefaultStart, Math.ceil((now + 1) / 30) * 30));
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

/** What the Create sheet begins with. */
export function newItem(store: PlanStore, options: NewItemOptions, calendarId: string): NewItem {
  const { pillarId } = options;
  const pillarIds = pillarId ? [pillarId] : [];
  const body = recordById(store.data.notes, options.fromNote)?.body ?? '';
  return remembered<NewItem>({
    store,
    options,
    kind: options.kind,
    typed: { title: options.title ?? '', description: body.trim() && body, html: '', text: '' },
    keptWords: [],
    isPinned: false,
    noteKey: `newitem-note-${Date.now()}`,
    task: remembered(newTask(store, options)),
    event: remembered<NewEvent>({ notice: usualNotice, calendarId, ...(pillarId && { pillarIds }) }),
    habit: remembered<NewHabit>({ pillarIds, links: [] }),
    note: remembered<NewNote>({
      notebookId: pillarId ? pillarNotebookId(store.data, pillarId) : null,
      sketch: undefined,
      showsSketch: false,
      pillarIds,
      links: [],
      files: [],
    }),
    goal: remembered<NewGoal>({ pillarId, stage: 'goal' }),
  });
}

/** The pillar of a new goal: the chosen one, else the first that there is. */
export function newGoalPillarId(
  { data }: Pick<PlanStore, 'data'>,
  { pillarId }: NewGoal,
): string | undefined {
  return pillarId ?? userPillars(data)[0]?.id;
}

/** What makes the record in place of the sheet. It makes one kind only, and the person may have changed that. */
export function ownMaker({ kind, options }: NewItem): NewItemOptions['make'] {
  return kind === options.kind ? options.make : undefined;
}

/** Reads the title of a new task or event as it is typed now. */
export function readTitle({ store, kind, typed, keptWords, task, options }: NewItem): SmartAddResult {
  const { title } = typed;
  // An event has no place, impact or short list: such words are part of its title.
  const signs = kind === 'event' ? title.split(/\s+/).filter((word) => /^[#!]/.test(word)) : [];
  return parseTypedLine(store.data, title, todayKey(), {
    keep: [...keptWords, ...signs],
    // Once the day was picked, whatever date stands in the title is about something else.
    noDates: kind === 'task' && task.day !== undefined,
    repeatsFrom: options.slot?.date ?? options.day ?? undefined,
  });
}

/** Whether a line names a day itself; a time without one means today. */
function namesDay({ understood }: SmartAddResult): boolean {
  return !understood.some(({ from }) => from === '');
}

/** The list that a new task goes to, if anything says so. */
export function newTaskListId({ task }: NewItem, line: SmartAddResult): string | undefined {
  return task.listId ?? line.destination?.listId ?? task.ownListId;
}

/**
 * The day of a new task. One who makes the task himself may have given it a day already, as the column does in which
 * it is made; otherwise the list has a say.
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
  return given ?? line.scheduledFor ?? (given === undefined ? defaultNewTaskDay(store.data, listId) : null);
}

/** How a new task or event repeats. */
export function newRepeat({ repeat, day }: NewTask | NewEvent, line: SmartAddResult): RepeatRule | null {
  if (repeat !== undefined) return repeat;
  // Once another day was picked, it is not the one in the line that counts.
  return typedRepeat(day === undefined ? line : { ...line, saysDay: false });
}

/** When a new task reminds, if it does. */
export function newReminder({ reminder }: NewTask, line: SmartAddResult): NewReminder | null {
  if (reminder !== undefined) return reminder;
  return line.remind ? { kind: 'first' } : null;
}

/** The pillar or goal that the title names, unless the person took it off. */
function namedLink({ unlinkedKey }: NewTask, { destination }: SmartAddResult): ItemLink | undefined {
  if (!destination || destination.kind === 'list') return undefined;
  const { kind, id } = destination;
  return `${kind}:${id}` === unlinkedKey ? undefined : { kind, id };
}

/** The pillars of a new task's own. */
export function newTaskPillars(task: NewTask, line: SmartAddResult): string[] {
  const named = namedLink(task, line);
  return [...new Set(named?.kind === 'pillar' ? [...task.pillarIds, named.id] : task.pillarIds)];
}

/** The goals and notes that a new task is tied to. */
export function newTaskLinks(task: NewTask, line: SmartAddResult): ItemLink[] {
  const named = namedLink(task, line);
  const isNew = named?.kind === 'goal' && !task.links.some(({ id }) => id === named.id);
  return isNew ? [...task.links, named] : [...task.links];
}

/** Links with one more or one less. */
export function withLink(links: readonly ItemLink[], link: ItemLink, on: boolean): ItemLink[] {
  const others = links.filter(({ kind, id }) => kind !== link.kind || id !== link.id);
  return on ? [...others, link] : others;
}

/** Notes whether the person wants what the title names. */
function wantNamed(task: NewTask, { kind, id }: ItemLink, on: boolean): void {
  task.unlinkedKey = on ? undefined : `${kind}:${id}`;
}

/** Gives a new task its pillars. The one that the title names stays tied to the title. */
export function setTaskPillars(
  task: NewTask,
  { destination }: SmartAddResult,
  pillarIds: readonly string[],
): void {
  const named = destination?.kind === 'pillar' ? destination.id : undefined;
  if (named) wantNamed(task, { kind: 'pillar', id: named }, pillarIds.includes(named));
  task.pillarIds = pillarIds.filter((id) => id !== named || task.pillarIds.includes(id));
}

/** Ties a new task to a goal or note, or unties it. */
export function setTaskLink(
  task: NewTask,
  { destination }: SmartAddResult,
  link: ItemLink,
  on: boolean,
): void {
  if (link.kind === destination?.kind && link.id === destination.id) wantNamed(task, link, on);
  task.links = withLink(task.links, link, on);
}

/** When a new event takes place. */
export interface NewEventTime {
  day: DayKey;
  allDay: boolean;
  start: ClockTime;
  end: ClockTime;
  minutes: number;
  /** An end that was picked although it lies before the start. */
  earlyEnd?: ClockTime | undefined;
}

/** The clock time some minutes later, past midnight too. */
export function clockAfter(start: ClockTime, minutes: number): ClockTime {
  return padClock((minutesOf(start) + minutes) % (24 * 60));
}

/** When a new event takes place: as picked, else as typed, else as the calendar was pressed or shows. */
export function newEventTime({ options, event }: NewItem, line: SmartAddResult): NewEventTime {
  const { slot } = options;
  const start = event.start ?? line.scheduledStart ?? slot?.start ?? nextHalfHour();
  // The start may have changed since.
  const untilEnd = event.earlyEnd && minutesUntil(start, event.earlyEnd);
  const minutes = untilEnd || (event.minutes ?? line.estimateMin ?? slot?.lengthMin ?? defaultEventMinutes);
  const given = slot?.date ?? options.day;
  const isAllDaySlot = slot !== undefined && (slot.allDay === true || !slot.start);
  return {
    // A time typed alone means the day that was pressed, not today.
    day: event.day ?? (namesDay(line) || !given ? line.scheduledFor : null) ?? given ?? todayKey(),
    allDay: event.allDay ?? (isAllDaySlot && !line.scheduledStart),
    start,
    minutes,
    end: addMinutesToClock(start, minutes),
    earlyEnd: untilEnd ? undefined : event.earlyEnd,
  };
}

/** The time of a new event that was pressed on the calendar or picked; none when the title and the clock decide. */
export function chosenEventTime(item: NewItem): Omit<NewEventTime, 'end' | 'earlyEnd'> | undefined {
  const { options, event } = item;
  if (!options.slot && !options.day && !event.day && !event.start) return undefined;
  const { end: _, earlyEnd: __, ...time } = newEventTime(item, readTitle(item));
  return time;
}

/** Whether something new is where the calendar was pressed for it, and so shows without being told. */
export function isWherePressed(
  { options: { slot } }: NewItem,
  day: DayKey | null | undefined,
  start: ClockTime | null | undefined,
): boolean {
  return slot !== undefined && slot.date === day && (slot.start === undefined || slot.start === start);
}
