import './lane-strip.css';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { isWideWindow } from '#foundation/ui/screen-mode.ts';

const manyColumns = 12;
const manyRows = 120;

/** About how many columns are visible at first. */
export const columnsInSight = () => (isWideWindow() ? 10 : 6);

/** Marks a box if there is more to the right. */
function markMore(box: HTMLElement): void {
  const hidden = box.scrollWidth - box.clientWidth;
  box.parentElement?.classList.toggle('has-more', hidden > 2 && box.scrollLeft < hidden - 2);
}

/** A placeholder for a column that isn't drawn yet. */
export function placeOfColumn(id: string, label: string): HTMLElement {
  return buildElement('section', { class: 'bcol is-undrawn', dataset: { column: id }, 'aria-label': label });
}

/** Assigns each section of a column to its row in the strip, between what comes before and after the sections. */
export function inBands(
  before: HTMLElement[],
  sections: readonly { element: HTMLElement; band: number }[],
  after: HTMLElement[],
): HTMLElement[] {
  for (const { element, band } of sections) element.style.setProperty('--band', String(band));
  return [
    makeDiv('bcol-loose', before),
    ...sections.map(({ element }) => element),
    makeDiv('bcol-loose', after),
  ];
}

/**
 * A box of columns side by side or below one another. It shows at its edge if there are more to the right. With
 * `bands`, their sections are at the same height in all columns. This is switched off for a board with many `rows`,
 * because the browser then lays out columns one by one as they become visible.
 */
export function renderStripBox(columns: readonly HTMLElement[], bands = 0, rows = 0): HTMLDivElement {
  const box = standingDiv('strip-box', columns, (made) =>
    made.addEventListener('scroll', () => markMore(made), { passive: true }),
  );
  box.classList.toggle('has-bands', bands > 0 && rows <= manyRows);
  box.style.setProperty('--bands', String(bands));
  box.classList.toggle('is-many', columns.length > manyColumns);
  requestAnimationFrame(() => markMore(box));
  return box;
}
