import { buildSvg } from '#foundation/ui/icons.ts';
import { outline, polyline } from './belt-ground.ts';
import type { BeltPoint } from './belt-space.ts';

const corners = 28;

// The wastebasket has its own projection, because it is seen from closer than the belts.
const at = (x: number, y: number, z: number): BeltPoint => [46 + 41 * x - 52 * y, 84 + 23 * x + 30 * y - z];

function ring(radius: number, height: number): BeltPoint[] {
  return Array.from({ length: corners }, (_, n) => {
    const angle = (n / corners) * 2 * Math.PI;
    return at(Math.cos(angle) * radius, Math.sin(angle) * radius, height);
  });
}

/** The convex hull of some points. */
function hull(points: readonly BeltPoint[]): BeltPoint[] {
  const sorted = [...points].sort((a, b) => a[0] - b[0] || a[1] - b[1]);
  const side = (ordered: readonly BeltPoint[]): BeltPoint[] => {
    const chain: BeltPoint[] = [];
    for (const point of ordered) {
      for (let [before, last] = chain.slice(-2); before && last; [before, last] = chain.slice(-2)) {
        const turn =
          (last[0] - before[0]) * (point[1] - before[1]) - (last[1] - before[1]) * (point[0] - before[0]);
        if (turn > 0) break;
        chain.pop();
      }
      chain.push(point);
    }
    return chain.slice(0, -1);
  };
  return [...side(sorted), ...side(sorted.reverse())];
}

export function drawWastebasket(): SVGSVGElement {
  const [foot, top, inside] = [ring(0.3612, 0), ring(0.42, 50), ring(0.3696, 48)];
  const ribs = foot.flatMap(([x, y], n) => {
    const end = top[n];
    return n % 3 === 0 && y > 85 && end
      ? [
          polyline([
            [x, y - 3],
            [end[0], end[1] + 4],
          ]),
        ]
      : [];
  });
  const drawing = buildSvg('svg', { class: 'pb-can', viewBox: '0 0 92 112', 'aria-hidden': true });
  const path = (name: string, d: string) => buildSvg('path', { class: name, d });
  drawing.append(
    buildSvg('ellipse', { class: 'pb-can-shadow', cx: 46, cy: 86, rx: 24.2, ry: 9.3 }),
    path('pb-can-body', outline(hull([...foot, ...top]))),
    path('pb-can-rib', ribs.join('')),
    path('pb-can-rim', outline(top)),
    path('pb-can-in', outline(inside)),
  );
  return drawing;
}
