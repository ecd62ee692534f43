import { iconPaths, strokeOutline } from '#foundation/ui/icons.ts';

/** The check mark of a done item. Its path has a length of 1, so that a style can animate the drawing. */
export function makeTickMark(): SVGSVGElement {
  const mark = strokeOutline(iconPaths.check, 13, 3);
  mark.classList.add('tick-mark');
  mark.firstElementChild?.setAttribute('pathLength', '1');
  return mark;
}

/** The mark of a missed item. */
export function makeMissMark(): SVGSVGElement {
  const mark = strokeOutline('M7 7l10 10M17 7L7 17', 13, 3);
  mark.classList.add('miss-mark');
  return mark;
}
