import type { DayKey } from '#foundation/basic-types.ts';
import { localDateKey, minutesNow, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { ReminderRule, RepeatRule, Task } from '#plan/document/task-types.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { placeOfPage } from '#plan/lists/lists-on-pages.ts';
import { taskInSpace } from '#plan/lists/spaces.ts';
import { taskOrTwin } from '#plan/tasks/duplicate-tasks.ts';
import { defaultNewTaskDay } from '#plan/tasks/new-task-day.ts';
import { normalizeRepeatRule } from '#plan/tasks/repeat-rules.ts';
import { isHiddenForPlace } from '#plan/tasks/task-queries.ts';
import { firstReminderOffer, reminderAtForRule } from '#plan/tasks/task-reminders.ts';
import { parseTypedLine, type SmartAddResult, type TypedLineOptions } from '#plan/typing/typed-line.ts';
import type { ToastHook } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether a line names a day. A time without a day only implies one. */
export function namesDay({ understood }: SmartAddResult): boolean {
  return !understood.some(({ from }) => from === '');
}

/**
 * Interprets a line that was typed at a moment, in milliseconds. If it has been waiting over midnight, "tomorrow" and
 * "friday" still mean the day that they meant then.
 */
export function readLineOf(
  { data }: Pick<PlanStore, 'data'>,
  line: string,
  typedAt: number,
  options: TypedLineOptions = {},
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

/** Whoever asks to be reminded of something that repeats at a time means that time, also if it is over for today. */
export function typedReminderRule({ repeat, scheduledStart }: SmartAddResult): ReminderRule | null {
  return repeat && scheduledStart ? { daysBefore: 0, at: 'start' } : null;
}

/** The reminder of a new task whose line asks for one. */
function typedReminder(line: SmartAddResult, task: Task, today: DayKey): Changes<Task> {
  const remindRule = typedReminderRule(line);
  return remindRule
    ? { remindAt: reminderAtForRule(task, remindRule), remindRule }
    : firstReminderOffer(task, today);
}

/** The repeat rule that a typed line describes. */
export function typedRepeat({ repeat }: SmartAddResult): RepeatRule | null {
  return repeat && normalizeRepeatRule(repeat);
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

/** Whether the open page gathers tasks, but leaves out the list of this one. */
function isLeftOutHere({ data }: PlanStore, task: Task): boolean {
  const [page = '', search] = location.hash.slice(1).split('?', 2);
  const place =
    page === 'planner' ? page : placeOfPage(page || 'today', new URLSearchParams(search).get('q'));
  return place !== undefined && place !== 'notes' && isHiddenForPlace(data, task, place);
}

/**
 * What is said of a new task. In a space without lists, it goes to the Inbox, which that space doesn't show.
 * `shownList` is the list that is shown where the task was added.
 */
function taskAddedText(store: PlanStore, task: Task, shownList: string | null | undefined): string {
  const { data } = store;
  const where = `Task added to ${recordById(data.lists, task.listId)?.name ?? 'a list'}`;
  if (!taskInSpace(data, task)) return `${where}, outside this space`;
  const isShown = task.listId === shownList || !isLeftOutHere(store, task);
  return isShown ? 'Task added' : `${where}, which isn’t shown here`;
}

/** Tells that a task was added, with a button that opens it. `shownList` is the list that is shown where that was. */
export function tellTaskAdded(
  store: PlanStore,
  toast: ToastHook,
  id: string,
  shownList?: string | null,
): void {
  const added = recordById(store.data.tasks, id);
  if (!added) return;
  // Whoever has added the same task before now has one of them.
  const now = () => taskOrTwin(store.data, added);
  const open = () => openScreen('openTaskWindow', store, now()?.id ?? id);
  toast(taskAddedText(store, added, shownList), 'Open it', open, () => now() !== undefined);
}
