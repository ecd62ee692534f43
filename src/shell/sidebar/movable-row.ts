import { makeDraggable } from '#foundation/ui/drag.ts';
import { sortableMove } from '#foundation/ui/drop-targets.ts';

/** The control that opens a row, or the row itself. */
const openerOf = (row: HTMLElement): HTMLElement => row.querySelector<HTMLElement>('.nav-item') ?? row;

/**
 * Makes a row movable by dragging, and within its list with Alt and the arrow keys. While it is being renamed, it can't
 * be moved. It gets the focus after that.
 */
export function movableRow<Row extends HTMLElement>(
  row: Row,
  id: string,
  kind: string,
  isRenaming = false,
): Row {
  if (isRenaming) {
    row.dataset.record = `${kind}:${id}`;
    return row;
  }
  makeDraggable(row, id, kind);
  openerOf(row).setAttribute('aria-keyshortcuts', 'Alt+ArrowUp Alt+ArrowDown');
  row.addEventListener('keydown', (event) => {
    if (!event.altKey || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return;
    const { target } = event;
    if (!(target instanceof Element) || target.closest('[data-record]') !== row) return;
    event.preventDefault();
    sortableMove(row, { kind, id }, event.key === 'ArrowUp' ? 'up' : 'down')?.();
  });
  return row;
}
