import { clearDropGaps, currentDragItem, type DragItem } from './drag.ts';
import { type DropGap, markDropGap } from './drop-gap.ts';
import { sayAloud } from './spoken.ts';

/** What can be dropped on an element, and what then happens. */
export interface DropRule<Kind extends string = string> {
  /** The kinds of things that it may take; any kind unless given. */
  kind?: Kind | readonly Kind[];
  /** Whether it takes this one, at the place where the pointer is. */
  accepts?: (item: DragItem<Kind>, event: DragEvent) => boolean;
  drop: (item: DragItem<Kind>) => void;
}

/** What can be dropped between the rows of a list, by the pointer or by a command. */
export interface SortableRule<Kind extends string = string> {
  kind: Kind | readonly Kind[];
  accepts?: (item: DragItem<Kind>) => boolean;
  /** Given the gap before which row the item lands, counted with the item still in its place. */
  drop: (item: DragItem<Kind>, index: number) => void;
  /** The part of a row that its middle is that of; the row itself unless given. */
  head?: string;
}

/** Which way a command moves a row. */
export type MoveDirection = 'top' | 'up' | 'down';

interface SortableList {
  rows: () => Element[];
  /** Drops something into a gap between the rows, where the list takes it. */
  dropOf: (item: DragItem | undefined) => ((index: number) => void) | undefined;
}

// Each is forgotten with its element.
const sortableLists = new WeakMap<Element, SortableList>();

function isOfKind<Kind extends string>(
  item: DragItem | undefined,
  kind: Kind | readonly Kind[] | undefined,
): item is DragItem<Kind> {
  if (!item || kind === undefined) return item !== undefined;
  return typeof kind === 'string' ? item.kind === kind : kind.some((each) => each === item.kind);
}

/** Whether the pointer went on to something outside the element, not to something in it. */
export function hasPointerLeft(element: Element, { relatedTarget }: DragEvent): boolean {
  return !(relatedTarget instanceof Node && element.contains(relatedTarget));
}

/** Tells the browser that what is dragged can be dropped here. */
export function allowDrop(event: DragEvent): void {
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
}

/** Lets things be dropped on an element. What it refuses goes on to what is around it. */
export function bindDropTarget<Kind extends string>(
  element: HTMLElement,
  { kind, accepts = () => true, drop }: DropRule<Kind>,
): void {
  const taken = (event: DragEvent) => {
    const item = currentDragItem();
    return isOfKind(item, kind) && accepts(item, event) ? item : undefined;
  };
  element.addEventListener('dragover', (event) => {
    // Something in it has taken it.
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

/** Lets the rows of a list be put in another order, and others be dropped between them. */
export function bindSortableDrop<Kind extends string>(
  list: HTMLElement,
  rowSelector: string,
  { kind, accepts = () => true, drop, head }: SortableRule<Kind>,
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
  list.addEventListener('dragover', (event) => {
    if (event.defaultPrevented) {
      // Something in it has taken it, and marks its own place.
      shown?.mark.remove();
      shown = undefined;
      return;
    }
    if (!dropOf(currentDragItem())) return;
    allowDrop(event);
    shown = markDropGap(list, rows(), boxOf, event, shown);
  });
  list.addEventListener('dragleave', (event) => {
    if (hasPointerLeft(list, event)) clear();
  });
  list.addEventListener('drop', (event) => {
    const index = shown?.index;
    clear();
    const dropAt = dropOf(currentDragItem());
    if (!dropAt || index === undefined) return;
    event.preventDefault();
    dropAt(index);
  });
}

/** The gap into which a command moves the row at a position, or none when it is there already. */
export function sortMoveIndex(position: number, count: number, direction: MoveDirection): number | undefined {
  if (position < 0 || position >= count) return undefined;
  if (direction === 'down') return position === count - 1 ? undefined : position + 2;
  if (position === 0) return undefined;
  return direction === 'top' ? 0 : position - 1;
}

/**
 * The move of a row by a command, through the list that sorts it; none when it cannot go that way. It is told to those
 * who can't see it.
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
