import { nowStamp, todayKey } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { type AskedRing, ringOfTask } from '#plan/reminders/ring-obstacles.ts';
import { movedReminder } from '#plan/tasks/start-notifications.ts';
import { defaultReminder, type RuledReminder, ruleOfReminder } from '#plan/tasks/task-reminders.ts';
import type { SmartAddResult } from '#plan/typing/typed-line.ts';
import { type NewItem, type NewReminder, newReminder, newRepeat, newTaskDay } from './new-item.ts';

/** When a new task will be, and when it will remind, as its fields show them. */
export type PlannedTask = RuledReminder &
  Pick<Task, 'scheduledFor' | 'scheduledStart' | 'listId'> & {
    repeat: RepeatRule | null;
  };

function plannedReminder(
  plan: PlanDocument,
  reminder: NewReminder,
  planned: Pick<Task, 'scheduledFor' | 'scheduledStart' | 'listId' | 'goalId'>,
): RuledReminder {
  if (reminder.kind === 'first') return defaultReminder(planned, todayKey(), nowStamp());
  if (reminder.kind === 'at') return { remindAt: reminder.at, remindRule: null };
  const { rule: remindRule } = reminder;
  const ruled = { ...planned, remindAt: null, remindRule };
  return { remindAt: null, remindRule, ...movedReminder(plan, ruled) };
}

/** A new task as it would be saved now. */
export function plannedTask(item: NewItem, line: SmartAddResult, listId: string): PlannedTask {
  const { store, task } = item;
  const scheduledFor = newTaskDay(item, line, listId);
  const typedTime = line.scheduledStart === task.clearedTime ? null : line.scheduledStart;
  const scheduledStart = scheduledFor && (task.time ?? typedTime);
  const planned = { scheduledFor, scheduledStart, listId };
  const reminder = newReminder(task, line);
  return {
    ...planned,
    repeat: newRepeat(task, line, scheduledFor),
    ...(reminder
      ? plannedReminder(store.data, reminder, { ...planned, goalId: null })
      : { remindAt: null, remindRule: null }),
  };
}

/** What a new task asks to be reminded of, if it does. */
export function ringOfNewTask(plan: PlanDocument, planned: PlannedTask): AskedRing | undefined {
  // A new task that repeats reminds each time, and begins today if it has no day.
  const begins = { ...planned, scheduledFor: planned.scheduledFor ?? todayKey() };
  const remindRule = planned.remindRule ?? (planned.repeat && ruleOfReminder(begins));
  return ringOfTask(plan, { ...planned, remindRule, goalId: null, createdAt: new Date().toISOString() });
}
