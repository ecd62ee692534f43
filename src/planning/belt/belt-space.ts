import { beltLength, beltTickPosition, beltTicks } from '#plan/planning/belt/belt-days.ts';
import type { BeltDrop } from '#plan/planning/belt/belt-drops.ts';
import { type Belt, type BeltItem, beltBlockLength, beltDepth } from '#plan/planning/belt/belt-layout.ts';
import type { BeltImpact } from '#plan/planning/belt/belt-settings.ts';

// The scene is a room seen from above at a slant: `u` runs along the belts from their far end to their near one, `v`
// across them from the back to the front, and `z` up from the belts' surface.

export type BeltPoint = readonly [x: number, y: number];

/** A stretch of the scene between two edges. */
export type Extent = readonly [from: number, to: number];

/** Something with edges along the axes of the scene. */
export interface SceneBox {
  readonly u: Extent;
  readonly v: Extent;
  readonly z: Extent;
}

/** How far a step along the belts and one across them goes on the drawing. */
interface Slant {
  readonly along: BeltPoint;
  readonly across: BeltPoint;
  /** How far a step up goes. */
  readonly up: number;
}

const slants = {
  /** From the upper left to the lower right. */
  wide: { along: [46, 26], across: [-58, 33], up: 1 },
  /** From the top to the bottom, for a screen that is higher than wide. */
  upright: { along: [5, 44], across: [-66, 12], up: 0.5 },
} as const satisfies Record<string, Slant>;

export const drumRadius = 14;
export const drumOverhang = 0.32;
export const legLength = 44;
/** The height of what the belts stand on. */
export const floor = -2 * drumRadius - legLength;

/** Where along a belt its name ends. */
export const nameAt = -1.4;
const longestName = 16;

// A scene of many belts is wider than its stage rather than drawn smaller than this, in pixels by unit.
const leastSize = { wide: 0.27, upright: 0.56 };
const letterPx = 7;

const gapBetweenBelts = 0.75;
const blockHeights: Readonly<Record<BeltImpact, number>> = { high: 92, medium: 56, low: 28, none: 8 };

/** A belt with its back and front edge. */
export interface PlacedBelt {
  readonly belt: Belt;
  readonly v: Extent;
}

type CrateName = 'someday' | 'done';

/** Where everything of a scene stands, and how that falls on the drawing. */
export class BeltSpace {
  readonly belts: readonly PlacedBelt[];
  /** The front edge of the last belt. */
  readonly depth: number;
  /** How deep a lane is; several belts are drawn closer. */
  readonly laneDepth: number;
  readonly scale: number;
  readonly crates: Readonly<Record<CrateName, SceneBox>>;
  /** What is shown of the scene. */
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

  /** Where words begin that end at a point. They keep their size on the screen, however large the scene is drawn. */
  #beginOfWords([x, y]: BeltPoint, words: string): BeltPoint {
    const unit = this.isUpright ? leastSize.upright / this.scale : 0.7;
    return [x - (Math.min(longestName, words.length) * letterPx) / unit, y];
  }

  /** Where the words at the ruler begin, which stand beside it when it lies upright. */
  #wordsAtRuler(): BeltPoint[] {
    const at = (place: number) => this.at(place, this.depth + 0.45, floor);
    return beltTicks.map(({ days, label }) => this.#beginOfWords(at(beltTickPosition(days)), label));
  }

  /** How many pixels wide the scene is drawn at least. */
  get leastWidth(): number {
    const size = this.isUpright ? leastSize.upright : leastSize.wide;
    return ((this.frame.right - this.frame.left) / this.scale) * size;
  }

  /** Moves an element in what is shown by so much of the drawing, as the value of its `translate`. */
  shift([x, y]: BeltPoint): string {
    const width = this.frame.right - this.frame.left;
    return [x, y].map((way) => `${((way / width) * 100).toFixed(3)}cqw`).join(' ');
  }

  /** Where a rectangle of the drawing is in what is shown, as an element in there is placed. */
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

  /** Where a point of the scene is drawn. */
  at(u: number, v: number, z = 0): BeltPoint {
    const { along, across, up } = this.#slant;
    const { scale } = this;
    return [scale * (along[0] * u + across[0] * v), scale * (along[1] * u + across[1] * v - up * z)];
  }

  /** The point of the belts' surface that is drawn there. */
  surfaceAt([x, y]: BeltPoint): { u: number; v: number } {
    const { along, across } = this.#slant;
    const size = this.scale * (along[0] * across[1] - along[1] * across[0]);
    return { u: (x * across[1] - y * across[0]) / size, v: (y * along[0] - x * along[1]) / size };
  }

  /** The box in which an item stands on its belt. */
  blockBox({ v }: PlacedBelt, { lane, place, row }: BeltItem): SceneBox {
    return {
      u: [place, place + beltBlockLength],
      v: [v[0] + (lane + 0.13) * this.laneDepth, v[0] + (lane + 0.87) * this.laneDepth],
      z: [0, blockHeights[row.impact] * this.#blockScale],
    };
  }

  /** Where something is let go that is drawn there; none beside everything that takes it. */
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

/** The rectangle around some points of a drawing. */
export function boundsOf(points: readonly BeltPoint[]): Bounds {
  const xs = points.map(([x]) => x);
  const ys = points.map(([, y]) => y);
  return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) };
}
