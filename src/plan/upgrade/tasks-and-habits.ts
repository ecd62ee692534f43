import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { leaveGoogleTask } from '#plan/calendar/google-removals.ts';
import type { BoardFields, TaskDefaults } from '#plan/document/board-types.ts';
import type { Habit, HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { boardInPlaceOf } from '#plan/lists/converted-boards.ts';
import { ensureInbox } from '#plan/lists/inbox.ts';
import { reminderAtForRule, ruleOfReminder } from '#plan/tasks/task-reminders.ts';

/** Earlier versions stored whether a task was for work. */
interface WithWork {
  work?: unknown;
}

/** Every kind of board once had defaults for its tasks. */
interface WithDefaults {
  taskDefaults?: (TaskDefaults & WithWork) | null;
}

/** Moves tasks whose list is gone to the Inbox, and gives another kind to tasks of a kind that no longer exists. */
export function mendTasks(plan: PlanDocument): void {
  const inbox = ensureInbox(plan);
  const lists = new Set(plan.lists.map((list) => list.id));
  // What was on a list that is a goal again goes to the goal later.
  const isLost = ({ listId: id }: Task) => !lists.has(id) && !boardInPlaceOf(plan, { kind: 'list', id });
  for (const task of plan.tasks) {
    if (task.kind === 'decision') task.kind = 'action';
    task.decision ??= null;
    task.waiting ??= null;
    if (isLost(task)) task.listId = inbox.id;
  }
}

/** Gives habits the status that they once did not have, and turns their old number of times a week into a rule. */
export function mendHabits(plan: PlanDocument): void {
  for (const habit of plan.habits) {
    habit.status ??= 'tracking';
    habit.recurrence = currentRecurrence(habit);
  }
}

function currentRecurrence({ recurrence, timesPerWeek }: Habit): HabitRecurrence {
  if (!recurrence) {
    return timesPerWeek >= 7
      ? { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] }
      : { kind: 'quota', times: Math.max(1, timesPerWeek), per: 'week' };
  }
  if (recurrence.kind !== 'quota' || recurrence.per) return recurrence;
  const { timesPerWeek: times = timesPerWeek, ...rest }: typeof recurrence & { timesPerWeek?: number } =
    recurrence;
  return { ...rest, times: Math.max(1, times), per: 'week' };
}

/** Turns the marks of earlier versions, which could only say "done", into entries. */
export function turnMarksIntoEntries(plan: PlanDocument): void {
  if (!plan.habitMarks.length) return;
  const entries = plan.habitEntries;
  const keyOf = (mark: { habitId: string; date: DayKey }) => `${mark.habitId}|${mark.date}`;
  const marked = new Set(entries.map(keyOf));
  for (const mark of plan.habitMarks) {
    if (marked.has(keyOf(mark))) continue;
    marked.add(keyOf(mark));
    entries.push({ habitId: mark.habitId, date: mark.date, state: 'done' });
  }
  plan.habitEntries = entries;
  plan.habitMarks = [];
}

/** Makes a habit begin no later than its first entry. */
export function startHabitsAtFirstEntry(plan: PlanDocument): void {
  const first = new Map<string, DayKey>();
  for (const { habitId, date } of plan.habitEntries) {
    const known = first.get(habitId);
    if (known === undefined || date < known) first.set(habitId, date);
  }
  for (const habit of plan.habits) {
    const date = first.get(habit.id);
    if (!habit.createdAt) habit.createdAt = date ?? todayKey();
    else if (date !== undefined && date < habit.createdAt) habit.createdAt = date;
  }
}

/** Copies the priority of tasks and habits into their impact, which is its new name. */
export function nameImpact(plan: PlanDocument): void {
  const nameIn = (items: (Task | Habit)[]) => {
    for (const item of items) if (item.impact === undefined && item.priority) item.impact = item.priority;
  };
  nameIn(plan.tasks);
  nameIn(plan.habits);
}

/** Removes the mark that tells whether a task was for work. */
export function dropWorkMarks(plan: PlanDocument): void {
  for (const task of plan.tasks as (Task & WithWork)[]) delete task.work;
  const boards: (BoardFields & WithDefaults)[] = [...plan.lists, ...plan.goals, ...plan.projects];
  for (const board of boards) {
    if (!board.taskDefaults) continue;
    delete board.taskDefaults.work;
    if (!Object.keys(board.taskDefaults).length) delete board.taskDefaults;
  }
}

/** Makes open tasks notify as their board says. Earlier versions stored this on every task. */
export function letTasksNotifyAsTheirBoard(plan: PlanDocument): void {
  for (const task of plan.tasks) if (task.status === 'open') delete task.notify;
}

/** Whether the reminder of a task was chosen after the task had begun to repeat, and so for this occurrence only. */
const hasOwnReminder = ({ fieldAt = {} }: Task) => (fieldAt.remindAt ?? '') > (fieldAt.repeat ?? '');

/**
 * Lets repeating tasks remind each time, if their series has begun with a reminder. Earlier versions reminded of the
 * first occurrence only.
 */
export function remindOfEveryRepeat({ tasks }: PlanDocument): void {
  for (const task of tasks) {
    if (task.status !== 'open' || !task.repeat) continue;
    const first = recordById(tasks, task.seriesId) ?? task;
    if ([task, first].some((each) => each.remindRule || hasOwnReminder(each))) continue;
    const rule = ruleOfReminder(first);
    if (!rule) continue;
    task.remindRule = rule;
    task.remindAt ??= reminderAtForRule(task, rule);
  }
}

/** Leaves in Google what was set aside here. Earlier versions kept it there, so it may have been written in. */
export function leaveSetAsideInGoogle({ tasks }: PlanDocument): void {
  for (const task of tasks) if (task.status === 'released' && task.gtaskId) leaveGoogleTask(task);
}
