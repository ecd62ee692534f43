import './group-order-drag.css';
import { clearDropMarks } from '#foundation/ui/drag.ts';
import { allowDrop, hasPointerLeft } from '#foundation/ui/drop-targets.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { moveInSequence } from '#plan/boards/saved-order.ts';

/** Whether the headings of a scope are arranged in a row (x) or in a column (y). */
export type OrderAxis = 'x' | 'y';

/** The heading that is being dragged. It can only change places with headings of the same scope. */
let dragged: { scope: string; id: string } | undefined;

const dragType = 'application/x-orvane-grouporder';

/**
 * Lets the heading of a group be dragged to the place of another one in the same scope. Headings can be dropped on
 * `target`. Alt with an arrow key also moves the heading by one place. `onOrder` is given the ids in their new order.
 */
export function bindGroupOrderDrag(
  handle: HTMLElement,
  target: HTMLElement,
  scope: string,
  id: string,
  order: readonly string[],
  onOrder: (order: string[]) => void,
  axis: OrderAxis = 'x',
): void {
  const draggedHere = () => (dragged?.scope === scope && dragged.id !== id ? dragged.id : undefined);
  const comesFromBefore = (other: string) => order.indexOf(other) < order.indexOf(id);
  const moveOnto = (moved: string) => {
    const following = comesFromBefore(moved) ? order[order.indexOf(id) + 1] : id;
    onOrder(moveInSequence(order, moved, following ?? null));
  };

  handle.draggable = true;
  handle.classList.add('is-grabbable');
  handle.title ||= 'Drag to change the order';

  // The heading itself gets the focus if nothing in it can have it.
  const stop = handle.querySelector<HTMLElement>('h1, h2, h3, h4') ?? handle;
  const steps = axis === 'x' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
  stop.tabIndex = 0;
  stop.dataset.orderStop = `${scope}|${id}`;
  stop.setAttribute('aria-keyshortcuts', steps.map((key) => `Alt+${key}`).join(' '));
  handle.addEventListener('keydown', (event) => {
    const way = event.altKey ? steps.indexOf(event.key) : -1;
    if (way < 0) return;
    event.preventDefault();
    event.stopPropagation();
    const at = order.indexOf(id);
    const other = order[way ? at + 1 : at - 1];
    if (other === undefined) return;
    onOrder(moveInSequence(order, id, way ? (order[at + 2] ?? null) : other));
    // The redraw replaces the heading, so the focus moves to the new one.
    drawNow();
    document.querySelector<HTMLElement>(`[data-order-stop="${CSS.escape(`${scope}|${id}`)}"]`)?.focus();
    sayAloud(() => `${way ? at + 2 : at} of ${order.length}`);
  });

  handle.addEventListener('dragstart', (event) => {
    event.stopPropagation();
    dragged = { scope, id };
    if (!event.dataTransfer) return;
    event.dataTransfer.setData(dragType, id);
    event.dataTransfer.effectAllowed = 'move';
  });
  handle.addEventListener('dragend', () => {
    dragged = undefined;
    clearDropMarks();
  });

  target.addEventListener('dragover', (event) => {
    const other = draggedHere();
    if (other === undefined) return;
    allowDrop(event);
    clearDropMarks();
    const side = comesFromBefore(other) ? ['after', 'below'] : ['before', 'above'];
    target.classList.add(`order-${side[axis === 'x' ? 0 : 1]}`);
  });
  target.addEventListener('dragleave', (event) => {
    if (draggedHere() !== undefined && hasPointerLeft(target, event)) clearDropMarks();
  });
  target.addEventListener('drop', (event) => {
    const other = draggedHere();
    if (other === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    dragged = undefined;
    clearDropMarks();
    moveOnto(other);
  });
}
