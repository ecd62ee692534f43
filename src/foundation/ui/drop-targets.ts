import { clearDropGaps, currentDragItem, type DragItem } from './drag.ts';
import { type DropGap, markDropGap } from './drop-gap.ts';
import { placeInRows, sayAloud } from './screen-reader.ts';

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
   * Whether the item would move by a drop before the row at `index`. Nothing needs to be said of the place where it
   * already is. This is asked while dragging, so it has to be quick.
   */
  moves?: (item: DragItem<Kind>, index: number) => boolean;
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
  /** The position of a row in words. This also counts rows that aren't drawn yet. */
  placeOf: (row: Element) => string;
  /** Returns the function that drops an item into a gap, or undefined if nothing would move by that. */
  dropAt: (item: DragItem, index: number) => (() => void) | undefined;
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

/** What the pointer has come to last during a drag. */
let entered: EventTarget | null = null;

/** Whether the pointer has left the element, as opposed to entering something within it. */
export function hasPointerLeft(element: Element, { target, relatedTarget }: DragEvent): boolean {
  // Safari doesn't say what it goes to, but all browsers have told that before.
  const next = relatedTarget ?? (target === entered ? null : entered);
  return !(next instanceof Node && element.contains(next));
}

/**
 * Safari asks whether a drop is possible already when the pointer comes to another element, and only asks again when it
 * moves on. So each target is told at once that something is over it.
 */
function onEnter(event: DragEvent): void {
  entered = event.target;
  if (entered && !entered.dispatchEvent(new DragEvent('dragover', event))) event.preventDefault();
}

if (typeof document !== 'undefined') document.addEventListener('dragenter', onEnter, true);

/** Tells the browser that a drop is possible here. */
export function allowDrop(event: DragEvent): void {
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
}

// Drags over a place in a list where nothing would move. The elements around the list don't take the item either.
const idleDrags = new WeakSet<Event>();

/** Whether an element has accepted what is dragged over it, and a drop would move it there. */
export function wouldMove(event: DragEvent): boolean {
  return event.defaultPrevented && !idleDrags.has(event);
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

const recordOf = ({ kind, id }: DragItem) => `${kind}:${id}`;

/** Whether a row is that of an item. The row can also contain the rows of other items, below its own. */
function isRowOf(row: HTMLElement, item: DragItem): boolean {
  const own = row.dataset.record ? row : row.querySelector<HTMLElement>('[data-record]');
  return own?.dataset.record === recordOf(item);
}

/** Lets the rows of a list be reordered by dragging, and other items be dropped between them. */
export function bindSortableDrop<Kind extends string>(
  list: HTMLElement,
  rowSelector: string,
  { kind, accepts = () => true, moves = () => true, drop, head, area = list }: SortableRule<Kind>,
): void {
  const rows = () => [...list.querySelectorAll<HTMLElement>(rowSelector)];
  const boxOf = (row: HTMLElement) => ((head && row.querySelector(head)) || row).getBoundingClientRect();
  const taken = (item: DragItem | undefined) => (isOfKind(item, kind) && accepts(item) ? item : undefined);
  const movesTo = (item: DragItem<Kind>, index: number) => {
    const around = rows().slice(Math.max(0, index - 1), index + 1);
    return !around.some((row) => isRowOf(row, item)) && moves(item, index);
  };
  const dropAt: SortableList['dropAt'] = (dragged, index) => {
    const item = taken(dragged);
    return item && movesTo(item, index) ? () => drop(item, index) : undefined;
  };
  const placeOf = (row: Element) => placeInRows(list, rowSelector, row);
  sortableLists.set(list, { rows, placeOf, dropAt });
  let shown: DropGap | undefined;

  const clear = () => {
    shown = undefined;
    clearDropGaps();
  };
  area.addEventListener('dragover', (event) => {
    if (event.defaultPrevented) {
      // An element within the list has accepted the item, and marks the place itself.
      shown?.mark?.remove();
      shown = undefined;
      return;
    }
    const item = taken(currentDragItem());
    if (!item) return;
    allowDrop(event);
    shown = markDropGap(list, rows(), boxOf, event, shown, (index) => movesTo(item, index));
    if (!shown.mark) idleDrags.add(event);
  });
  area.addEventListener('dragleave', (event) => {
    if (hasPointerLeft(area, event)) clear();
  });
  area.addEventListener('drop', (event) => {
    const index = shown?.index;
    clear();
    const item = taken(currentDragItem());
    if (!item || index === undefined) return;
    event.preventDefault();
    if (movesTo(item, index)) drop(item, index);
  });
}

/** The index of the gap to which a command moves the row at a position, or undefined if it can't move that way. */
export function sortMoveIndex(position: number, count: number, direction: MoveDirection): number | undefined {
  if (position < 0 || position >= count) return undefined;
  if (direction === 'down') return position === count - 1 ? undefined : position + 2;
  if (position === 0) return undefined;
  return direction === 'top' ? 0 : position - 1;
}

/** The sortable list that contains a row, with all rows that are drawn there, and the position of this one. */
function placeInList(
  row: Element,
): { list: SortableList; rows: readonly Element[]; position: number } | undefined {
  for (let at = row.parentElement; at; at = at.parentElement) {
    const list = sortableLists.get(at);
    const rows = list?.rows() ?? [];
    const position = rows.findIndex((each) => each.contains(row));
    if (list && position >= 0) return { list, rows, position };
  }
  return undefined;
}

/** All elements that stand for an item. There can be one in each of several lists, such as that of the sidebar. */
const drawnFor = (item: DragItem) => [
  ...document.querySelectorAll(`[data-record="${CSS.escape(recordOf(item))}"]`),
];

/** The position of a row in its list, such as "2 of 5". */
function wordsForPlace(row: Element): string | undefined {
  const place = placeInList(row);
  const own = place?.rows[place.position];
  return own && place.list.placeOf(own);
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
  const place = placeInList(row);
  const target = place && sortMoveIndex(place.position, place.rows.length, direction);
  const move = target === undefined ? undefined : place?.list.dropAt(item, target);
  return (
    move &&
    (() => {
      const number = drawnFor(item).indexOf(row);
      move();
      // The row may have been redrawn.
      sayAloud(() => wordsForPlace(drawnFor(item)[number] ?? row));
    })
  );
}
