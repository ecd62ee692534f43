import { makeDraggable } from '#foundation/ui/drag.ts';
import { sortableMove } from '#foundation/ui/drop-targets.ts';

/** What opens a row: a control in it, or the row itself. */
const openerOf = (row: HTMLElement): HTMLElement => row.querySelector<HTMLElement>('.nav-item') ?? row;

/**
 * Makes a row one that the person can put elsewhere: by dragging, and with Alt and the arrow keys
 * within its list. It rests while its name is typed, and has the focus afterwards.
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
