// Which rows have to stay where they are, and how that is kept up while they are redrawn.

/** The attribute of rows that must not move while the person ticks one after the other. */
export const rowMark = 'data-row';

/**
 * The attribute of a row that already shows what a press has done to it. It is only redrawn when the rows may move.
 */
export const settledMark = 'data-settled';

let areRowsHeld = false;
/** The window whose own rows can move, because only those behind it are held. */
let movingIn: Element | undefined;
/** How high each row was when it had to stay where it is. */
const heldHeights = new Map<Element, number>();
/** The rows that were redrawn since then, and are kept as high as before. */
const rowsOfHeldHeight = new Set<HTMLElement>();
/** The press that must not move the rows, although the person sees its result. */
let holdingPress: Event | undefined;
/** Whether the person has pressed something else since, of which the result is about to be drawn. */
let isOtherPressed = false;

/**
 * Keeps all rows where they are, or only those behind a window, until `drawHeldRows` or until something else that the
 * person does changes what is around them.
 */
export function holdRows(behind?: Element): void {
  areRowsHeld = true;
  movingIn = behind;
  holdingPress = window.event;
  isOtherPressed = false;
  for (const row of document.querySelectorAll(`[${rowMark}]`)) {
    if (!behind?.contains(row)) heldHeights.set(row, row.getBoundingClientRect().height);
  }
}

/** Notes the press or key that has caused what is about to be drawn, or that all of it is drawn. */
export function notePressToDraw(press?: Event): void {
  isOtherPressed = press !== undefined && press !== holdingPress;
  // After a key, no hand is on its way to another row.
  if (!(press instanceof MouseEvent && press.detail > 0)) letRowsMoveForPress();
}

/**
 * To be called when something that has rows in it needs to be drawn. They may move if the person has caused this, but not
 * for a press that only opens something within a row.
 */
export function letRowsMoveForPress(): void {
  if (isOtherPressed) letRowsMove();
}

/** Lets the rows move again. */
export function letRowsMove(): void {
  areRowsHeld = false;
  for (const { style } of rowsOfHeldHeight) style.height = style.overflowY = '';
  rowsOfHeldHeight.clear();
  heldHeights.clear();
}

/** To be called when an element replaces a row that has to stay where it is, so that the rows below stay there, too. */
export function keepRowHeight(last: HTMLElement, next: HTMLElement): void {
  const height = heldHeights.get(last);
  if (height === undefined || isOtherPressed) return;
  heldHeights.set(next, height);
  rowsOfHeldHeight.add(next);
  next.style.height = `${height}px`;
  next.style.overflowY = 'clip';
}

/** Whether rows have to stay where they are: all of them, or those in an element. */
export function isHoldingRows(element?: Element): boolean {
  if (!areRowsHeld || !element) return areRowsHeld;
  return !movingIn?.contains(element) && element.querySelector(`[${rowMark}]`) !== null;
}
