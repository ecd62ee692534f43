/** The size of the space in which the mountain is laid out; each scene stretches it to its own. */
export const mountainSpace = { width: 926, height: 524 };

export type Point = readonly [x: number, y: number];

/** The way from the foot to the summit. */
export const mountainPath: readonly Point[] = [
  [150, 486],
  [680, 446],
  [262, 400],
  [640, 354],
  [332, 308],
  [600, 264],
  [402, 222],
  [568, 182],
  [462, 142],
  [543, 102],
  [525, 64],
];

interface Stretch {
  from: Point;
  to: Point;
  /** How far it is to its beginning, and through it. */
  before: number;
  length: number;
}

const stretches: Stretch[] = [];
let wholeLength = 0;
for (const [index, to] of mountainPath.slice(1).entries()) {
  const from = mountainPath[index] ?? to;
  const length = Math.hypot(to[0] - from[0], to[1] - from[1]);
  stretches.push({ from, to, before: wholeLength, length });
  wholeLength += length;
}

/** The place on the way after a share of it, and which way it leads there: 1 to the right, -1 to the left. */
export function placeOnPath(share: number): { x: number; y: number; facing: 1 | -1 } {
  const distance = Math.min(1, Math.max(0, share)) * wholeLength;
  const stretch = stretches.find(({ before, length }) => before + length >= distance) ?? stretches.at(-1);
  if (!stretch) return { x: 0, y: 0, facing: 1 };
  const { from, to, before, length } = stretch;
  const part = Math.min(1, (distance - before) / length);
  return {
    x: from[0] + (to[0] - from[0]) * part,
    y: from[1] + (to[1] - from[1]) * part,
    facing: to[0] < from[0] ? -1 : 1,
  };
}
