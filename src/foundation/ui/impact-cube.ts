import './controls.css';
import { buildElement } from './element.ts';
import { buildSvg } from './icons.ts';

const labels: Readonly<Record<string, string>> = { high: 'High', medium: 'Medium', low: 'Low' };
const sizes: Readonly<Record<string, number>> = { high: 1, medium: 0.74 };

/** Draws an impact level as a cube. The higher the impact, the larger the cube. */
export function impactCube(level: string, size = 14): SVGSVGElement {
  const scale = sizes[level] ?? 0.5;
  const [side, slope, height] = [6 * scale, 3.4 * scale, 6.5 * scale];
  const top = 7 - (2 * slope + height) / 2;
  const middle = [0, 2 * slope] as const;
  const foot = [0, 2 * slope + height] as const;
  const faces = {
    'ic-top': [[0, 0], [side, slope], middle, [-side, slope]],
    'ic-left': [[-side, slope], middle, foot, [-side, slope + height]],
    'ic-right': [middle, [side, slope], [side, slope + height], foot],
  } as const;
  const paths = Object.entries(faces).map(([name, corners]) =>
    buildSvg('path', {
      class: name,
      d: `M${corners.map(([x, y]) => `${7 + x} ${top + y}`).join('L')}z`,
    }),
  );
  const cube = buildSvg('svg', {
    class: 'impact-cube',
    viewBox: '0 0 14 14',
    width: size,
    height: size,
    'aria-hidden': true,
  });
  cube.append(...paths);
  return cube;
}

/** A chip that shows an impact level. */
export function impactChip(level: string): HTMLSpanElement {
  const label = labels[level] ?? level;
  return buildElement(
    'span',
    { class: `prio-chip is-${level}`, title: `${label} impact` },
    impactCube(level),
    label,
  );
}
