import { aimAtFormerPlaces, placeOf } from './aimed-presses.ts';
import { rowMark } from './held-rows.ts';
import { controls } from './pointer-press.ts';
import { onTheWayMs, reactionMs } from './timings.ts';

// In a form, a choice can add or remove fields, and everything below moves. Whoever goes down the form has already aimed
// at the next control by then. The same happens on a page when something above is folded, or another tab is chosen.

const fields = `:is([role="dialog"], [role="form"]) :is(${controls})`;
const onPage = `main :is(${controls})`;
/** What opens or folds a part of the page, or shows another one there. That moves everything below. */
const openers = 'main :is([aria-expanded], [role="tab"])';
/** What moves rows says so itself. And what turns its pages, marked by `dataset: { turns: '' }`, doesn't move them. */
const others = `[${rowMark}], [role="grid"], [data-turns]`;

function keepPicture({ target }: Event): void {
  const isOpener = target instanceof Element && target.closest(openers) !== null;
  const moving = document.querySelectorAll<HTMLElement>(isOpener ? onPage : fields);
  const places = [...moving].flatMap((field) => {
    if (!isOpener && field.closest(others)) return [];
    const place = placeOf(field);
    const { x, y, width, height } = place.box;
    const isInSight = field.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    return isInSight ? place : [];
  });
  if (places.length > 0) aimAtFormerPlaces(places, reactionMs, onTheWayMs);
}

for (const type of ['click', 'change'] as const) {
  window.addEventListener(type, keepPicture, { capture: true, passive: true });
}
