import { currentDragItem, isDraggedFrom } from '#foundation/ui/drag.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { filterDropMove } from '#plan/boards/filtered-column-drops.ts';
import type { DashboardColumn } from '#plan/document/layout-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import type { DrawnPage } from './drawn-page.ts';

/**
 * Lets tasks be dropped on a column with a single filtered list. A dropped task is changed so that it matches the
 * filter.
 */
export function bindLensDrop(element: HTMLElement, column: DashboardColumn, page: DrawnPage): void {
  const { store } = page;
  const lenses = column.blocks.flatMap(({ kind, config }) =>
    kind === 'tasks' && config.scope === 'lens' && config.lens ? (config.lens as TaskLens) : [],
  );
  if (lenses.length === 0) return;
  const { move, why } =
    lenses.length === 1
      ? filterDropMove(store.data, lenses[0])
      : {
          why: 'This column holds more than one filtered list, so a dropped task has no single destination.',
        };
  if (move) {
    element.title = `Drop a task here to ${move.label}.`;
    bindDropTarget(element, {
      kind: 'task',
      accepts: () => !isDraggedFrom(element),
      drop: ({ id }) => tellLostGoals(store, [id], 'Moved', () => store.applyMove(id, move)),
    });
    return;
  }
  element.title = why;
  element.addEventListener('dragover', () => {
    if (currentDragItem()?.kind === 'task') element.classList.add('no-drop');
  });
  for (const end of ['dragleave', 'drop']) {
    element.addEventListener(end, () => element.classList.remove('no-drop'));
  }
}
