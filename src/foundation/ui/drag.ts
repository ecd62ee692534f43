import './drag.css';
import { liftedCopy } from './lifted-copy.ts';
import { prefersReducedMotion } from './reduced-motion.ts';
import { watchTouchDrags } from './touch-drag.ts';

/** Something of the plan that is being dragged. */
export interface DragItem<Kind extends string = string> {
  kind: Kind;
  id: string;
}

/**
 * What is being dragged. A drop target must judge it before it is dropped, and the browser's own record can only
 * be read afterwards.
 */
let dragItem: DragItem | undefined;

const draggables = new WeakMap<Element, DragItem>();

/** What is being dragged, if anything. */
export function currentDragItem(): DragItem | undefined {
  return dragItem;
}

/** Takes every gap marker off the page. */
export function clearDropGaps(): void {
  for (const gap of document.querySelectorAll('.drop-gap')) gap.remove();
}

/** Lets a lifted copy of the element follow the pointer, unless the person wants less motion. */
export function setDragImage(element: HTMLElement, event: DragEvent): void {
  const transfer = event.dataTransfer;
  if (!transfer?.setDragImage || prefersReducedMotion()) return;
  const { left, top, width } = element.getBoundingClientRect();
  const copy = liftedCopy(element, width);
  copy.style.top = '-1000px';
  transfer.setDragImage(copy, event.clientX - left, event.clientY - top);
  // The browser has taken its picture by then.
  requestAnimationFrame(() => copy.remove());
}

/** Whether the drag is the element's own, not one of a draggable element within it. */
function isOwnDrag(element: Element, event: DragEvent): boolean {
  let at = event.target instanceof Element ? event.target : null;
  while (at && !draggables.has(at)) at = at.parentElement;
  return at === element;
}

function beginDrag(element: Element, item: DragItem): void {
  dragged = element;
  dragItem = item;
  element.classList.add('dragging');
  document.body.classList.add('is-dragging');
}

/** Settles the end of a drag, wherever it ended. */
function endDrag(element: Element): void {
  element.classList.remove('dragging');
  document.removeEventListener('pointermove', onPointerBack, true);
  if (dragged !== element) return;
  dragged = undefined;
  dragItem = undefined;
  document.body.classList.remove('is-dragging');
  clearDropGaps();
  for (const target of document.querySelectorAll('.drop-on')) target.classList.remove('drop-on');
}

// A drop redraws the page, and some browsers never tell an element that has left it that its drag has ended. But
// the pointer tells no moves during a drag, so the next one says it.
let dragged: Element | undefined;
function onPointerBack(): void {
  if (dragged) endDrag(dragged);
}

/** Lets an element be dragged as something of the plan; a drag may also begin on a button in it. */
export function makeDraggable<Dragged extends HTMLElement>(
  element: Dragged,
  id: string,
  kind = 'task',
): Dragged {
  draggables.set(element, { kind, id });
  element.dataset.record = `${kind}:${id}`;
  element.draggable = true;
  for (const button of element.querySelectorAll('button')) button.draggable = true;

  element.addEventListener('dragstart', (event) => {
    if (!isOwnDrag(element, event)) return;
    if (event.dataTransfer) {
      event.dataTransfer.effectAllowed = 'move';
      event.dataTransfer.setData('text/plain', id);
    }
    setDragImage(element, event);
    beginDrag(element, { kind, id });
    setTimeout(() => document.addEventListener('pointermove', onPointerBack, true));
  });
  element.addEventListener('dragend', () => endDrag(element));
  return element;
}

if (typeof document !== 'undefined') {
  watchTouchDrags((touched) => {
    let element: Element | null = touched;
    while (element && !draggables.has(element)) element = element.parentElement;
    const item = element && draggables.get(element);
    if (!(element instanceof HTMLElement) || !item) return undefined;
    const own = element;
    return { element: own, begin: () => beginDrag(own, item), end: () => endDrag(own) };
  });
}
