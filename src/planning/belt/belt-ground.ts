import { buildSvg } from '#foundation/ui/icons.ts';
import {
  beltHazeEdge,
  beltLength,
  beltTickPosition,
  beltTicks,
  undatedTickPosition,
} from '#plan/planning/belt/belt-days.ts';
import {
  type BeltPoint,
  type BeltSpace,
  drumOverhang,
  drumRadius,
  type Extent,
  floor,
  type PlacedBelt,
  type SceneBox,
} from './belt-space.ts';

const written = ([x, y]: BeltPoint) => `${x.toFixed(1)} ${y.toFixed(1)}`;

/** The path of an open line through some points. */
export function polyline(points: readonly BeltPoint[]): string {
  return `M${points.map(written).join('L')}`;
}

/** The path of a closed outline through some points. */
export function outline(points: readonly BeltPoint[]): string {
  return `${polyline(points)}z`;
}

const line = (from: BeltPoint, to: BeltPoint) => polyline([from, to]);

/** Creates the paths of simple shapes in the scene. */
class SceneShapes {
  readonly #space: BeltSpace;

  constructor(space: BeltSpace) {
    this.#space = space;
  }

  /** A horizontal face. */
  level(u: Extent, v: Extent, z = 0): string {
    const { at } = this;
    return outline([at(u[0], v[0], z), at(u[1], v[0], z), at(u[1], v[1], z), at(u[0], v[1], z)]);
  }

  /** An upright face that runs along the belts. */
  along(u: Extent, v: number, z: Extent): string {
    const { at } = this;
    return outline([at(u[0], v, z[0]), at(u[1], v, z[0]), at(u[1], v, z[1]), at(u[0], v, z[1])]);
  }

  /** An upright face that runs across the belts. */
  across(u: number, v: Extent, z: Extent): string {
    const { at } = this;
    return outline([at(u, v[0], z[0]), at(u, v[1], z[0]), at(u, v[1], z[1]), at(u, v[0], z[1])]);
  }

  /** A round shape on the front of a belt, such as a roller. */
  round(u: number, v: number, radius: number, height: number, corners: number): string {
    const angles = Array.from({ length: corners }, (_, n) => (n / corners) * 2 * Math.PI);
    return outline(
      angles.map((angle) => this.at(u + Math.cos(angle) * radius, v, -drumRadius + Math.sin(angle) * height)),
    );
  }

  /** The front of a belt: a straight band with round ends. */
  loop(v: number, radius: number, height: number): string {
    const end = (u: number, first: number) =>
      Array.from({ length: 11 }, (_, n) => {
        const angle = ((first - n * 18) / 180) * Math.PI;
        return this.at(u + Math.cos(angle) * radius, v, -drumRadius + Math.sin(angle) * height);
      });
    return outline([...end(beltLength, 90), ...end(0, -90)]);
  }

  readonly at = (u: number, v: number, z?: number): BeltPoint => this.#space.at(u, v, z);
}

const everyFrom = (first: number, step: number, below: number) =>
  Array.from({ length: Math.ceil((below - first) / step) }, (_, n) => first + n * step);

const path = (name: string, d: string) => buildSvg('path', { class: name, d });

/** The distance between two slats of a belt. */
export const slatStep = 0.5;

const slatAt = everyFrom(0.1, slatStep, 14);
const rollerAt = everyFrom(1.1, 1.1, 13.4);

function drawBelt(shapes: SceneShapes, space: BeltSpace, { belt, v }: PlacedBelt): SVGElement[] {
  const [back, front] = v;
  const whole: Extent = [0, beltLength];
  const foot = -2 * drumRadius;
  const { at } = shapes;
  const nearEnd = [
    ...[at(beltLength, back), at(beltLength + drumOverhang, back, -drumRadius), at(beltLength, back, foot)],
    ...[
      at(beltLength, front, foot),
      at(beltLength + drumOverhang, front, -drumRadius),
      at(beltLength, front),
    ],
  ];
  const rowLines = belt.rows.slice(1).map(({ firstLane }) => {
    const at = back + firstLane * space.laneDepth;
    return line(shapes.at(0, at), shapes.at(beltLength, at));
  });
  const marks = [...beltTicks.map(({ days }) => beltTickPosition(days)), beltHazeEdge].map((u) =>
    line(at(u, back), at(u, front)),
  );
  const legs = [1.2, 7, 12.8].map((u) => shapes.along([u - 0.1, u + 0.1], front - 0.05, [foot, floor]));
  const drums = (radius: number, height: number, corners: number) =>
    [0, beltLength].map((u) => shapes.round(u, front, radius, height, corners)).join('');
  return [
    path('pb-leg', legs.join('')),
    path('pb-endface', outline(nearEnd)),
    path('pb-top', shapes.level(whole, v)),
    path('pb-slats', slatAt.map((u) => shapes.level([u, u + 0.12], v)).join('')),
    path('pb-rowline', rowLines.join('')),
    path('pb-mark', marks.join('')),
    path('pb-haze', shapes.level([0, beltHazeEdge], v)),
    path('pb-loop', shapes.loop(front, drumOverhang, drumRadius)),
    path('pb-plate', shapes.loop(front, drumOverhang - 0.08, drumRadius - 4)),
    path('pb-roller', rollerAt.map((u) => shapes.round(u, front, 0.17, 6, 12)).join('')),
    path('pb-drum', drums(0.26, 9, 16)),
    path('pb-hub', drums(0.07, 3, 10)),
  ];
}

const mostInCrate = 9;

/** Draws small boxes in a crate, one for each of the first tasks, in the hues of the tasks. */
function drawContents(shapes: SceneShapes, { u, v, z }: SceneBox, hues: readonly number[]): SVGElement[] {
  const cell = (v[1] - v[0] - 0.3) / 3;
  const boxes = hues.slice(0, mostInCrate).map((hue, n) => {
    const from = [
      u[0] + 0.12 + ((n % 3) * (u[1] - u[0] - 0.2)) / 3,
      v[0] + 0.15 + Math.floor(n / 3) * cell,
    ] as const;
    const foot = z[0] + 10 + 7 * (n % 3);
    const across: Extent = [from[1], from[1] + Math.min(0.62, cell - 0.08)];
    return { hue, u: [from[0], from[0] + 0.46] as const, v: across, z: [foot, foot + 22] as const };
  });
  boxes.sort((a, b) => a.u[0] + 1.27 * a.v[0] - (b.u[0] + 1.27 * b.v[0]));
  return boxes.map((box) => {
    const group = buildSvg('g', { class: 'pb-crated' });
    group.style.setProperty('--hue', String(box.hue));
    group.append(
      path('pb-near', shapes.across(box.u[1], box.v, box.z)),
      path('pb-front', shapes.along(box.u, box.v[1], box.z)),
      path('pb-lid', shapes.level(box.u, box.v, box.z[1])),
    );
    return group;
  });
}

function drawCrate(shapes: SceneShapes, name: string, box: SceneBox, hues: readonly number[]): SVGElement {
  const { u, v, z } = box;
  const crate = buildSvg('g', { class: `pb-bin is-${name}` });
  crate.append(
    path('pb-bin-floor', shapes.level(u, v, z[0])),
    path('pb-bin-in', shapes.across(u[0], v, z)),
    path('pb-bin-in2', shapes.along(u, v[0], z)),
    ...drawContents(shapes, box, hues),
    path('pb-bin-out', shapes.across(u[1], v, z)),
    path('pb-bin-out2', shapes.along(u, v[1], z)),
    path('pb-bin-rim', shapes.level(u, v, z[1])),
  );
  return crate;
}

/** A point of the ruler, which lies on the floor in front of all belts. */
export function rulerAt(space: BeltSpace, place: number): BeltPoint {
  return space.at(place, space.depth + 0.45, floor);
}

function drawRuler(space: BeltSpace): SVGElement[] {
  const tick = (place: number, name: string) => {
    const [x, y] = rulerAt(space, place);
    return path(name, line([x, y - 6], [x, y + 8]));
  };
  return [
    path('pb-rule', line(rulerAt(space, 0), rulerAt(space, beltLength))),
    ...beltTicks.map(({ days }) => tick(beltTickPosition(days), days === 0 ? 'pb-tick is-now' : 'pb-tick')),
    tick(undatedTickPosition, 'pb-tick'),
  ];
}

/**
 * Draws everything in the scene except the blocks: the belts, the ruler, and the two crates. `crated` has the hues of
 * the tasks in the crates.
 */
export function drawGround(
  space: BeltSpace,
  crated: Readonly<Record<'someday' | 'done', readonly number[]>>,
): SVGElement[] {
  const shapes = new SceneShapes(space);
  const belts = space.belts.map((placed) => {
    const group = buildSvg('g', { class: 'pb-belt' });
    group.append(...drawBelt(shapes, space, placed));
    return group;
  });
  return [
    drawCrate(shapes, 'someday', space.crates.someday, crated.someday),
    ...belts,
    ...drawRuler(space),
    drawCrate(shapes, 'done', space.crates.done, crated.done),
  ];
}
