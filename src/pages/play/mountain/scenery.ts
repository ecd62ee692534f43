import type { MountainColours } from './mountain-colours.ts';
import { type MountainLayout, type MountainPoint, mountainPath } from './mountain-layout.ts';

type Surface = CanvasRenderingContext2D;

const leftRidge: readonly MountainPoint[] = [
  [-20, 600],
  [-20, 312],
  [62, 262],
  [150, 190],
  [212, 248],
  [300, 330],
  [380, 280],
  [420, 600],
];
const rightRidge: readonly MountainPoint[] = [
  [640, 600],
  [760, 250],
  [812, 288],
  [860, 320],
  [926, 230],
  [960, 196],
  [960, 600],
];
const mountain: readonly MountainPoint[] = [
  [-20, 600],
  [60, 524],
  [152, 444],
  [198, 380],
  [264, 328],
  [354, 222],
  [424, 168],
  [467, 115],
  [525, 58],
  [579, 115],
  [630, 182],
  [704, 240],
  [764, 322],
  [856, 400],
  [960, 524],
  [1020, 600],
];
const shadedFace: readonly MountainPoint[] = [
  [525, 58],
  [1020, 58],
  [1020, 600],
  [780, 600],
  [740, 524],
  [600, 300],
];
const snowCap: readonly MountainPoint[] = [
  [525, 58],
  [579, 115],
  [561, 108],
  [546, 123],
  [529, 106],
  [511, 121],
  [493, 110],
  [467, 115],
];
/** Lighter and darker areas of the rock on the lit side: facets that catch the light, and gullies. */
const brightFacets: readonly (readonly MountainPoint[])[] = [
  [
    [467, 115],
    [493, 110],
    [452, 206],
    [396, 262],
    [330, 404],
    [212, 524],
    [-20, 600],
    [0, 115],
  ],
  [
    [511, 121],
    [529, 106],
    [560, 214],
    [520, 330],
    [484, 236],
  ],
];
const darkFacets: readonly (readonly MountainPoint[])[] = [
  [
    [396, 262],
    [430, 340],
    [396, 470],
    [330, 404],
  ],
  [
    [561, 108],
    [579, 115],
    [800, 352],
    [704, 330],
  ],
  [
    [600, 300],
    [740, 524],
    [560, 524],
    [566, 410],
  ],
];
const meadow: readonly MountainPoint[] = [
  [0, 508],
  [70, 492],
  [150, 486],
  [250, 492],
  [390, 506],
  [560, 510],
  [740, 500],
  [850, 488],
  [926, 482],
];
/** The trees on the meadow: the position of each, and its height. */
const trees: readonly (readonly [x: number, y: number, height: number])[] = [
  [8, 507, 26],
  [27, 503, 38],
  [45, 499, 22],
  [768, 498, 24],
  [792, 496, 36],
  [818, 493, 28],
  [846, 489, 44],
  [872, 487, 32],
  [900, 485, 40],
];

function trace(surface: Surface, layout: MountainLayout, points: readonly MountainPoint[]): void {
  surface.beginPath();
  for (const point of points) {
    const { x, y } = layout.place(point);
    surface.lineTo(x, y);
  }
}

function fill(
  surface: Surface,
  layout: MountainLayout,
  points: readonly MountainPoint[],
  colour: string,
): void {
  trace(surface, layout, points);
  surface.fillStyle = colour;
  surface.fill();
}

/** Paints a distant ridge, with haze that is thicker at the bottom. */
function paintRidge(
  surface: Surface,
  layout: MountainLayout,
  points: readonly MountainPoint[],
  colour: string,
  { haze, crest }: MountainColours,
): void {
  fill(surface, layout, points, colour);
  const top = Math.min(...points.map(([, y]) => y));
  const air = surface.createLinearGradient(0, layout.place([0, top]).y, 0, layout.place([0, 500]).y);
  air.addColorStop(0, `rgba(${haze},0)`);
  air.addColorStop(1, `rgba(${haze},.8)`);
  surface.fillStyle = air;
  surface.fill();
  surface.strokeStyle = crest;
  surface.stroke();
}

function paintTree(
  surface: Surface,
  layout: MountainLayout,
  [x, y, height]: readonly [number, number, number],
): void {
  const foot = layout.place([x, y]);
  const size = height * layout.scale * 0.8;
  surface.beginPath();
  for (const [top, width] of [
    [1, 0.2],
    [0.74, 0.27],
    [0.5, 0.34],
  ] as const) {
    surface.moveTo(foot.x, foot.y - size * top);
    surface.lineTo(foot.x + size * width, foot.y - size * (top - 0.42));
    surface.lineTo(foot.x - size * width, foot.y - size * (top - 0.42));
  }
  surface.rect(foot.x - size * 0.04, foot.y - size * 0.1, size * 0.08, size * 0.14);
  surface.fill();
}

function strokePath(surface: Surface, layout: MountainLayout, colour: string): void {
  trace(surface, layout, mountainPath);
  surface.strokeStyle = colour;
  surface.stroke();
}

function paintPath(surface: Surface, colours: MountainColours, layout: MountainLayout): void {
  surface.save();
  surface.lineWidth = 2;
  surface.lineJoin = 'round';
  surface.setLineDash([6, 5]);
  strokePath(surface, layout, colours.path);
  // The path has another colour on the snow, where its own wouldn't be visible.
  trace(surface, layout, snowCap);
  surface.clip();
  strokePath(surface, layout, colours.face);
  surface.restore();
}

/** Paints everything behind the camps that doesn't move: the ridges, the mountain with the path, and the meadow. */
export function paintScenery(surface: Surface, colours: MountainColours, layout: MountainLayout): void {
  surface.lineWidth = 1;
  paintRidge(surface, layout, leftRidge, colours.ridges[0], colours);
  paintRidge(surface, layout, rightRidge, colours.ridges[1], colours);
  surface.save();
  fill(surface, layout, mountain, colours.face);
  surface.clip();
  fill(surface, layout, shadedFace, colours.shadedFace);
  for (const facet of brightFacets) fill(surface, layout, facet, colours.light);
  for (const facet of darkFacets) fill(surface, layout, facet, colours.shade);
  surface.restore();
  trace(surface, layout, mountain);
  surface.strokeStyle = colours.crest;
  surface.stroke();
  fill(surface, layout, snowCap, colours.snow);
  paintPath(surface, colours, layout);

  surface.fillStyle = colours.trees;
  for (const tree of trees) paintTree(surface, layout, tree);
  trace(surface, layout, meadow);
  surface.lineTo(layout.width, layout.height);
  surface.lineTo(0, layout.height);
  surface.fillStyle = colours.meadow;
  surface.fill();
}
