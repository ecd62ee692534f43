import './lane-strip.css';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { isWideWindow } from '#foundation/ui/screen-mode.ts';

const manyColumns = 12;
const manyRows = 120;

/** How many columns may be in sight at first. */
export const likelyInSight = () => (isWideWindow() ? 10 : 6);

/** Shows at the edge of a box whether there is more behind it. */
function markMore(box: HTMLElement): void {
  const hidden = box.scrollWidth - box.clientWidth;
  box.parentElement?.classList.toggle('has-more', hidden > 2 && box.scrollLeft < hidden - 2);
}

/** Keeps the place of a column that is not drawn yet. */
export function placeOfColumn(id: string, label: string): HTMLElement {
  return buildElement('section', { class: 'bcol is-late', dataset: { column: id }, 'aria-label': label });
}

/**
 * The sections of a column, each in its band out of those that the strip has, between what lies before and after them.
 */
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
 * Columns beside one another or one under the other, which show at their edge that there are more to the right.
 * With a number of `bands`, their sections stand at one height in all columns. Those of a large board with many `rows`
 * are laid out one by one, as they come into sight, and cannot wait for each other.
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
