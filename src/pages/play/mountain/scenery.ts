import { capsFont, drawCapsLabel } from '#pages/play/labels.ts';
import type { ClimbCamp, ClimbModel } from '#plan/play/climb.ts';
import type { MountainColours } from './mountain-colours.ts';
import { mountainPath, mountainSpace, type Point, placeOnPath } from './trail.ts';

/** A scene's size. */
export interface SceneSize {
  width: number;
  height: number;
}

const leftRidge: readonly Point[] = [
  [0, 524],
  [0, 300],
  [150, 190],
  [300, 330],
  [380, 280],
  [420, 524],
];
const rightRidge: readonly Point[] = [
  [640, 524],
  [760, 250],
  [860, 320],
  [926, 230],
  [926, 524],
];
const mountain: readonly Point[] = [
  [60, 524],
  [525, 58],
  [960, 524],
];
const shadedFace: readonly Point[] = [
  [525, 58],
  [960, 524],
  [740, 524],
  [600, 300],
];
const snowCap: readonly Point[] = [
  [525, 58],
  [579, 115],
  [561, 108],
  [546, 123],
  [529, 106],
  [511, 121],
  [493, 110],
  [467, 115],
];

/** Where a place of the layout lies in a scene. */
export function inScene([x, y]: Point, { width, height }: SceneSize): { x: number; y: number } {
  return { x: (x / mountainSpace.width) * width, y: (y / mountainSpace.height) * height };
}

/** Where the way lies after a share of it. */
export function stepInScene(share: number, size: SceneSize): { x: number; y: number; facing: 1 | -1 } {
  const { x, y, facing } = placeOnPath(share);
  return { ...inScene([x, y], size), facing };
}

function trace(surface: CanvasRenderingContext2D, points: readonly Point[], size: SceneSize): void {
  surface.beginPath();
  for (const point of points) {
    const { x, y } = inScene(point, size);
    surface.lineTo(x, y);
  }
}

function paintLabel(
  surface: CanvasRenderingContext2D,
  colours: MountainColours,
  text: string,
  x: number,
  y: number,
  side: 'left' | 'right' | 'centre',
): void {
  const shown = text.length > 20 ? `${text.slice(0, 19)}…` : text;
  surface.font = capsFont;
  const width = surface.measureText(shown.toUpperCase()).width + 10;
  const left = side === 'left' ? x - width : side === 'right' ? x : x - width / 2;
  surface.fillStyle = colours.pill;
  surface.beginPath();
  surface.roundRect(left, y - 8, width, 16, 4);
  surface.fill();
  drawCapsLabel(surface, shown, left + 5, y - 5, colours.label, 'left');
}

function paintCamp(
  surface: CanvasRenderingContext2D,
  colours: MountainColours,
  camp: ClimbCamp,
  size: SceneSize,
): void {
  const { x, y } = stepInScene(camp.s, size);
  surface.beginPath();
  surface.moveTo(x - 8, y);
  surface.lineTo(x, y - 12);
  surface.lineTo(x + 8, y);
  surface.closePath();
  surface.lineWidth = 1.5;
  surface.strokeStyle = camp.reached ? colours.warm : colours.path;
  surface.fillStyle = colours.warm;
  if (camp.reached) surface.fill();
  surface.stroke();
  const isLeft = placeOnPath(camp.s).x < 463;
  paintLabel(surface, colours, camp.label, isLeft ? x - 14 : x + 14, y - 6, isLeft ? 'left' : 'right');
}

export function paintScenery(
  surface: CanvasRenderingContext2D,
  colours: MountainColours,
  climb: ClimbModel,
  size: SceneSize,
): void {
  for (const [points, colour] of [
    [leftRidge, colours.ridges[0]],
    [rightRidge, colours.ridges[1]],
    [mountain, colours.face],
    [shadedFace, colours.shadedFace],
    [snowCap, colours.snow],
  ] as const) {
    trace(surface, points, size);
    surface.fillStyle = colour;
    surface.fill();
  }
  trace(surface, mountainPath, size);
  surface.strokeStyle = colours.path;
  surface.lineWidth = 2;
  surface.setLineDash([6, 5]);
  surface.stroke();
  surface.setLineDash([]);
  for (const camp of climb.camps) paintCamp(surface, colours, camp, size);
  const foot = stepInScene(0, size);
  paintLabel(surface, colours, climb.base, foot.x, foot.y - 22, 'centre');
  const top = stepInScene(1, size);
  paintLabel(surface, colours, climb.summit, top.x + 32, top.y - 26, 'right');
}

/** Draws the flag on the summit, which waves with the time and stands still at 0. */
export function drawFlag(
  context: CanvasRenderingContext2D,
  colours: MountainColours,
  isReached: boolean,
  size: SceneSize,
  time: number,
): void {
  const { x, y } = stepInScene(1, size);
  const wave = 2 * Math.sin(time / 300);
  context.fillStyle = colours.figure;
  context.fillRect(x, y - 34, 2, 34);
  context.fillStyle = isReached ? colours.warm : colours.path;
  context.beginPath();
  context.moveTo(x + 2, y - 34);
  context.lineTo(x + 26, y - 27 + wave);
  context.lineTo(x + 2, y - 19);
  context.fill();
}
