import './lane-strip.css';
import { makeDiv } from '#foundation/ui/element.ts';
import { drawnAtOnce } from './late-rows.ts';

const manyColumns = 12;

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
  const box = makeDiv('strip-box', columns);
  box.classList.toggle('has-bands', bands > 0 && rows <= drawnAtOnce);
  box.style.setProperty('--bands', String(bands));
  box.classList.toggle('is-many', columns.length > manyColumns);
  const mark = () => {
    const hidden = box.scrollWidth - box.clientWidth;
    box.parentElement?.classList.toggle('has-more', hidden > 2 && box.scrollLeft < hidden - 2);
  };
  requestAnimationFrame(mark);
  box.addEventListener('scroll', mark, { passive: true });
  return box;
}
