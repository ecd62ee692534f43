import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { dateKeyOf, stampToLocalDate } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { Goal, Project } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { doneDaysOf } from '#plan/habits/habit-marks.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { uniqueIds } from '#plan/links/record-links.ts';
import { isSecludedItem, ownListIds } from '#plan/lists/lists-on-pages.ts';
import { measureNumberText } from './goal-measures.ts';
import { goalsWorkedFor } from './goal-queries.ts';
import { projectOfTask } from './pillars.ts';

/** Something that has happened to a goal or project. */
export interface TimelineEntry {
  /** A moment or a day. */
  at: string;
  kind: 'done' | 'released' | 'habit' | 'project' | 'measure' | 'set';
  text: string;
  detail?: string;
}

const closedTasksByBoard = derivedGroups('tasks', (plan) => {
  const goalsOf = goalsWorkedFor(plan);
  return (task) => {
    if (task.status === 'open') return [];
    const project = projectOfTask(plan, task);
    return uniqueIds([...goalsOf(task), project?.id, project?.goalId]);
  };
});

/** The closed tasks of a goal or project by name, without those that show on the page of a secluded list only. */
function taskEntries(plan: PlanDocument, ownerId: string): TimelineEntry[] {
  const own = ownListIds(plan, ownerId);
  const tasks = closedTasksByBoard(plan).get(ownerId) ?? [];
  const named = tasks.filter((task) => !isSecludedItem(plan, { task }, own));
  return named.flatMap(({ status, doneAt, releasedAt, releasedReason, title }): TimelineEntry[] => {
    if (status === 'done' && doneAt) return [{ at: doneAt, kind: 'done', text: title }];
    if (status !== 'released' || !releasedAt) return [];
    const detail = releasedReason ? `Set aside — ${releasedReason}` : 'Set aside';
    return [{ at: releasedAt, kind: 'released', text: title, detail }];
  });
}

/** The moment of a clock time on a day, in the plan's time zone. In another zone it could be on a different day. */
const momentOf = (day: DayKey, clock: ClockTime): string => stampToLocalDate(`${day}T${clock}`).toISOString();

/** The days on which habits were kept. */
function habitEntries(plan: PlanDocument, habits: readonly Habit[]): TimelineEntry[] {
  const counts = new Map<DayKey, number>();
  for (const { id } of habits) {
    for (const day of doneDaysOf(plan, id)) counts.set(day, (counts.get(day) ?? 0) + 1);
  }
  return [...counts].map(([day, count]) => ({
    at: momentOf(day, '12:00'),
    kind: 'habit',
    text: count === 1 ? 'Kept a habit' : `Kept ${count} habits`,
  }));
}

function newestFirst(entries: readonly TimelineEntry[]): TimelineEntry[] {
  return sortedBy(
    entries,
    ({ at }) => at,
    (a, b) => compareKeys(b, a),
  );
}

const began = (createdAt: DayKey, text: string): TimelineEntry => ({
  at: momentOf(dateKeyOf(createdAt), '00:00'),
  kind: 'set',
  text,
});

/** The day at which a finished project is listed: its target date, because the day on which it ended is not stored. */
const endOf = ({ targetDate, createdAt }: Project): string => targetDate || createdAt;

/** What has happened to a goal, the newest first. */
export function goalTimeline(plan: PlanDocument, goal: Goal): TimelineEntry[] {
  const { id, measureLog = [], createdAt } = goal;
  const habits = plan.habits.filter((habit) => habit.goalId === id && isHabitTracking(habit));
  const projects = plan.projects.filter(({ goalId }) => goalId === id);
  return newestFirst([
    ...taskEntries(plan, id),
    ...habitEntries(plan, habits),
    ...projects.flatMap((project): TimelineEntry[] => {
      const { status, title } = project;
      if (status === 'done') return [{ at: endOf(project), kind: 'project', text: `Finished ${title}` }];
      if (status !== 'released') return [];
      return [{ at: project.createdAt, kind: 'released', text: `Stopped ${title}` }];
    }),
    ...measureLog.map(({ at, value }): TimelineEntry => {
      return { at, kind: 'measure', text: `Measure recorded at ${measureNumberText(value)}` };
    }),
    began(createdAt, 'Set this goal'),
  ]);
}

/** What has happened to a project, the newest first. */
export function projectTimeline(plan: PlanDocument, project: Project): TimelineEntry[] {
  const { id, status, createdAt } = project;
  const habits = plan.habits.filter(({ projectId }) => projectId === id);
  return newestFirst([
    ...taskEntries(plan, id),
    ...habitEntries(plan, habits),
    ...(status === 'done'
      ? [{ at: endOf(project), kind: 'project', text: 'Called it finished' } as const]
      : []),
    began(createdAt, 'Started this project'),
  ]);
}

/** What has happened to a goal or project; nothing for other boards, and for one that is gone. */
export function boardTimeline(plan: PlanDocument, kind: string, id: string): TimelineEntry[] {
  const goal = kind === 'goal' && recordById(plan.goals, id);
  if (goal) return goalTimeline(plan, goal);
  const project = kind === 'project' && recordById(plan.projects, id);
  return project ? projectTimeline(plan, project) : [];
}
