import { buildSvg } from '#foundation/ui/icons.ts';
import type { BeltImpact } from '#plan/planning/belt/belt-settings.ts';
import { outline } from './belt-ground.ts';

const heights: Readonly<Record<BeltImpact, number>> = { high: 16, medium: 11, low: 7, none: 3 };

/** A small block in the hue of a task. It is higher for a higher impact. */
export function beltMiniBox(hue: number, impact: BeltImpact): SVGSVGElement {
  const lid = 29 - heights[impact];
  const box = buildSvg('svg', { class: 'pb-minibox', viewBox: '0 0 34 34', 'aria-hidden': true });
  box.style.setProperty('--hue', String(hue));
  const path = (name: string, d: string) => buildSvg('path', { class: name, d });
  box.append(
    path(
      'pb-near',
      outline([
        [17, 29],
        [28, 23],
        [28, lid - 6],
        [17, lid],
      ]),
    ),
    path(
      'pb-front',
      outline([
        [17, 29],
        [6, 23],
        [6, lid - 6],
        [17, lid],
      ]),
    ),
    path(
      'pb-lid',
      outline([
        [17, lid],
        [28, lid - 6],
        [17, lid - 12],
        [6, lid - 6],
      ]),
    ),
  );
  return box;
}
