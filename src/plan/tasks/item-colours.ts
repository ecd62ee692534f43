import type { BoardRef } from '#foundation/basic-types.ts';
import { type HueShade, hueColor, hueShade } from '#foundation/hue-colours.ts';
import { recordById } from '#foundation/records.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskDotColor } from '#plan/goals/pillar-colours.ts';
import { pillarById, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { habitRoot, pillarOfHabit } from '#plan/habits/habit-owners.ts';
import { boardRecord, calendarOfRoot, rootOfTask } from '#plan/lists/board-reads.ts';

/** The shades in which a calendar's tasks can be drawn. */
export const taskShades: readonly { id: HueShade; label: string }[] = [
  { id: 'dark', label: 'Dark' },
  { id: 'same', label: 'Same' },
  { id: 'light', label: 'Light' },
  { id: 'muted', label: 'Muted' },
];

/** The colour of the tasks on a calendar's lists. */
export function calendarTaskShade(source: Pick<CalendarSource, 'hue' | 'taskShade'>): string {
  return hueShade(source.hue, source.taskShade ?? 'light');
}

/** The colour that everything on a board is drawn in, if it has one: its own hue, else its calendar's. */
function colourFromRoot(plan: PlanDocument, root: BoardRef | undefined): string | undefined {
  if (!root) return undefined;
  const hue = boardRecord(plan, root)?.hue;
  if (hue != null) return hueColor(hue);
  const source = recordById(plan.calendar?.sources, calendarOfRoot(plan, root.kind, root.id));
  return source && calendarTaskShade(source);
}

/** The colour of a task: from the board it belongs to, else from its pillar. */
export function taskItemColor(
  plan: PlanDocument,
  task: Pick<Task, 'goalId' | 'listId' | 'pillarId'>,
): string {
  return (
    colourFromRoot(plan, rootOfTask(plan, task)) ??
    taskDotColor(plan, pillarById(plan, resolveTaskPillar(plan, task)))
  );
}

/** The colour of a habit: from the goal or project it belongs to, else from its pillar. */
export function habitItemColor(
  plan: PlanDocument,
  habit: Pick<Habit, 'goalId' | 'projectId' | 'pillarId'>,
): string {
  const { kind, id } = habitRoot(habit);
  const root: BoardRef | undefined = kind === 'goal' || kind === 'project' ? { kind, id } : undefined;
  return colourFromRoot(plan, root) ?? taskDotColor(plan, pillarById(plan, pillarOfHabit(plan, habit)));
}
