/** A place in the space in which the mountain is laid out, 926 wide and 524 high. */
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

const space = { width: 926, summit: 64, foot: 486, pathMiddle: 415, pathWidth: 530 };
/** What stays free beside the way; below its foot, where the controls lie; and above the summit, where the climber cheers. */
const margin = { side: 28, foot: 60, summit: 58 };
/** How much more the mountain may be stretched in height than in width. */
const steepest = 1.6;
/** The scene for which tents, labels and the climber have their own sizes. */
const usual = { width: 400, height: 380 };

/** Where something stands in a scene. */
export interface Place {
  x: number;
  y: number;
}

/** A place on the way up. */
export interface Step extends Place {
  /** Which way it leads there: 1 to the right, -1 to the left. */
  facing: 1 | -1;
  /** How many corners of the way lie behind it, the foot among them. */
  corners: number;
}

/** The mountain fitted into a scene. */
export interface MountainLayout {
  readonly width: number;
  readonly height: number;
  /** How much larger or smaller than usual the things on it are drawn. */
  readonly scale: number;
  place(point: Point): Place;
  /** The place on the way after a share of it. */
  step(share: number): Step;
}

const lengthTo = (index: number) => {
  const [[fromX, fromY] = [0, 0], [toX, toY] = [0, 0]] = mountainPath.slice(index - 1, index + 1);
  return Math.hypot(toX - fromX, toY - fromY);
};
/** How long the way is up to each of its corners. */
const distances = [0];
for (let corner = 1; corner < mountainPath.length; corner++) {
  distances.push((distances.at(-1) ?? 0) + lengthTo(corner));
}

/**
 * Fits the mountain into a scene. A narrow one shows less of what lies beside the way, and a high one more of the sky:
 * stretched to fill them, the mountain would become a spike.
 */
export function layOutMountain(width: number, height: number): MountainLayout {
  const scale = Math.min(1.5, Math.max(0.7, Math.min(width / usual.width, height / usual.height)));
  const room = height - margin.foot - margin.summit * scale;
  const highest = room / (space.foot - space.summit);
  const across = Math.max(
    width / space.width,
    Math.min(highest, (width - 2 * margin.side) / space.pathWidth),
  );
  const down = Math.min(highest, across * steepest);
  const hidden = across * space.width - width;
  const left = Math.min(hidden, Math.max(0, across * space.pathMiddle - width / 2));
  const place = ([x, y]: Point) => ({
    x: x * across - left,
    y: height - margin.foot - (space.foot - y) * down,
  });
  return {
    width,
    height,
    scale,
    place,
    step(share) {
      const distance = Math.min(1, Math.max(0, share)) * (distances.at(-1) ?? 0);
      const corners = Math.max(
        1,
        distances.findIndex((passed) => passed >= distance),
      );
      const [from = [0, 0], to = [0, 0]] = mountainPath.slice(corners - 1, corners + 1);
      const part = (distance - (distances[corners - 1] ?? 0)) / lengthTo(corners);
      return {
        ...place([from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part]),
        facing: to[0] < from[0] ? -1 : 1,
        corners,
      };
    },
  };
}
