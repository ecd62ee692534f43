import type { DayKey, Impact } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, dateKeyOf, daysBetween, todayKey, weekStart } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { derived, derivedGroups } from '#plan/document/derived.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarHue } from '#plan/goals/pillar-colours.ts';
import { pillarById, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { pillarOfHabit } from '#plan/habits/habit-owners.ts';
import { listBoards, rootOfTask } from '#plan/lists/board-reads.ts';
import { isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import { type SpaceThing, thingInSpace } from '#plan/lists/spaces.ts';
import { impactOf } from '#plan/tasks/impact.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';

/** How long a building site lasts before it starts over. */
export type PlayPeriod = 'day' | 'week';

/** A task, or the mark of a habit on a day, in the form that the play scenes use. */
export interface PlayItem {
  /** The task's id, or "h:<habit id>:<day>". */
  id: string;
  title: string;
  hue: number;
  impact: Impact;
  pillar: string;
  pillarId: string;
  board: string;
  boardId: string;
  /** Whether it has the Priority Pin or high impact. */
  important: boolean;
  habit?: true;
  /** Only for planned items: whether the item is overdue, and the day for which it is planned. */
  overdue?: boolean;
  when?: DayKey;
}

/** The id of the group of items without a list or pillar. */
const noPlayGroup = 'none';

type BoardNames = ReadonlyMap<string, string>;

/** The names of the boards that the sidebar can show, hidden lists included. */
export const playBoardNames = derived(
  (plan): BoardNames =>
    new Map(listBoards(plan, { includeHidden: true }).map(({ id, name }) => [id, name] as const)),
);

/** Where an item belongs in the plan, and the colour that it gets from there. */
function placeOf(
  plan: PlanDocument,
  pillarId: string | null,
  boardId: string | undefined,
  boardNames: BoardNames,
): Pick<PlayItem, 'hue' | 'pillar' | 'pillarId' | 'board' | 'boardId'> {
  const pillar = pillarById(plan, pillarId);
  return {
    hue: pillarHue(plan, pillar),
    pillar: pillar?.name ?? 'No pillar',
    pillarId: pillar?.id ?? noPlayGroup,
    board: (boardId && boardNames.get(boardId)) || 'No list',
    boardId: boardId ?? noPlayGroup,
  };
}

/** A task in the form that the play scenes use. */
export function playItemOfTask(plan: PlanDocument, task: Task, boardNames: BoardNames): PlayItem {
  const impact = impactOf(task);
  return {
    id: task.id,
    title: task.title,
    impact,
    important: task.starred === true || impact === 'high',
    ...placeOf(plan, resolveTaskPillar(plan, task), rootOfTask(plan, task)?.id, boardNames),
  };
}

/** The mark of a habit on a day, in the form that the play scenes use. */
export function playItemOfHabit(
  plan: PlanDocument,
  habit: Habit,
  day: DayKey,
  boardNames: BoardNames,
): PlayItem {
  const impact = impactOf(habit);
  return {
    id: `h:${habit.id}:${day}`,
    title: habit.label,
    impact,
    important: impact === 'high',
    habit: true,
    ...placeOf(plan, pillarOfHabit(plan, habit), habit.projectId ?? rootOfTask(plan, habit)?.id, boardNames),
  };
}

/** The first and last day of a period: the current one, or the one that was `back` periods ago. */
export function periodWindow(period: PlayPeriod, back = 0): { from: DayKey; to: DayKey } {
  if (period === 'day') {
    const day = addDays(todayKey(), -back);
    return { from: day, to: day };
  }
  const from = addDays(weekStart(), -7 * back);
  return { from, to: addDays(from, 6) };
}

/** The days of a window, in order. */
export function daysOfWindow(from: DayKey, to: DayKey): DayKey[] {
  return Array.from({ length: daysBetween(from, to) + 1 }, (_, index) => addDays(from, index));
}

// The zone is a parameter because the day of a stored time depends on it.
const tasksByDoneDay = derivedGroups(
  'tasks',
  (_plan, _zone: string) =>
    ({ status, doneAt }) =>
      status === 'done' && doneAt ? [dateKeyOf(doneAt)] : [],
);

const doneMarksByDay = derivedGroups(
  'habitEntries',
  () =>
    ({ state, date }) =>
      state === 'done' ? [date] : [],
);

const isShown = (plan: PlanDocument, thing: SpaceThing) =>
  thingInSpace(plan, thing) && !isSecludedItem(plan, thing);

/** What was finished in a window in the current space, in the order of finishing; nothing of secluded lists. */
export function finishedItems(plan: PlanDocument, from: DayKey, to: DayKey): PlayItem[] {
  const boardNames = playBoardNames(plan);
  const doneTasks = tasksByDoneDay(plan, currentTimeZone());
  const doneMarks = doneMarksByDay(plan);
  const days = daysOfWindow(from, to);
  const tasks = days
    .flatMap((day) => doneTasks.get(day) ?? [])
    .filter((task) => isShown(plan, { task }))
    .map((task) => ({ at: task.doneAt ?? '', item: playItemOfTask(plan, task, boardNames) }));
  const marks = days
    .flatMap((day) => doneMarks.get(day) ?? [])
    .flatMap(({ habitId, date }) => {
      const habit = recordById(plan.habits, habitId);
      // The plan does not store at what time of day a habit was done, so it counts as noon.
      return habit && isShown(plan, { habit })
        ? [{ at: `${date}T12:00:00`, item: playItemOfHabit(plan, habit, date, boardNames) }]
        : [];
    });
  return [...tasks, ...marks].sort((a, b) => compareKeys(a.at, b.at)).map(({ item }) => item);
}

/** The day for which a task is planned, or else its deadline. */
export function plannedDay(task: Pick<Task, 'scheduledFor' | 'deadline'>): DayKey | null {
  return task.scheduledFor || task.deadline || null;
}

/** The open tasks that are planned for a window, and all overdue ones, sorted by day. */
export function plannedItems(plan: PlanDocument, from: DayKey, to: DayKey): PlayItem[] {
  const today = todayKey();
  const boardNames = playBoardNames(plan);
  return openTasks(plan)
    .flatMap((task) => {
      const when = plannedDay(task);
      if (!when || when > to) return [];
      const overdue = when < today || Boolean(task.deadline && task.deadline < today);
      return overdue || when >= from ? [{ task, when, overdue }] : [];
    })
    .sort((a, b) => compareKeys(a.when, b.when))
    .map(({ task, when, overdue }) => ({ ...playItemOfTask(plan, task, boardNames), when, overdue }));
}
