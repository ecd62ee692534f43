import './drag.css';
import { isSafari } from '#foundation/is-safari.ts';
import { edgeScroller, scrollAround, scrollAtEdge } from './edge-scroll.ts';
import { liftedCopy } from './lifted-copy.ts';
import { prefersReducedMotion } from './reduced-motion.ts';
import { watchTouchDrags } from './touch-drag.ts';

/** An item of the plan that is being dragged. */
export interface DragItem<Kind extends string = string> {
  kind: Kind;
  id: string;
}

/**
 * The item that is being dragged. A drop target must know it before the drop, but the browser only lets scripts read
 * the data of its own drag event afterwards.
 */
let dragItem: DragItem | undefined;

const draggables = new WeakMap<Element, DragItem>();

/** The item that is being dragged, if any. */
export function currentDragItem(): DragItem | undefined {
  return dragItem;
}

/** Removes all gap markers from the page. */
export function clearDropGaps(): void {
  for (const gap of document.querySelectorAll('.drop-gap')) gap.remove();
}

const dropMarks = [
  'drop-on',
  'takes-drop',
  'is-source',
  'order-before',
  'order-after',
  'order-above',
  'order-below',
];

/** Removes the classes that mark where a drag comes from and would land, from all elements that have them. */
export function clearDropMarks(): void {
  for (const marked of document.querySelectorAll(dropMarks.map((name) => `.${name}`).join())) {
    marked.classList.remove(...dropMarks);
  }
}

/** Shows a lifted copy of the element under the pointer, unless the person prefers reduced motion. */
export function setDragImage(element: HTMLElement, event: DragEvent): void {
  const transfer = event.dataTransfer;
  if (!transfer?.setDragImage || prefersReducedMotion()) return;
  const { left, top, width } = element.getBoundingClientRect();
  const copy = liftedCopy(element, width);
  // Without a shadow: in Firefox, the picture would hang beside the pointer by its width.
  Object.assign(copy.style, { top: '-1000px', boxShadow: 'none' });
  transfer.setDragImage(copy, event.clientX - left, event.clientY - top);
  // By then the browser has taken its picture of the copy.
  requestAnimationFrame(() => copy.remove());
}

/** Whether an element itself is being dragged, and not a draggable element within it. */
function isOwnDrag(element: Element, event: DragEvent): boolean {
  // Where text was selected before, the browser tells that this text is dragged. Only text that is written moves alone.
  const around = event.target instanceof Text ? event.target.parentElement : null;
  const pressed = around && !around.isContentEditable ? around : event.target;
  let at = pressed instanceof Element ? pressed : null;
  while (at && !draggables.has(at)) at = at.parentElement;
  return at === element;
}

function beginDrag(element: Element, item: DragItem): void {
  dragged = element;
  dragItem = item;
  element.classList.add('dragging');
  document.body.classList.add('is-dragging');
}

/** Cleans up after a drag, wherever it ended. */
function endDrag(element: Element): void {
  element.classList.remove('dragging');
  document.removeEventListener('pointermove', onPointerBack, true);
  if (dragged !== element) return;
  dragged = undefined;
  dragItem = undefined;
  document.body.classList.remove('is-dragging');
  clearDropGaps();
  clearDropMarks();
}

/** Whether the item that is being dragged was taken from within an element. */
export function isDraggedFrom(place: Element): boolean {
  return dragged !== undefined && place.contains(dragged);
}

// A drop redraws the page, and some browsers fire no `dragend` on an element that has been removed. So a drag has also
// ended when the pointer moves without a pressed button. Firefox still fires a `pointermove` after `dragstart`, but then
// the button is pressed.
let dragged: Element | undefined;
function onPointerBack({ buttons }: PointerEvent): void {
  if (dragged && buttons === 0) endDrag(dragged);
}

/**
 * Whether the browser itself scrolls what is under a dragged item. Safari doesn't, and Firefox only by a little at each
 * move of the mouse.
 */
const scrollsByItself = () => !isSafari && !CSS.supports('-moz-appearance', 'none');

/** Scrolls what the browser doesn't while something is dragged by mouse, such as rows of long columns. */
function scrollColumns(start: DragEvent): void {
  let at = start;
  const entered = new Set(start.composedPath());
  const onlyAround = scrollsByItself();
  const scroll = edgeScroller(start, (to, from) =>
    onlyAround ? scrollAround(entered, to, from) : scrollAtEdge(to, from, entered),
  );
  const ended = new AbortController();
  const options = { capture: true, signal: ended.signal };
  const onMove = (event: DragEvent) => {
    at = event;
  };
  document.addEventListener('dragover', onMove, options);
  // Firefox also scrolls a row whose edge is only passed, and everything would land beside the place that was meant.
  const places = new Map<EventTarget | null, number>();
  const onEnter = (event: DragEvent) => {
    for (const row of event.composedPath())
      if (row instanceof Element && !places.has(row)) places.set(row, row.scrollLeft);
  };
  const onScroll = ({ target }: Event) => {
    const place = places.get(target);
    if (target instanceof Element && place !== undefined && !entered.has(target)) target.scrollLeft = place;
  };
  document.addEventListener('dragenter', onEnter, options);
  document.addEventListener('scroll', onScroll, options);
  const end = () => ended.abort();
  for (const type of ['drop', 'dragend']) document.addEventListener(type, end, options);
  // As above, some drags only end with this.
  const onBack = ({ buttons }: PointerEvent) => buttons === 0 && end();
  setTimeout(() => document.addEventListener('pointermove', onBack, options));
  const follow = () => {
    // Long presses, for example, select instead.
    if (start.defaultPrevented) end();
    if (ended.signal.aborted) return;
    scroll(at);
    requestAnimationFrame(follow);
  };
  follow();
}

/** Makes an element draggable as an item of the plan. The drag can also start on a button within it. */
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
      // Selected text would come along.
      event.dataTransfer.clearData();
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
  document.addEventListener('dragstart', scrollColumns, true);
  watchTouchDrags((touched) => {
    let element: Element | null = touched;
    while (element && !draggables.has(element)) {
      // A grip for moving or resizing that follows the finger by itself.
      if (getComputedStyle(element).touchAction === 'none') return undefined;
      element = element.parentElement;
    }
    const item = element && draggables.get(element);
    if (!(element instanceof HTMLElement) || !item) return undefined;
    const own = element;
    return { element: own, begin: () => beginDrag(own, item), end: () => endDrag(own) };
  });
}
