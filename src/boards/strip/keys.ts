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

const idOf = (row: HTMLElement | null | undefined) => row?.dataset.task ?? row?.dataset.sharedTask;

/**
 * Announces the new place of the task that was moved. It still has the focus, unless `taker`, the column that it went
 * to, hides it.
 */
function sayPlace(id: string, taker?: string | null): void {
  sayAloud(() => {
    const row = document.activeElement?.closest<HTMLElement>(rowSelector);
    const column = row?.closest('.bcol');
    if (idOf(row) !== id) return taker;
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
    const id = idOf(row);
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
      if (move) sayPlace(id);
      return;
    }
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
    event.preventDefault();
    // A held key would go on with the next task once a done column hides this one.
    if (event.repeat) return;
    for (const column of columnsAhead(strip, row, event.key === 'ArrowRight')) {
      const taken = columnTakes.get(column)?.({ kind: 'task', id });
      if (taken === true) sayPlace(id, column.ariaLabel);
      if (taken) break;
    }
  });
}
