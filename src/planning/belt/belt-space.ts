import { beltLength, beltTickPosition, beltTicks } from '#plan/planning/belt/belt-days.ts';
import type { BeltDrop } from '#plan/planning/belt/belt-drops.ts';
import { type Belt, type BeltItem, beltBlockLength, beltDepth } from '#plan/planning/belt/belt-layout.ts';
import type { BeltImpact } from '#plan/planning/belt/belt-settings.ts';

// The scene is a room seen at an angle from above. `u` runs along the belts from the far end to the near end, `v`
// across them from back to front, and `z` upwards from the surface of the belts.

export type BeltPoint = readonly [x: number, y: number];

/** The range between two edges. */
export type Extent = readonly [from: number, to: number];

/** A box whose edges run along the axes of the scene. */
export interface SceneBox {
  readonly u: Extent;
  readonly v: Extent;
  readonly z: Extent;
}

/** How the axes of the scene run on the drawing. */
interface Slant {
  readonly along: BeltPoint;
  readonly across: BeltPoint;
  /** The height of one unit upwards. */
  readonly up: number;
}

const slants = {
  /** The belts run from the upper left to the lower right. */
  wide: { along: [46, 26], across: [-58, 33], up: 1 },
  /** The belts run from top to bottom, for a screen that is higher than wide. */
  upright: { along: [5, 44], across: [-66, 12], up: 0.5 },
} as const satisfies Record<string, Slant>;

export const drumRadius = 14;
export const drumOverhang = 0.32;
const legLength = 44;
/** The height of the floor below the belts. */
export const floor = -2 * drumRadius - legLength;

/** The place along a belt where its name ends. */
export const nameAt = -1.4;
const longestName = 16;

// The smallest size of the scene, in pixels per unit. A scene with many belts gets wider than its stage, and scrolls,
// rather than smaller than this.
const leastSize = { wide: 0.27, upright: 0.56 };
const letterPx = 7;

const gapBetweenBelts = 0.75;
const blockHeights: Readonly<Record<BeltImpact, number>> = { high: 92, medium: 56, low: 28, none: 8 };

/** A belt and its extent across the scene. */
export interface PlacedBelt {
  readonly belt: Belt;
  readonly v: Extent;
}

type CrateName = 'someday' | 'done';

/** The geometry of a scene: where everything is, and how that is projected onto the drawing. */
export class BeltSpace {
  readonly belts: readonly PlacedBelt[];
  readonly depth: number;
  /** The depth of a lane. It is smaller if there are several belts. */
  readonly laneDepth: number;
  readonly scale: number;
  readonly crates: Readonly<Record<CrateName, SceneBox>>;
  /** The visible part of the drawing. */
  readonly frame: Bounds;
  readonly isUpright: boolean;
  readonly #slant: Slant;
  readonly #blockScale: number;

  constructor(belts: readonly Belt[], isOne: boolean, isUpright: boolean) {
    this.laneDepth = isOne ? 1 : 0.6;
    this.#blockScale = isOne ? 1 : 0.8;
    let edge = 0;
    this.belts = belts.map((belt) => {
      const v = [edge, edge + beltDepth(belt) * this.laneDepth] as const;
      edge = v[1] + gapBetweenBelts;
      return { belt, v };
    });
    this.depth = edge - gapBetweenBelts;
    this.isUpright = isUpright;
    this.#slant = slants[isUpright ? 'upright' : 'wide'];
    this.scale = Math.min(1, 900 / (beltLength * slants.wide.along[0] - this.depth * slants.wide.across[0]));

    const across = (before: number, most: number): Extent => {
      const from = Math.max(0, this.depth / 2 - before);
      return [from, from + Math.min(most, Math.max(1.6, this.depth))];
    };
    this.crates = {
      someday: { u: isOne ? [-3.5, -1.6] : [-5, -3.1], v: across(1.3, 2.6), z: [0, 34] },
      done: { u: [14.55, 16.35], v: across(1.2, 2.4), z: [floor, floor + 40] },
    };
    this.frame = this.#wholeScene();
  }

  #wholeScene(): Bounds {
    const { someday, done } = this.crates;
    const above = blockHeights.high * this.#blockScale + 16;
    const { left, top, right, bottom } = boundsOf([
      ...[this.at(0, 0, above), this.at(beltLength + drumOverhang, 0, above)],
      ...[this.at(someday.u[0], someday.v[0], someday.z[1] + 24), this.at(someday.u[0], someday.v[1])],
      ...[this.at(done.u[1], done.v[0], done.z[1]), this.at(done.u[1], done.v[1], floor)],
      ...[this.at(0, this.depth + 0.45, floor), this.at(beltLength, this.depth + 0.45, floor)],
      ...this.belts.map(({ belt, v }) => this.#beginOfWords(this.at(nameAt, v[0]), belt.name)),
      ...(this.isUpright ? this.#wordsAtRuler() : []),
    ]);
    return { left: left - 12, top: top - 8, right: right + 12, bottom: bottom + 26 };
  }

  /**
   * The left end of a text that ends at a point. Texts keep their size on the screen, however large the scene is drawn.
   */
  #beginOfWords([x, y]: BeltPoint, words: string): BeltPoint {
    const unit = this.isUpright ? leastSize.upright / this.scale : 0.7;
    return [x - (Math.min(longestName, words.length) * letterPx) / unit, y];
  }

  /** The left ends of the texts at the ruler. In an upright scene, they are beside the ruler. */
  #wordsAtRuler(): BeltPoint[] {
    const at = (place: number) => this.at(place, this.depth + 0.45, floor);
    return beltTicks.map(({ days, label }) => this.#beginOfWords(at(beltTickPosition(days)), label));
  }

  /** The smallest width of the scene, in pixels. */
  get leastWidth(): number {
    const size = this.isUpright ? leastSize.upright : leastSize.wide;
    return ((this.frame.right - this.frame.left) / this.scale) * size;
  }

  /** The value of `translate` that moves an element by a distance on the drawing. */
  shift([x, y]: BeltPoint): string {
    const width = this.frame.right - this.frame.left;
    return [x, y].map((way) => `${((way / width) * 100).toFixed(3)}cqw`).join(' ');
  }

  /** The style that places an element on a rectangle of the drawing. */
  placeIn({ left, top, right, bottom }: Bounds): Record<'left' | 'top' | 'width' | 'height', string> {
    const { frame } = this;
    const [width, height] = [frame.right - frame.left, frame.bottom - frame.top];
    const share = (part: number, whole: number) => `${((part / whole) * 100).toFixed(3)}%`;
    return {
      left: share(left - frame.left, width),
      top: share(top - frame.top, height),
      width: share(right - left, width),
      height: share(bottom - top, height),
    };
  }

  /** The point of the drawing for a point of the scene. */
  at(u: number, v: number, z = 0): BeltPoint {
    const { along, across, up } = this.#slant;
    const { scale } = this;
    return [scale * (along[0] * u + across[0] * v), scale * (along[1] * u + across[1] * v - up * z)];
  }

  /** The point on the surface of the belts that is drawn at a point of the drawing. */
  surfaceAt([x, y]: BeltPoint): { u: number; v: number } {
    const { along, across } = this.#slant;
    const size = this.scale * (along[0] * across[1] - along[1] * across[0]);
    return { u: (x * across[1] - y * across[0]) / size, v: (y * along[0] - x * along[1]) / size };
  }

  blockBox({ v }: PlacedBelt, { lane, place, row }: BeltItem): SceneBox {
    return {
      u: [place, place + beltBlockLength],
      v: [v[0] + (lane + 0.13) * this.laneDepth, v[0] + (lane + 0.87) * this.laneDepth],
      z: [0, blockHeights[row.impact] * this.#blockScale],
    };
  }

  /** The target of a drop at a point of the drawing, or undefined if nothing there takes a drop. */
  dropAt(point: BeltPoint): BeltDrop | undefined {
    for (const name of ['done', 'someday'] as const) if (this.#isInCrate(name, point)) return { to: name };
    const { u, v } = this.surfaceAt(point);
    if (u < -0.3 || u > 14.6) return undefined;
    const placed = this.belts.find((each) => v >= each.v[0] - 0.15 && v <= each.v[1] + 0.15);
    if (!placed) return undefined;
    const lane = (v - placed.v[0]) / this.laneDepth;
    const { rows } = placed.belt;
    const row = rows.find(({ firstLane, lanes }) => firstLane + lanes > lane) ?? rows.at(-1);
    return row && { to: 'belt', place: Math.min(beltLength, Math.max(0, u)), impact: row.impact };
  }

  #isInCrate(name: CrateName, [x, y]: BeltPoint): boolean {
    const { u, v, z } = this.crates[name];
    const corners = [
      ...u.flatMap((eachU) => v.map((eachV) => this.at(eachU, eachV, z[0]))),
      ...u.map((eachU, end) => this.at(eachU, v[end] ?? 0, z[1])),
    ];
    const { left, top, right, bottom } = boundsOf(corners);
    return x >= left - 16 && x <= right + 16 && y >= top - 24 && y <= bottom + 16;
  }
}

export interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** The smallest rectangle that contains all points. */
export function boundsOf(points: readonly BeltPoint[]): Bounds {
  const xs = points.map(([x]) => x);
  const ys = points.map(([, y]) => y);
  return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) };
}
