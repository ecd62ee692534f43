import './group-order-drag.css';
import { allowDrop, hasPointerLeft } from '#foundation/ui/drop-targets.ts';
import { drawNow } from '#foundation/ui/following.ts';
import { sayAloud } from '#foundation/ui/spoken.ts';
import { moveInSequence } from '#plan/boards/sequences.ts';

/** Which way the headings of a scope follow one another. */
export type OrderAxis = 'x' | 'y';

/** The heading that is being dragged, with those that it can change places with. */
let dragged: { scope: string; id: string } | undefined;

const dragType = 'application/x-orvane-grouporder';
const markers = ['order-before', 'order-after', 'order-above', 'order-below'];

function clearMarkers(): void {
  for (const marked of document.querySelectorAll(markers.map((name) => `.${name}`).join())) {
    marked.classList.remove(...markers);
  }
}

/**
 * Lets the heading of a group be dragged to the place of another one of its scope; `target` is what can be dropped
 * on. With the arrow keys and Alt the heading goes one place on. `onOrder` is given the ids in their new order.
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

  // A heading that nothing in it can be reached by takes the focus itself.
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
    // Another heading stands for it by then.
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
    clearMarkers();
  });

  target.addEventListener('dragover', (event) => {
    const other = draggedHere();
    if (other === undefined) return;
    allowDrop(event);
    clearMarkers();
    const side = comesFromBefore(other) ? ['after', 'below'] : ['before', 'above'];
    target.classList.add(`order-${side[axis === 'x' ? 0 : 1]}`);
  });
  target.addEventListener('dragleave', (event) => {
    if (hasPointerLeft(target, event)) target.classList.remove(...markers);
  });
  target.addEventListener('drop', (event) => {
    const other = draggedHere();
    if (other === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    dragged = undefined;
    clearMarkers();
    moveOnto(other);
  });
}
