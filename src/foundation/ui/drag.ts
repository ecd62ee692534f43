import './drag.css';
import { liftedCopy } from './lifted-copy.ts';
import { watchTouchDrags } from './touch-drag.ts';

/** Something of the plan that is being dragged. */
export interface DragItem {
  kind: string;
  id: string;
}

/** Which way a command moves a row. */
export type MoveDirection = 'top' | 'up' | 'down';

/** A container whose rows can be put in another order. */
export interface SortableZone {
  rowSelector: string;
  accepts: (id: string) => boolean;
  /** Given the gap before which row the item lands, counted with the item still in its place. */
  onDrop: (id: string, index: number) => void;
}

/**
 * What is being dragged. A drop target must judge it before it is dropped, and the browser's own record can only
 * be read afterwards.
 */
export let dragItem: DragItem | undefined;

/** The containers that can be sorted; each is forgotten with its element. */
export const sortableZones = new WeakMap<Element, SortableZone>();

const draggables = new WeakMap<Element, DragItem>();

const planKinds = new Set(['task', 'note', 'habit', 'vision']);

/** What is being dragged, if anything. */
export function currentDragItem(): DragItem | undefined {
  return dragItem;
}

/** The id of the task that is being dragged, if one is. */
export function draggedTaskId(): string | undefined {
  return dragItem?.kind === 'task' ? dragItem.id : undefined;
}

/** The task, note, habit or vision that is being dragged, if one is. */
export function draggedPlanItem(): DragItem | undefined {
  return dragItem && planKinds.has(dragItem.kind) ? dragItem : undefined;
}

/** Takes every gap marker off the page. */
export function clearDropGaps(): void {
  for (const gap of document.querySelectorAll('.drop-gap')) gap.remove();
}

/** Marks the gap where a dragged row will land. */
export function showDropGap(container: Element, rowSelector: string, index: number): void {
  clearDropGaps();
  const gap = document.createElement('div');
  gap.className = 'drop-gap';
  const row = container.querySelectorAll(rowSelector)[index];
  if (row) row.before(gap);
  else container.append(gap);
}

/** The gap into which a command moves the row at a position, or none when it is there already. */
export function sortMoveIndex(position: number, count: number, direction: MoveDirection): number | undefined {
  if (position < 0 || position >= count) return undefined;
  if (direction === 'down') return position === count - 1 ? undefined : position + 2;
  if (position === 0) return undefined;
  return direction === 'top' ? 0 : position - 1;
}

/** Lets a lifted copy of the element follow the pointer, unless the person wants less motion. */
export function setDragImage(element: HTMLElement, event: DragEvent): void {
  const transfer = event.dataTransfer;
  if (!transfer?.setDragImage || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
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

/** Whether the pointer went on to something outside the element, not to something in it. */
function hasLeft(element: Element, event: DragEvent): boolean {
  return !(event.relatedTarget instanceof Node && element.contains(event.relatedTarget));
}

function allowDrop(event: DragEvent): void {
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
}

/** Makes a container whose rows can be dragged into another order, and others into it. */
export function bindSortableDrop(
  container: HTMLElement,
  rowSelector: string,
  accepts: SortableZone['accepts'],
  onDrop: SortableZone['onDrop'],
): void {
  sortableZones.set(container, { rowSelector, accepts, onDrop });
  let shown: number | undefined;

  const clear = () => {
    shown = undefined;
    clearDropGaps();
  };
  container.addEventListener('dragover', (event) => {
    if (!dragItem || !accepts(dragItem.id)) return;
    allowDrop(event);
    const rows = [...container.querySelectorAll(rowSelector)];
    const below = rows.findIndex((row) => {
      const { top, height } = row.getBoundingClientRect();
      return top + height / 2 > event.clientY;
    });
    const index = below < 0 ? rows.length : below;
    if (index === shown) return;
    shown = index;
    showDropGap(container, rowSelector, index);
  });
  container.addEventListener('dragleave', (event) => {
    if (hasLeft(container, event)) clear();
  });
  container.addEventListener('drop', (event) => {
    const index = shown;
    clear();
    if (!dragItem || index === undefined || !accepts(dragItem.id)) return;
    event.preventDefault();
    onDrop(dragItem.id, index);
  });
}

/** Moves a row by a command through the container that sorts it. Tells whether it can move that way. */
export function moveInSortable(
  row: HTMLElement,
  id: string,
  kind: string,
  direction: MoveDirection,
  apply = true,
): boolean {
  for (let at = row.parentElement; at; at = at.parentElement) {
    const zone = sortableZones.get(at);
    if (!zone) continue;
    const rows = [...at.querySelectorAll(zone.rowSelector)];
    const position = rows.findIndex((each) => each.contains(row));
    if (position < 0) continue;
    const target = sortMoveIndex(position, rows.length, direction);
    // The container may ask what is being dragged, as it does for a drag.
    const before = dragItem;
    dragItem = { kind, id };
    try {
      if (target === undefined || !zone.accepts(id)) return false;
      if (apply) zone.onDrop(id, target);
      return true;
    } finally {
      dragItem = before;
    }
  }
  return false;
}

/** Lets something dragged be dropped on an element; `take` gives what of it the element wants. */
function bindDrop<Taken>(
  element: HTMLElement,
  take: () => Taken | undefined,
  onDrop: (taken: Taken) => void,
): void {
  element.addEventListener('dragover', (event) => {
    if (take() === undefined) return;
    allowDrop(event);
    element.classList.add('drop-on');
  });
  element.addEventListener('dragleave', (event) => {
    if (hasLeft(element, event)) element.classList.remove('drop-on');
  });
  element.addEventListener('drop', (event) => {
    element.classList.remove('drop-on');
    const taken = take();
    if (taken === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    onDrop(taken);
  });
}

/** Lets the tasks, notes, habits and visions that pass a test be dropped on an element. */
export function bindItemDropTarget(
  element: HTMLElement,
  onDrop: (item: DragItem) => void,
  accepts: (item: DragItem) => boolean = () => true,
): void {
  bindDrop(
    element,
    () => {
      const item = draggedPlanItem();
      return item && accepts(item) ? item : undefined;
    },
    onDrop,
  );
}

/** Lets the tasks that pass a test be dropped on an element; the others go on to what is around it. */
export function bindTaskDropTarget(
  element: HTMLElement,
  accepts: (id: string) => boolean,
  onDrop: (id: string) => void,
): void {
  bindDrop(
    element,
    () => {
      const id = draggedTaskId();
      return id !== undefined && accepts(id) ? id : undefined;
    },
    onDrop,
  );
}

/** Lets things of one kind be dropped on an element. */
export function bindKindDropTarget(element: HTMLElement, kind: string, onDrop: (id: string) => void): void {
  bindDrop(element, () => (dragItem?.kind === kind ? dragItem.id : undefined), onDrop);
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
