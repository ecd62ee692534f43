/** The columns to the one side or the other of a row's own, nearest first. */
export function columnsAhead(strip: Element, row: Element, isForward: boolean): Element[] {
  const columns = [...strip.querySelectorAll('.bcol')];
  const at = columns.findIndex((column) => column.contains(row));
  return isForward ? columns.slice(at + 1) : columns.slice(0, at).reverse();
}

/**
 * The control to focus when an arrow key is pressed on a control of a row: the same control in the next row up or down,
 * or in the nearest column to the left or right that has rows. Columns can also stand below each other.
 */
export function controlBeside(
  strip: Element,
  row: Element,
  control: Element,
  key: string,
): HTMLElement | undefined {
  const isForward = key === 'ArrowDown' || key === 'ArrowRight';
  const isSideways = key === 'ArrowLeft' || key === 'ArrowRight';
  const selector = control.matches('.tick') ? '.tick' : '.title';
  const controlsIn = (place: Element) =>
    [...place.querySelectorAll<HTMLElement>(selector)].filter((each) => each.checkVisibility());

  const column = row.closest('.bcol') ?? strip;
  if (!isSideways) {
    const own = controlsIn(column);
    const next = own[own.findIndex((each) => row.contains(each)) + (isForward ? 1 : -1)];
    if (next) return next;
  }
  const { left, right } = column.getBoundingClientRect();
  const isBeside = (other: Element) => {
    const box = other.getBoundingClientRect();
    return box.left >= right || box.right <= left;
  };
  const controls = columnsAhead(strip, row, isForward)
    .filter((each) => isBeside(each) === isSideways)
    .map(controlsIn)
    .find(({ length }) => length > 0);
  if (!isSideways) return isForward ? controls?.[0] : controls?.at(-1);
  const { top } = row.getBoundingClientRect();
  return controls?.find((each) => each.getBoundingClientRect().bottom > top) ?? controls?.at(-1);
}
