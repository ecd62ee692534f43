import { recordById } from '#foundation/records.ts';
import { dropIndex, moveInList, orderValuesFor } from '#plan/pages/reorder.ts';
import type { PlanStore } from '#store/plan-store.ts';

interface Ordered {
  id: string;
  order: number;
}

const recordsByIds = (records: readonly Ordered[], ids: readonly string[]): Ordered[] =>
  ids.flatMap((id) => recordById(records, id) ?? []);

/** Redistributes the order values of some records, so that these follow a sequence of ids. */
function dealOrders(store: PlanStore, records: readonly Ordered[], ids: readonly string[]): void {
  const shown = recordsByIds(records, ids);
  if (shown.length < 2) return;
  const orders = orderValuesFor(shown, ids);
  let last = Number.NEGATIVE_INFINITY;
  for (const record of shown) {
    const order = orders.get(record.id) ?? record.order;
    // Two devices can give two records the same order value. Their sequence would then be arbitrary.
    last = order > last ? order : last + 0.001;
    if (record.order !== last) store.edit(record).order = last;
  }
}

/** Arranging records by hand; those that are not shown keep their places. */
export const orderingOperations = {
  /** Puts a record before the one shown at `index`. The index still counts the moved record in its old place. */
  reorderOrdered(
    this: PlanStore,
    records: readonly Ordered[],
    shownIds: readonly string[],
    movedId: string,
    index: number,
  ): void {
    const from = shownIds.indexOf(movedId);
    if (from >= 0) dealOrders(this, records, moveInList(shownIds, movedId, dropIndex(from, index)));
  },

  /** Arranges tasks in the sequence of the given ids. */
  sequenceTasks(this: PlanStore, ids: readonly string[]): void {
    dealOrders(this, this.data.tasks, ids);
  },

  reorderPillar(this: PlanStore, shownIds: readonly string[], movedId: string, index: number): void {
    this.checkpoint('Moved the pillar');
    this.reorderOrdered(this.data.pillars, shownIds, movedId, index);
  },

  reorderFilter(this: PlanStore, shownIds: readonly string[], movedId: string, index: number): void {
    this.reorderOrdered(this.data.filters, shownIds, movedId, index);
  },

  reorderGoal(this: PlanStore, shownIds: readonly string[], movedId: string, index: number): void {
    this.reorderOrdered(this.data.goals, shownIds, movedId, index);
  },

  reorderPillarVision(this: PlanStore, shownIds: readonly string[], movedId: string, index: number): void {
    this.reorderOrdered(this.data.pillarVisions, shownIds, movedId, index);
  },
};
