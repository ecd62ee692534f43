import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { defaultNewTaskDay } from '#plan/tasks/new-task-day.ts';
import { keepToDay } from '#plan/tasks/repeat-choices.ts';
import { normalizeRepeatRule } from '#plan/tasks/repeat-rules.ts';
import { firstReminderOffer } from '#plan/tasks/task-reminders.ts';
import { parseTypedLine, type SmartAddResult } from '#plan/typing/typed-line.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a typed line says of a task beside its title, place, day and repeating. */
export function typedFields({ estimateMin, impact, shortlisted }: SmartAddResult): Changes<Task> {
  return {
    ...(estimateMin && { estimateMin }),
    ...(impact && { impact }),
    ...(shortlisted && { shortlisted }),
  };
}

/** How that repeats which a typed line describes. */
export function typedRepeat({ repeat, scheduledFor, saysDay }: SmartAddResult): RepeatRule | null {
  const rule = repeat && normalizeRepeatRule(repeat);
  return rule && scheduledFor && saysDay ? keepToDay(rule, scheduledFor) : rule;
}

/** Counts that a typed line held more than a title. */
export function countUnderstood({ understood }: SmartAddResult): void {
  if (understood.length) trackEvent('quick_add_parsed', { items: understood.length });
}

/** Makes a task whose title is not read, on its list and with the day that the list gives; the caller batches. */
export function addPlainTask(store: PlanStore, title: string, listId?: string | null): string {
  const task = store.addTask(title);
  if (listId && listId !== task.listId) store.moveTaskToList(task.id, listId);
  const day = defaultNewTaskDay(store.data, task.listId);
  if (day) store.scheduleTask(task.id, day);
  return task.id;
}

/** Makes the task that a typed line describes, in one step, and gives its id. */
export function addTypedTask(store: PlanStore, text: string, listId?: string | null): string {
  const today = todayKey();
  const line = parseTypedLine(store.data, text, today);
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
    if (repeat) store.setTaskRepeat(id, repeat);
    if (remind) store.updateTask(id, firstReminderOffer(recordById(store.data.tasks, id) ?? task, today));
    return id;
  });
  countUnderstood(line);
  return added;
}
