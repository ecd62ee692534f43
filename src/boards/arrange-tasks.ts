import { todayKey } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import { bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { actionToast, showPlainToast } from '#foundation/ui/toasts.ts';
import { ownOrderAfterDrop, type TaskOrder } from '#plan/boards/board-order.ts';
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
 * The ids of the tasks in a column after one is dropped before that at the index `gap` of `held`. Those that were dropped
 * together with it stand before it, and those that are still to be dropped are left out.
 */
export function heldAfterDrop(
  held: readonly string[],
  { id, together = [id] }: DragItem,
  gap: number,
): string[] {
  const staying = (some: readonly string[]) => some.filter((each) => !together.includes(each));
  const dropped = together.slice(0, together.indexOf(id) + 1);
  return [...staying(held.slice(0, gap)), ...dropped, ...staying(held.slice(gap))];
}

/**
 * Moves a task within its column, before the one at the index `gap` of `held`. If something else than the person's own
 * order decides about its place, a message says so and offers to change that.
 */
export function arrangeTask(
  { store, order, label, chooseOwn }: ColumnOrder,
  held: readonly string[],
  item: DragItem,
  gap: number,
): void {
  const { id, together = [id] } = item;
  const ids = heldAfterDrop(held, item, gap);
  if (ids.join() === held.filter((each) => ids.includes(each)).join()) return;
  const tasksOf = (some: readonly string[]) =>
    some.flatMap((each) => recordById(store.data.tasks, each) ?? []);
  const place = (by: TaskOrder, dropped = id) =>
    ownOrderAfterDrop(tasksOf(heldAfterDrop(held, { ...item, id: dropped }, gap)), dropped, by, {
      plan: store.data,
      today: todayKey(),
    });
  const last = sortedBy(tasksOf(ids), (task) => task.order, compareKeys);
  const arranged = place(order);
  if (arranged?.some((each, at) => each !== last[at]?.id)) {
    store.batch(moveHere, () => store.sequenceTasks(arranged));
    return;
  }
  const open = ids.filter((each) => recordById(store.data.tasks, each)?.status === 'open');
  // Done tasks stay below the others anyway.
  if (open.length < 2 || !open.includes(id)) return;
  const byHand = { ...order, sort: 'manual', isReversed: false } as const;
  if (pinsOnly.includes(order.sort) || !place(byHand))
    showPlainToast('Tasks with the Priority Pin stay first.');
  else if (!chooseOwn) showPlainToast(`These are sorted by ${label}.`);
  else {
    actionToast(`These are sorted by ${label}.`, 'Arrange by hand', () =>
      store.batch(moveHere, () => {
        chooseOwn();
        for (const each of together) store.sequenceTasks(place(byHand, each) ?? []);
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
    drop: (item, index) => arrangeTask(orderNow(), held(), item, gapAmong(held(), zone, index)),
  });
}
