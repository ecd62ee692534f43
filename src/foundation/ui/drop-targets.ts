import { clearDropGaps, currentDragItem, type DragItem } from './drag.ts';
import { type DropGap, markDropGap } from './drop-gap.ts';
import { sayAloud } from './screen-reader.ts';

/** What can be dropped on an element, and what happens then. */
export interface DropRule<Kind extends string = string> {
  /** The kinds of items that can be dropped. Without it, any kind. */
  kind?: Kind | readonly Kind[];
  /** Whether this item can be dropped at the current pointer position. */
  accepts?: (item: DragItem<Kind>, event: DragEvent) => boolean;
  drop: (item: DragItem<Kind>) => void;
}

/** What can be dropped between the rows of a list, by dragging or by a command. */
export interface SortableRule<Kind extends string = string> {
  kind: Kind | readonly Kind[];
  accepts?: (item: DragItem<Kind>) => boolean;
  /**
   * Called with the index of the row that the item lands before. Rows are counted with the item still in its old place.
   */
  drop: (item: DragItem<Kind>, index: number) => void;
  /**
   * Selects the part of a row whose middle decides between the gap before and after it. Without it, this is the whole
   * row.
   */
  head?: string;
  /** An element around the list that takes drops as a whole, such as a column with its head. */
  area?: HTMLElement;
}

/** The direction in which a command moves a row. */
export type MoveDirection = 'top' | 'up' | 'down';

interface SortableList {
  rows: () => Element[];
  /** Returns the function that drops an item into a gap, or undefined if the list doesn't accept the item. */
  dropOf: (item: DragItem | undefined) => ((index: number) => void) | undefined;
}

// Weak, so that an entry disappears with its element.
const sortableLists = new WeakMap<Element, SortableList>();

function isOfKind<Kind extends string>(
  item: DragItem | undefined,
  kind: Kind | readonly Kind[] | undefined,
): item is DragItem<Kind> {
  if (!item || kind === undefined) return item !== undefined;
  return typeof kind === 'string' ? item.kind === kind : kind.some((each) => each === item.kind);
}

/** Whether the pointer has left the element, as opposed to entering something within it. */
export function hasPointerLeft(element: Element, { relatedTarget }: DragEvent): boolean {
  return !(relatedTarget instanceof Node && element.contains(relatedTarget));
}

/** Tells the browser that a drop is possible here. */
export function allowDrop(event: DragEvent): void {
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
}

/** Makes an element a drop target. What it doesn't accept is passed on to the elements around it. */
export function bindDropTarget<Kind extends string>(
  element: HTMLElement,
  { kind, accepts = () => true, drop }: DropRule<Kind>,
): void {
  const taken = (event: DragEvent) => {
    const item = currentDragItem();
    return isOfKind(item, kind) && accepts(item, event) ? item : undefined;
  };
  element.addEventListener('dragover', (event) => {
    // An element within this one may have accepted the item already.
    const isTaken = !event.defaultPrevented && taken(event) !== undefined;
    element.classList.toggle('drop-on', isTaken);
    if (isTaken) allowDrop(event);
  });
  element.addEventListener('dragleave', (event) => {
    if (hasPointerLeft(element, event)) element.classList.remove('drop-on');
  });
  element.addEventListener('drop', (event) => {
    element.classList.remove('drop-on');
    const item = taken(event);
    if (!item) return;
    event.preventDefault();
    event.stopPropagation();
    drop(item);
  });
}

/** Lets the rows of a list be reordered by dragging, and other items be dropped between them. */
export function bindSortableDrop<Kind extends string>(
  list: HTMLElement,
  rowSelector: string,
  { kind, accepts = () => true, drop, head, area = list }: SortableRule<Kind>,
): void {
  const rows = () => [...list.querySelectorAll<HTMLElement>(rowSelector)];
  const boxOf = (row: HTMLElement) => ((head && row.querySelector(head)) || row).getBoundingClientRect();
  const dropOf: SortableList['dropOf'] = (item) =>
    isOfKind(item, kind) && accepts(item) ? (index) => drop(item, index) : undefined;
  sortableLists.set(list, { rows, dropOf });
  let shown: DropGap | undefined;

  const clear = () => {
    shown = undefined;
    clearDropGaps();
  };
  area.addEventListener('dragover', (event) => {
    if (event.defaultPrevented) {
      // An element within the list has accepted the item, and marks the place itself.
      shown?.mark.remove();
      shown = undefined;
      return;
    }
    if (!dropOf(currentDragItem())) return;
    allowDrop(event);
    shown = markDropGap(list, rows(), boxOf, event, shown);
  });
  area.addEventListener('dragleave', (event) => {
    if (hasPointerLeft(area, event)) clear();
  });
  area.addEventListener('drop', (event) => {
    const index = shown?.index;
    clear();
    const dropAt = dropOf(currentDragItem());
    if (!dropAt || index === undefined) return;
    event.preventDefault();
    dropAt(index);
  });
}

/** The index of the gap to which a command moves the row at a position, or undefined if it can't move that way. */
export function sortMoveIndex(position: number, count: number, direction: MoveDirection): number | undefined {
  if (position < 0 || position >= count) return undefined;
  if (direction === 'down') return position === count - 1 ? undefined : position + 2;
  if (position === 0) return undefined;
  return direction === 'top' ? 0 : position - 1;
}

/**
 * Returns the function that moves a row by a command within its sortable list, or undefined if it can't move that way.
 * The new position is read out by screen readers.
 */
export function sortableMove(
  row: HTMLElement,
  item: DragItem,
  direction: MoveDirection,
): (() => void) | undefined {
  for (let at = row.parentElement; at; at = at.parentElement) {
    const list = sortableLists.get(at);
    if (!list) continue;
    const rows = list.rows();
    const position = rows.findIndex((each) => each.contains(row));
    if (position < 0) continue;
    const target = sortMoveIndex(position, rows.length, direction);
    const dropAt = target !== undefined && list.dropOf(item);
    if (!dropAt) return undefined;
    return () => {
      dropAt(target);
      sayAloud(() => `${target > position ? target : target + 1} of ${rows.length}`);
    };
  }
  return undefined;
}
