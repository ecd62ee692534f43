import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, daysBetween, todayKey } from '#foundation/dates.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import { plural } from '#foundation/text.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { derivedInOrder } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { openTasksByList } from '#plan/lists/board-reads.ts';
import { containerInSpace } from '#plan/lists/spaces.ts';
import { isHiddenForPlace } from '#plan/tasks/task-queries.ts';
import { ageWords, isAskedAbout } from './suggestions.ts';

/**
 * Why a task needs a decision: its day has passed, its deadline has passed, it has been put off for months, or it has
 * no day.
 */
export type CleanupKind = 'overdue' | 'expired' | 'stale' | 'undated';

/** A task that needs a decision. */
export interface CleanupCandidate {
  readonly task: Task;
  readonly kind: CleanupKind;
  /** The day from which its age is counted. */
  readonly fresh: DayKey;
  /** In whole days. */
  readonly age: number;
}

/** A list as Clean up shows it. */
export interface CleanupList {
  readonly id: string;
  readonly name: string;
  /** How many of its tasks need a decision. */
  readonly count: number;
  readonly someday: boolean;
}

/** After this many days, a task that is planned for later needs a decision, and again after it was kept. */
const staleDays = 90;

/** Returns a function that tells why a task needs a decision on a day, and since when. */
function reasonFinder(day: DayKey): (task: Task) => Pick<CleanupCandidate, 'kind' | 'fresh'> | undefined {
  const longAgo = addDays(day, -staleDays);
  return ({ scheduledFor, deadline, createdAt, repeat, eventId, keptOn }) => {
    if (scheduledFor && scheduledFor < day) return { kind: 'overdue', fresh: scheduledFor };
    if (deadline && deadline < day) return { kind: 'expired', fresh: deadline };
    // A task that is planned for the day itself, repeats or belongs to an event has not been put off.
    if (scheduledFor === day || (scheduledFor && (repeat || eventId))) return undefined;
    const made = createdAt ? dateKeyOf(createdAt) : day;
    if (!scheduledFor) return { kind: 'undated', fresh: made };
    return made <= longAgo && (!keptOn || keptOn <= longAgo) ? { kind: 'stale', fresh: made } : undefined;
  };
}

const candidates = derivedInOrder((plan, day: DayKey) => {
  const reasonOf = reasonFinder(day);
  const isAsked = isAskedAbout(plan);
  return {
    entryOf: (task: Task): CleanupCandidate | undefined => {
      const isOpen = task.status === 'open' && !task.reviewOff;
      const reason = isOpen && isAsked(task) ? reasonOf(task) : undefined;
      return reason && { task, ...reason, age: Math.max(0, daysBetween(reason.fresh, day)) };
    },
    compare: (a: CleanupCandidate, b: CleanupCandidate) =>
      compareKeys(b.fresh, a.fresh) || compareKeys(b.task.createdAt, a.task.createdAt),
  };
});

/** The tasks that need a decision, the most recent first. */
export function cleanupCandidates(plan: PlanDocument, day: DayKey = todayKey()): readonly CleanupCandidate[] {
  return candidates(plan, plan.tasks, day).entries;
}

/**
 * Whether a task has waited for more than a month. Tasks that are planned for later don't count, however old they are:
 * they are asked about separately. So are repeating ones, which stay on their day until they are ticked: an answer for
 * all old tasks would end everything that repeats after a month away.
 */
export function isOldCandidate({ task, kind, age }: CleanupCandidate): boolean {
  return kind !== 'stale' && age > 30 && !task.repeat;
}

/** Why a task needs a decision, in a few words. */
export function cleanupReason({ task, kind, age }: CleanupCandidate): string {
  switch (kind) {
    case 'stale':
      return `Here ${ageWords(age)}${task.moves ? ` · moved ${plural(task.moves, 'time')}` : ''}`;
    case 'undated':
      return age < 1 ? 'No date · made today' : `No date · ${ageWords(age)} old`;
    case 'expired':
      return `Deadline passed · ${ageWords(age)} ago`;
    case 'overdue':
      return `Overdue · ${ageWords(age)}`;
  }
}

const openCount = (plan: PlanDocument, { id }: PlanList) => openTasksByList(plan).get(id)?.length ?? 0;

/** The lists with open tasks. Those with the most tasks that need a decision come first, those in Someday last. */
export function listsByCleanup(plan: PlanDocument, day: DayKey = todayKey()): CleanupList[] {
  const counts = new Map<string, number>();
  for (const { task } of cleanupCandidates(plan, day)) {
    counts.set(task.listId, (counts.get(task.listId) ?? 0) + 1);
  }
  return plan.lists
    .filter((list) => !list.archivedAt && containerInSpace(plan, list.id) && openCount(plan, list) > 0)
    .map(({ id, name, someday }) => ({ id, name, count: counts.get(id) ?? 0, someday: someday === true }))
    .sort(
      (a, b) => Number(a.someday) - Number(b.someday) || b.count - a.count || compareNames(a.name, b.name),
    );
}

const restingTasks = derivedInOrder((plan) => ({
  entryOf: (task: Task) =>
    task.reviewOff && task.status === 'open' && !isHiddenForPlace(plan, task) ? task : undefined,
  compare: (a: Task, b: Task) => compareKeys(b.createdAt, a.createdAt),
}));

/** The open tasks in Someday, the newest first. */
export function somedayTasks(plan: PlanDocument): readonly Task[] {
  return restingTasks(plan, plan.tasks).entries;
}

/** The lists in Someday, by name, and how many open tasks each has. */
export function somedayLists(plan: PlanDocument): { id: string; name: string; open: number }[] {
  return plan.lists
    .filter((list) => list.someday && !list.archivedAt && containerInSpace(plan, list.id))
    .map((list) => ({ id: list.id, name: list.name, open: openCount(plan, list) }))
    .sort((a, b) => compareNames(a.name, b.name));
}
