import { compareKeys, compareNames, sortedBy } from '#foundation/ordering.ts';
import type { Task } from '#plan/document/task-types.ts';
import { impactRank } from '#plan/tasks/impact.ts';
import { taskKind } from '#plan/tasks/task-queries.ts';

type Compare = (a: Task, b: Task) => number;

// Sort after every day and every time.
const noDay = '9999';
const noTime = '99:99';

function byKey(keyOf: (task: Task) => string | number): Compare {
  return (a, b) => compareKeys(keyOf(a), keyOf(b));
}

const byPin = byKey((task) => (task.starred ? 0 : 1));
const byStart = byKey((task) => task.scheduledStart || noTime);
const byDay = byKey((task) => task.scheduledFor || noDay);

// The order "manual" needs no entry, because the person's own order decides between equal tasks anyway.
const comparisons: Readonly<Record<string, Compare>> = {
  title: (a, b) => compareNames(a.title, b.title),
  due: (a, b) => byDay(a, b) || byStart(a, b),
  created: (a, b) => compareKeys(b.createdAt, a.createdAt),
  estimate: byKey((task) => -(task.estimateMin || 0)),
  priority: byPin,
  impact: byKey(impactRank),
  time: byStart,
  deadline: byKey((task) => task.deadline || noDay),
  status: byKey((task) => (taskKind(task) === 'action' ? 0 : 1)),
  // "~" sorts after every tag.
  tag: byKey((task) => [...(task.tags ?? [])].sort()[0] ?? '~'),
};

/**
 * The ids of a column's tasks in the person's own order, after one of them was dropped there. `shown` has them as they
 * are on the screen, with the dropped task at its new place. Undefined if something else than the own order decides
 * about that place: the drop then leaves alone what was once arranged by hand.
 */
export function ownOrderAfterDrop(
  shown: readonly Task[],
  droppedId: string,
  sort: string,
  pinsFirst = true,
): string[] | undefined {
  const at = shown.findIndex(({ id }) => id === droppedId);
  const dropped = shown[at];
  if (dropped?.status !== 'open') return undefined;
  const isEqual = (other: Task) =>
    other.status === 'open' && !(pinsFirst && byPin(other, dropped)) && !comparisons[sort]?.(other, dropped);
  const above = shown.slice(0, at).findLast(isEqual);
  const next = above ?? shown.slice(at + 1).find(isEqual);
  if (!next) return undefined;
  const others = sortedBy(shown.toSpliced(at, 1), ({ order }) => order ?? 0, compareKeys);
  return others.toSpliced(others.indexOf(next) + (above ? 1 : 0), 0, dropped).map(({ id }) => id);
}

/**
 * Sorts tasks in one of a board's orders: open tasks first, led by those with a Priority Pin unless `pinsFirst` is off,
 * then the others, the last one done on top.
 */
export function sortBoardTasks(
  tasks: readonly Task[],
  sort: string,
  dir: 'asc' | 'desc' = 'asc',
  pinsFirst = true,
): Task[] {
  const compare = comparisons[sort];
  const sign = dir === 'desc' ? -1 : 1;
  const open = tasks.filter((task) => task.status === 'open');
  open.sort(
    (a, b) =>
      (pinsFirst && byPin(a, b)) ||
      (compare && sign * compare(a, b)) ||
      compareKeys(a.order ?? 0, b.order ?? 0) ||
      compareKeys(a.id, b.id),
  );
  const closed = tasks.filter((task) => task.status !== 'open');
  return [
    ...open,
    ...sortedBy(
      closed,
      (task) => task.doneAt ?? '',
      (a, b) => compareKeys(b, a),
    ),
  ];
}
