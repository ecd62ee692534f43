import { makeDraggable, moveInSortable } from '#foundation/ui/drag.ts';

/**
 * Makes a row of the sidebar one that the person can put elsewhere: by dragging, and with Alt and the arrow keys
 * within its list.
 */
export function movableRow<Row extends HTMLElement>(row: Row, id: string, kind: string): Row {
  makeDraggable(row, id, kind);
  row.dataset.move = `${kind}:${id}`;
  row.querySelector('.nav-item')?.setAttribute('aria-keyshortcuts', 'Alt+ArrowUp Alt+ArrowDown');
  row.addEventListener('keydown', (event) => {
    if (!event.altKey || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return;
    const { target } = event;
    if (!(target instanceof Element) || target.closest('[data-move]') !== row) return;
    event.preventDefault();
    if (!moveInSortable(row, id, kind, event.key === 'ArrowUp' ? 'up' : 'down')) return;
    // The move has drawn the sidebar anew; the focus goes along with what was moved.
    const moved = `[data-move="${CSS.escape(`${kind}:${id}`)}"] .nav-item`;
    document.querySelector<HTMLElement>(moved)?.focus();
  });
  return row;
}
