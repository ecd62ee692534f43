import { recordById } from '#foundation/records.ts';
import { noteProgress } from '#goals/controls/reach-goal.ts';
import { moveInSequence } from '#plan/boards/saved-order.ts';
import type { VisionBoardColumn, VisionBoardSettings } from '#plan/document/settings-types.ts';
import { categoryStatus, type GoalCategory } from '#plan/goals/goal-categories.ts';
import { boardPillars, unsortedKey } from '#plan/goals/vision-board.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Changes some settings of the Vision board. */
export function changeBoard(store: PlanStore, changes: VisionBoardSettings): void {
  store.updateSettings({ visionBoard: { ...store.data.settings.visionBoard, ...changes } });
}

/** The columns that the person has created, in order. */
export function ownColumnsOf({ data }: PlanStore): readonly VisionBoardColumn[] {
  return data.settings.visionBoard?.customColumns ?? [];
}

/** Moves the column of a pillar before another one, or to the end. */
export function moveBoardColumn(store: PlanStore, pillarId: string, beforeId: string | undefined): void {
  const ids = boardPillars(store.data).map(({ id }) => id);
  const order = moveInSequence(ids, pillarId, beforeId);
  store.batch('Moved the column', () => changeBoard(store, { order }));
}

/**
 * Puts a vision or goal into a custom column, or into none. A goal without a column is shown in the column with the
 * visions of its pillar. With `staysUnsorted`, it stays in "Unsorted" instead.
 */
export function placeOnColumn(
  store: PlanStore,
  itemId: string,
  columnId: string | undefined,
  staysUnsorted = false,
): void {
  const { [itemId]: _, ...others } = store.data.settings.visionBoard?.customPlacements ?? {};
  const place = columnId ?? (staysUnsorted ? unsortedKey : undefined);
  changeBoard(store, { customPlacements: place ? { ...others, [itemId]: place } : others });
}

/** Returns the function that gives a goal the stage and pillar of a cell, or undefined if the goal has them already. */
export function moveToCell(
  store: PlanStore,
  goalId: string,
  category: GoalCategory,
  pillarId: string,
): (() => void) | undefined {
  const goal = recordById(store.data.goals, goalId);
  const { status } = categoryStatus(category);
  if (!goal || (goal.status === status && goal.pillarId === pillarId)) return undefined;
  return () =>
    noteProgress(store, goalId, 'Moved the goal', () => store.updateGoal(goalId, { status, pillarId }));
}

/** Adds a custom column at the end. */
export function addColumn(store: PlanStore, name: string): void {
  changeBoard(store, { customColumns: [...ownColumnsOf(store), { id: store.id('vc'), name }] });
}

/** Renames a custom column. */
export function renameColumn(store: PlanStore, columnId: string | undefined, name: string): void {
  const customColumns = ownColumnsOf(store).map((each) => (each.id === columnId ? { ...each, name } : each));
  changeBoard(store, { customColumns });
}

/** Removes a custom column. Its visions and goals stay on the board. */
export function removeColumn(store: PlanStore, columnId: string): void {
  const placements = Object.entries(store.data.settings.visionBoard?.customPlacements ?? {});
  store.batch('Removed a column', () =>
    changeBoard(store, {
      customColumns: ownColumnsOf(store).filter(({ id }) => id !== columnId),
      customPlacements: Object.fromEntries(placements.filter(([, column]) => column !== columnId)),
    }),
  );
}
