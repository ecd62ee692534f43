import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { dateKeyOf, daysBetween, localDateKey, nowStamp, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Recap, RecapRun, RecapStep } from '#plan/document/review-types.ts';
import { activeGoals } from '#plan/goals/goal-categories.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { habitsInSpace } from '#plan/habits/habits-on-pages.ts';
import { isListSecluded } from '#plan/lists/lists-on-pages.ts';
import { isWaiting, openTasks, staleTasks, tasksOfDay } from '#plan/tasks/task-queries.ts';
import { lastChangedAt } from './last-change.ts';
import { weekToPlan } from './planned-periods.ts';
import { lastDueAt } from './recap-due.ts';

/** Something that a recap asks about. */
interface Reviewed {
  readonly id: string;
  readonly createdAt?: string;
  readonly updatedAt?: string;
}

const isOpenAndAwake = ({ status, reviewOff }: { status: string; reviewOff?: boolean }) =>
  status === 'open' && !reviewOff;

/** People who close their day after midnight still mean the day before. It ends this much later, in milliseconds. */
const dayEndsAfterMs = 4 * 3_600_000;

/** The day that the section about today looks back on, now or at another moment. */
export const dayToClose = (at: IsoTime | number = Date.now()): DayKey =>
  localDateKey(new Date(new Date(at).getTime() - dayEndsAfterMs));

/** The key under which a week is stored when it was reviewed. */
export const weekRecord = (start: DayKey): string => `week-${start}`;

/** Finds what each section of a review covers. The keys are the scopes of steps. */
const sections: Readonly<Record<string, (plan: PlanDocument, today: DayKey) => readonly Reviewed[]>> = {
  inbox: (plan) =>
    openTasks(plan).filter((task) => isOpenAndAwake(task) && recordById(plan.lists, task.listId)?.isInbox),
  today: (plan, today) => tasksOfDay(plan, today).filter(isOpenAndAwake),
  stalled: (plan) =>
    staleTasks(plan)
      .map(({ task }) => task)
      .filter(isOpenAndAwake),
  waiting: (plan) => openTasks(plan).filter((task) => isWaiting(task) && isOpenAndAwake(task)),
  week: (_plan, today) => [{ id: weekRecord(weekToPlan(today)) }],
  habits: (plan) => habitsInSpace(plan).filter(isHabitTracking),
  projects: (plan) => plan.projects.filter(({ status, archivedAt }) => status === 'active' && !archivedAt),
  goals: activeGoals,
  pillars: userPillars,
  released: (plan) =>
    plan.tasks.filter(({ status, listId }) => status === 'released' && !isListSecluded(plan, listId)),
};

/** The day on which somebody last looked at a record, or changed it. */
function lastLookedAt(plan: PlanDocument, record: Reviewed): DayKey | undefined {
  const { id, createdAt } = record;
  const days = [plan.reviewedAt?.[id], lastChangedAt(record), createdAt].flatMap((at) =>
    at ? dateKeyOf(at) : [],
  );
  return days.sort().at(-1);
}

/** The steps of a recap that are switched on, in order. */
export function recapSteps(recap: Pick<Recap, 'steps'>): RecapStep[] {
  return recap.steps.filter(({ enabled }) => enabled).toSorted((a, b) => a.order - b.order);
}

/** The run that was begun last and is neither finished nor abandoned, with its recap. */
export function recapGoingOn(plan: PlanDocument): { recap: Recap; run: RecapRun } | undefined {
  const run = plan.recapRuns.find(
    ({ recapId, finishedAt }) => !finishedAt && recordById(plan.recaps, recapId),
  );
  const recap = run && recordById(plan.recaps, run.recapId);
  return recap && { recap, run };
}

/**
 * The decisions of a run that count for a section. A run can go on for weeks, but once its recap has come due again, it
 * asks anew. The section about today does so on each day. Nothing is asked twice on one day.
 */
function decisionsFor(plan: PlanDocument, { recapId, decisions }: RecapRun, scope: string) {
  const recap = recordById(plan.recaps, recapId);
  const dueAt = recap ? lastDueAt(recap) : '';
  const isStillSo = (at: IsoTime) => scope !== 'today' && nowStamp(new Date(at)) >= dueAt;
  return decisions.filter(({ at }) => isStillSo(at) || dayToClose(at) === dayToClose());
}

/**
 * The ids of the records that a step still asks about: no more than its limit for one run, and only records that nobody
 * has looked at for the number of days that it sets.
 */
export function stillToReview(
  plan: PlanDocument,
  run: RecapRun,
  { scope, staleDays, limit }: RecapStep,
  today: DayKey = todayKey(),
): string[] {
  const decisions = decisionsFor(plan, run, scope);
  const decided = new Set(decisions.map(({ objectId }) => objectId));
  const done = decisions.filter((decision) => decision.scope === scope).length;
  const isDue = (record: Reviewed) => {
    const last = lastLookedAt(plan, record);
    return staleDays === null || last === undefined || daysBetween(last, today) >= staleDays;
  };
  return reviewedIn(plan, scope, scope === 'today' ? dayToClose() : today)
    .filter((record) => !decided.has(record.id) && isDue(record))
    .slice(0, Math.max(0, limit - done))
    .map(({ id }) => id);
}

const reviewedIn = derived(
  (plan, scope: string, today: DayKey): readonly Reviewed[] => sections[scope]?.(plan, today) ?? [],
);
