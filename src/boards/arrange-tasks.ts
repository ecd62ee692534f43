import { todayKey } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { actionToast, showPlainToast } from '#foundation/ui/toasts.ts';
import { ownOrderAfterDrop, type TaskOrder } from '#plan/boards/board-order.ts';
import { dropIndex } from '#plan/pages/reorder.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The name of the undo step for a drop into a column or section. */
export const moveHere = 'Move it here';

/** What decides about the places of the tasks in a column. */
export interface ColumnOrder {
  store: PlanStore;
  order: TaskOrder;
  /** The name of this order, as it is chosen under Group & Sort. */
  label: string;
  /** Changes to the person's own order. Absent if the order can't be changed here. */
  chooseOwn: (() => void) | undefined;
}

/** The orders in which only the Priority Pin can be stronger than the person's own order. */
const pinsOnly: readonly string[] = ['manual', 'starred', 'priority'];

/**
 * Moves a task within its column, before the one at the index `gap` of `held`. If something else than the person's own
 * order decides about its place, a message says so and offers to change that.
 */
export function arrangeTask(
  { store, order, label, chooseOwn }: ColumnOrder,
  held: readonly string[],
  id: string,
  gap: number,
): void {
  const from = held.indexOf(id);
  const to = dropIndex(from, gap);
  if (from === to) return;
  const ids = held.toSpliced(from, 1).toSpliced(to, 0, id);
  const tasksOf = (some: readonly string[]) =>
    some.flatMap((each) => recordById(store.data.tasks, each) ?? []);
  const place = (by: TaskOrder) =>
    ownOrderAfterDrop(tasksOf(ids), id, by, { plan: store.data, today: todayKey() });
  const last = sortedBy(tasksOf(held), (task) => task.order, compareKeys);
  const arranged = place(order);
  if (arranged?.some((each, at) => each !== last[at]?.id)) {
    store.batch(moveHere, () => store.sequenceTasks(arranged));
    return;
  }
  const open = ids.filter((each) => recordById(store.data.tasks, each)?.status === 'open');
  // Done tasks stay below the others anyway.
  if (open.length < 2 || !open.includes(id)) return;
  const own = pinsOnly.includes(order.sort)
    ? undefined
    : place({ ...order, sort: 'manual', isReversed: false });
  if (!own) showPlainToast('Tasks with the Priority Pin stay first.');
  else if (!chooseOwn) showPlainToast(`These are sorted by ${label}.`);
  else {
    actionToast(`These are sorted by ${label}.`, 'Arrange by hand', () =>
      store.batch(moveHere, () => {
        chooseOwn();
        store.sequenceTasks(own);
      }),
    );
  }
}

/**
 * Converts the index of a gap between the rows on the screen to one in `held`, because a long column doesn't draw all of
 * its rows.
 */
export function gapAmong(held: readonly string[], zone: HTMLElement, index: number): number {
  const below = [...zone.querySelectorAll<HTMLElement>('.task')].slice(index);
  const next = below.find(({ dataset }) => held.includes(dataset.task ?? ''));
  return next ? held.indexOf(next.dataset.task ?? '') : held.length;
}

/** Lets the tasks of a column or section be arranged by dragging. `zone` contains their rows. */
export function bindArranging(
  area: HTMLElement,
  zone: HTMLElement,
  held: () => readonly string[],
  orderNow: () => ColumnOrder,
): void {
  bindSortableDrop(zone, '.task', {
    area,
    kind: 'task',
    accepts: ({ id }) => held().includes(id),
    drop: ({ id }, index) => arrangeTask(orderNow(), held(), id, gapAmong(held(), zone, index)),
  });
}
