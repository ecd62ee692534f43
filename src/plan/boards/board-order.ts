import { todayKey } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { noPlan } from '#plan/document/empty-plan.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskItem } from '#plan/feeds/feed-item.ts';
import type { BoardView } from './board-view.ts';
import type { PlanToday } from './column-groupings.ts';
import { itemSorting } from './item-sorting.ts';

const isOpen = ({ status }: Task) => status === 'open';
const pinPlace = ({ starred }: Task) => (starred ? 0 : 1);

/** Returns whether only the person's own order decides if an open task or another one comes first. */
export function onlyOwnOrderDecides(
  task: Task,
  { sort, pinnedFirst }: Pick<BoardView, 'sort' | 'pinnedFirst'>,
  at: PlanToday,
): (other: Task) => boolean {
  if (!isOpen(task)) return () => false;
  const { keyOf, compare } = itemSorting('board', sort, false, at);
  const key = keyOf(taskItem(task));
  return (other) =>
    isOpen(other) &&
    (pinnedFirst === false || pinPlace(other) === pinPlace(task)) &&
    compare(keyOf(taskItem(other)), key) === 0;
}

/**
 * The ids of a column's tasks in the person's own order, after one of them was dropped there. `shown` has them as they
 * are on the screen, with the dropped task at its new place. Empty if something else than the own order decides about
 * that place: the drop then leaves alone what was once arranged by hand.
 */
export function ownOrderAfterDrop(
  shown: readonly Task[],
  droppedId: string,
  view: Pick<BoardView, 'sort' | 'pinnedFirst'>,
  at: PlanToday,
): string[] {
  const place = shown.findIndex(({ id }) => id === droppedId);
  const dropped = shown[place];
  if (!dropped) return [];
  const isEqual = onlyOwnOrderDecides(dropped, view, at);
  const above = shown.slice(0, place).findLast(isEqual);
  const next = above ?? shown.slice(place + 1).find(isEqual);
  if (!next) return [];
  const others = sortedBy(shown.toSpliced(place, 1), ({ order }) => order ?? 0, compareKeys);
  return others.toSpliced(others.indexOf(next) + (above ? 1 : 0), 0, dropped).map(({ id }) => id);
}

/**
 * Tasks as a board shows them: open ones first, led by those with a Priority Pin unless `pinsFirst` is off, then the
 * others, the last one done on top.
 */
export function sortBoardTasks(
  tasks: readonly Task[],
  sort: string,
  dir: 'asc' | 'desc' = 'asc',
  pinsFirst = true,
): Task[] {
  const { keyOf, compare } = itemSorting('board', sort, dir === 'desc', { plan: noPlan, today: todayKey() });
  const open = sortedBy(
    tasks.filter(isOpen),
    (task) => ({ task, key: keyOf(taskItem(task)) }),
    (a, b) =>
      (pinsFirst && pinPlace(a.task) - pinPlace(b.task)) ||
      compare(a.key, b.key) ||
      compareKeys(a.task.order ?? 0, b.task.order ?? 0) ||
      compareKeys(a.task.id, b.task.id),
  );
  const closed = tasks.filter((task) => !isOpen(task));
  return [...open, ...closed.sort((a, b) => compareKeys(b.doneAt ?? '', a.doneAt ?? ''))];
}
