import './lane-strip.css';
import { makeDiv } from '#foundation/ui/element.ts';

const manyColumns = 12;

/** Columns beside one another or one under the other, which show at their edge that there are more to the right. */
export function renderStripBox(columns: readonly HTMLElement[]): HTMLDivElement {
  const box = makeDiv('strip-box', columns);
  box.classList.toggle('is-many', columns.length > manyColumns);
  const mark = () => {
    const hidden = box.scrollWidth - box.clientWidth;
    box.parentElement?.classList.toggle('has-more', hidden > 2 && box.scrollLeft < hidden - 2);
  };
  requestAnimationFrame(mark);
  box.addEventListener('scroll', mark, { passive: true });
  return box;
}
