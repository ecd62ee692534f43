import type { DragItem } from '#foundation/ui/drag.ts';
import { sortableMove } from '#foundation/ui/drop-targets.ts';
import { placeInRows, sayAloud } from '#foundation/ui/screen-reader.ts';
import { columnsAhead, controlBeside } from './row-steps.ts';

/** Whether a column has accepted an item. `refused` means that the person was told why they can't move it there. */
type Taken = boolean | 'refused';

const columnTakes = new WeakMap<Element, (item: DragItem) => Taken>();

/** Lets items be moved into a column by keyboard. Columns that refuse an item are skipped, unless they say why. */
export function takeByKeys(column: Element, take: (item: DragItem) => Taken): void {
  columnTakes.set(column, take);
}

/** The keys that move a task to another column, in the format of `aria-keyshortcuts`. */
export const columnKeys = 'Alt+ArrowLeft Alt+ArrowRight';

/** Includes the keys that move a task within its column. */
export const boardKeys = `Alt+ArrowUp Alt+ArrowDown ${columnKeys}`;

const rowSelector = '[data-task], [data-shared-task]';

/** Announces the new place of the task that was moved. It still has the focus. */
function sayPlace(): void {
  sayAloud(() => {
    const row = document.activeElement?.closest(rowSelector);
    const column = row?.closest('.bcol');
    return row && column ? `${column.ariaLabel}, ${placeInRows(column, rowSelector, row)}` : undefined;
  });
}

/**
 * Handles the arrow keys on a board. By themselves they move the focus from task to task. With Alt they move the
 * focused task up or down in its column, or to the next column that accepts it.
 */
export function bindBoardKeys(strip: HTMLElement): void {
  strip.addEventListener('keydown', (event) => {
    if (event.ctrlKey || event.metaKey || !(event.target instanceof Element)) return;
    const row = event.target.closest<HTMLElement>(rowSelector);
    const id = row?.dataset.task ?? row?.dataset.sharedTask;
    if (!row || !id || event.target.matches('input, textarea')) return;

    if (!event.altKey) {
      if (event.shiftKey || !event.key.startsWith('Arrow')) return;
      event.preventDefault();
      controlBeside(strip, row, event.target, event.key)?.focus();
      return;
    }
    if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault();
      const move = sortableMove(row, { kind: 'task', id }, event.key === 'ArrowUp' ? 'up' : 'down');
      move?.();
      if (move) sayPlace();
      return;
    }
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
    event.preventDefault();
    for (const column of columnsAhead(strip, row, event.key === 'ArrowRight')) {
      const taken = columnTakes.get(column)?.({ kind: 'task', id });
      if (taken === true) sayPlace();
      if (taken) break;
    }
  });
}
