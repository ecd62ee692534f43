import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { swapWithNeighbour } from '#plan/document/neighbours.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import type { PlanSettings, SomedayColumn } from '#plan/document/settings-types.ts';
import { isSomedayGoal } from '#plan/goals/goal-categories.ts';
import { moveInList } from '#plan/pages/reorder.ts';
import type { PlanStore } from '#store/plan-store.ts';

const columnName = (typed: string): string => cutText(typed.trim(), 40);

const columnsOf = (store: PlanStore): readonly SomedayColumn[] =>
  store.data.settings.goalsSomeday?.columns ?? [];

function storeColumns(store: PlanStore, label: string, columns: readonly SomedayColumn[]): void {
  store.checkpoint(label);
  store.somedaySetup().columns = [...columns];
}

/**
 * Stores the columns in another order. Goals without a column are shown in the first one, and stay with it when it
 * moves.
 */
function storeOrder(store: PlanStore, columns: readonly SomedayColumn[]): void {
  const label = 'Moved the column';
  const [first] = columnsOf(store);
  store.batch(label, () => {
    if (first && columns[0] !== first) {
      for (const goal of store.somedayColumnGoals(first.id)) store.edit(goal).somedayCol = first.id;
    }
    storeColumns(store, label, columns);
  });
}

/** What is in the columns of goals for someday. */
export const somedayReads = {
  /** The goals shown in a column; the first column also shows those that have none. */
  somedayColumnGoals(this: PlanStore, columnId: string): Goal[] {
    const columns = columnsOf(this);
    const columnOf = (goal: Goal) => recordById(columns, goal.somedayCol) ?? columns[0];
    return this.data.goals.filter((goal) => isSomedayGoal(goal) && columnOf(goal)?.id === columnId);
  },
};

/** The columns into which goals for someday are sorted. */
export const somedayOperations = {
  somedaySetup(this: PlanStore): NonNullable<PlanSettings['goalsSomeday']> {
    this.data.settings.goalsSomeday ??= {};
    return this.data.settings.goalsSomeday;
  },

  addSomedayColumn(this: PlanStore, typed: string): string | null {
    const name = columnName(typed);
    if (!name) return null;
    const id = `${this.id('sc')}${Date.now().toString(36)}`;
    storeColumns(this, 'Added a column', [...columnsOf(this), { id, name }]);
    return id;
  },

  renameSomedayColumn(this: PlanStore, id: string, typed: string): void {
    const name = columnName(typed);
    const column = recordById(columnsOf(this), id);
    if (!column || !name || column.name === name) return;
    const renamed = columnsOf(this).map((other) => (other === column ? { ...column, name } : other));
    storeColumns(this, 'Renamed the column', renamed);
  },

  /** Moves a column some places to a side. */
  moveSomedayColumn(this: PlanStore, id: string, step: number): void {
    const moved = swapWithNeighbour(columnsOf(this), id, step);
    if (moved) storeOrder(this, moved);
  },

  /** Puts a column before another one, or at the end. */
  reorderSomedayColumn(this: PlanStore, id: string, beforeId?: string | null): void {
    const columns = columnsOf(this);
    const column = recordById(columns, id);
    if (!column || id === beforeId) return;
    const others = columns.filter((other) => other !== column);
    const position = others.findIndex((other) => other.id === beforeId);
    const moved = moveInList(columns, column, position < 0 ? others.length : position);
    if (moved.some((other, index) => other !== columns[index])) storeOrder(this, moved);
  },

  /** Puts a goal into a column, or into none. */
  setSomedayColumn(this: PlanStore, goalId: string, columnId: string | null): void {
    const goal = this.edit('goals', goalId);
    if (!goal || (goal.somedayCol ?? null) === columnId) return;
    this.checkpoint('Moved the goal');
    assignChanges(goal, { somedayCol: columnId ?? undefined });
  },

  /** Deletes a column; its goals are deleted too, or go to another column. */
  deleteSomedayColumn(
    this: PlanStore,
    id: string,
    choice: { remove: true } | { move?: string | null | undefined },
  ): void {
    const others = columnsOf(this).filter((column) => column.id !== id);
    if (others.length === columnsOf(this).length) return;
    const goals = this.somedayColumnGoals(id);
    const removes = 'remove' in choice && goals.length > 0;
    this.batch(removes ? 'Deleted the column and its goals' : 'Deleted the column', () => {
      if ('remove' in choice) for (const goal of goals) this.deleteGoal(goal.id);
      else {
        const target = recordById(others, choice.move) ?? others[0];
        for (const goal of goals) assignChanges(this.edit(goal), { somedayCol: target?.id });
      }
      for (const goal of this.data.goals) if (goal.somedayCol === id) delete this.edit(goal).somedayCol;
      this.somedaySetup().columns = others;
    });
  },
};
