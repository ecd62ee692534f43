import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { localDateKey, minutesNow, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { withoutTail } from '#foundation/text.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { taskInSpace } from '#plan/lists/spaces.ts';
import { defaultNewTaskDay } from '#plan/tasks/new-task-day.ts';
import { keepToDay } from '#plan/tasks/repeat-choices.ts';
import { normalizeRepeatRule } from '#plan/tasks/repeat-rules.ts';
import { defaultReminder, reminderAtForRule } from '#plan/tasks/task-reminders.ts';
import { plainWord } from '#plan/typing/phrase-words.ts';
import { readRelativePhrase } from '#plan/typing/phrases.ts';
import { parseTypedLine, type SmartAddResult, type TypedLineOptions } from '#plan/typing/typed-line.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether a line says in how many minutes or hours something is, like "check the oven in 15 minutes". */
function namesMoment({ understood }: SmartAddResult): boolean {
  return understood.some(({ from }) => {
    const words = from.split(/\s+/).map((word) => plainWord(withoutTail(word, '.,;:!')));
    const phrase = readRelativePhrase(words);
    return phrase !== null && 'minutes' in phrase;
  });
}

/** The day and time that the person has chosen for a line, apart from its words. Null for none. */
export interface ChosenTime {
  day?: DayKey | null | undefined;
  time?: ClockTime | null | undefined;
}

/** Whether a line names a day. A time without a day stands for today. */
export function namesDay({ understood }: SmartAddResult): boolean {
  return !understood.some(({ from }) => from === '');
}

/**
 * Interprets a line that was typed at a moment, in milliseconds. Whoever names a moment from now is reminded exactly then,
 * and whoever asks to be reminded every day at a time, always at that time, also if it is over for today. If the person
 * has chosen a day, a date in the line must mean something else. A time alone is one of that day, unless they have
 * chosen that, too.
 */
export function readLineOf(
  store: Pick<PlanStore, 'data'>,
  text: string,
  typedAt: number,
  options: TypedLineOptions = {},
  { day, time }: ChosenTime = {},
): SmartAddResult {
  let line = readWhenTyped(store, text, typedAt, options);
  if (day !== undefined && (!day || time !== undefined || namesDay(line)))
    line = readWhenTyped(store, text, typedAt, { ...options, noDates: true });
  const isEachTime = line.remind && line.repeat && line.scheduledStart;
  if (line.remindRule || !(isEachTime || namesMoment(line))) return line;
  return { ...line, remind: true, remindRule: { daysBefore: 0, at: 'start' } };
}

/** If a line has been waiting over midnight, "tomorrow" and "friday" still mean the day that they meant then. */
function readWhenTyped(
  { data }: Pick<PlanStore, 'data'>,
  line: string,
  typedAt: number,
  options: TypedLineOptions,
): SmartAddResult {
  const today = todayKey();
  const moment = new Date(typedAt);
  const typedOn = localDateKey(moment);
  if (typedOn !== today) {
    const asTyped = parseTypedLine(data, line, typedOn, { ...options, nowMin: minutesNow(moment) });
    // Nothing new is planned for a day that is over.
    if (asTyped.scheduledFor && asTyped.scheduledFor >= today) return asTyped;
  }
  return parseTypedLine(data, line, today, options);
}

/** The fields of a task that a typed line sets, other than its title, list, day and repeat rule. */
export function typedFields({ estimateMin, impact, shortlisted }: SmartAddResult): Changes<Task> {
  return {
    ...(estimateMin && { estimateMin }),
    ...(impact && { impact }),
    ...(shortlisted && { shortlisted }),
  };
}

/** The reminder of a new task whose line asks for one. */
function typedReminder({ remindRule }: SmartAddResult, task: Task, today: DayKey): Changes<Task> {
  if (!remindRule) return defaultReminder(task, today);
  return { remindAt: reminderAtForRule(task, remindRule), remindRule };
}

/** The repeat rule that a typed line describes. */
export function typedRepeat({ repeat, scheduledFor, saysDay }: SmartAddResult): RepeatRule | null {
  const rule = repeat && normalizeRepeatRule(repeat);
  return rule && scheduledFor && saysDay ? keepToDay(rule, scheduledFor) : rule;
}

/**
 * What is said of a task that doesn't ring, though its title sounds like it, as in "take pill every 8 hours", or whose
 * title names other days than its own, as in "holiday 10-17 July".
 */
export function unreadTimeText(
  { soundsTimed, isHalfRead }: SmartAddResult,
  { scheduledFor, scheduledStart, remindAt }: Pick<Task, 'scheduledFor' | 'scheduledStart' | 'remindAt'>,
): string {
  if (soundsTimed && !scheduledStart && !remindAt) return 'No time was understood, so nothing will ring.';
  if (!isHalfRead) return '';
  return scheduledFor ? 'No other day was understood.' : 'No day was understood.';
}

/** Counts typed lines that contained more than a title. */
export function countUnderstood({ understood }: SmartAddResult): void {
  if (understood.length) trackEvent('quick_add_parsed', { items: understood.length });
}

/**
 * Creates a task without interpreting its title. It gets the default day of its list. The caller wraps this in a batch.
 */
export function addPlainTask(store: PlanStore, title: string, listId?: string | null): string {
  const task = store.addTask(title);
  if (listId && listId !== task.listId) store.moveTaskToList(task.id, listId);
  const day = defaultNewTaskDay(store.data, task.listId);
  if (day) store.scheduleTask(task.id, day);
  return task.id;
}

/** Creates the task that a line describes, as one step to undo. Returns its id. `typedAt` is in milliseconds. */
export function addTypedTask(
  store: PlanStore,
  text: string,
  listId?: string | null,
  typedAt = Date.now(),
): string {
  const today = todayKey();
  const line = readLineOf(store, text, typedAt);
  const { title, destination, scheduledFor, scheduledStart, remind } = line;
  const repeat = typedRepeat(line);
  const added = store.batch('Added a task', () => {
    const task = store.addTask(title || text);
    const { id } = task;
    if (listId && listId !== task.listId) store.moveTaskToList(id, listId);
    if (destination) store.applyDestination(id, destination);
    const day = scheduledFor ?? defaultNewTaskDay(store.data, task.listId, today) ?? (repeat && today);
    if (day) store.scheduleTask(id, day, scheduledStart);
    store.updateTask(id, typedFields(line));
    if (remind) store.updateTask(id, typedReminder(line, recordById(store.data.tasks, id) ?? task, today));
    if (repeat) store.setTaskRepeat(id, repeat);
    return id;
  });
  countUnderstood(line);
  return added;
}

/** What is said of a new task. In a space without lists, it goes to the Inbox, which that space doesn't show. */
export function taskAddedText({ data }: PlanStore, task: Task | undefined): string {
  if (!task || taskInSpace(data, task)) return 'Task added';
  return `Task added to ${recordById(data.lists, task.listId)?.name ?? 'a list'}, outside this space`;
}
