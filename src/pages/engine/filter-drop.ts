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
  const [list, ...others] = column.blocks.filter(
    ({ kind, config }) => kind === 'tasks' && config.scope === 'lens' && config.lens,
  );
  if (!list) return;
  const { move, why } =
    others.length === 0
      ? filterDropMove(store.data, list.config.lens as TaskLens)
      : {
          why: 'This column holds more than one filtered list, so a dropped task has no single destination.',
        };
  if (move) {
    element.title = `Drop a task here to ${move.label}.`;
    bindDropTarget(element, {
      kind: 'task',
      accepts() {
        const own = element.querySelector(`[data-block-id="${CSS.escape(list.id)}"]`);
        // What is let go in the list itself stays as it is.
        return !own || !isDraggedFrom(own);
      },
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
