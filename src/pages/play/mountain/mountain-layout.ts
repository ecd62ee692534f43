import type { ScenePoint } from '#pages/play/canvas.ts';

/** A point in the coordinates in which the mountain is designed, 926 wide and 524 high. */
export type MountainPoint = readonly [x: number, y: number];

/** The path from the foot to the summit. */
export const mountainPath: readonly MountainPoint[] = [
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
/**
 * Free space in pixels: beside the path, below its foot for the controls, and above the summit for the cheering
 * climber.
 */
const margin = { side: 28, foot: 60, summit: 58 };
/** How much more the mountain can be stretched in height than in width. */
const steepest = 1.6;
/** The size of a scene in which tents, labels and the climber are drawn at their own sizes. */
const usual = { width: 400, height: 380 };

/** A position on the path. */
export interface Step extends ScenePoint {
  /** The direction in which the path leads there: 1 to the right, -1 to the left. */
  facing: 1 | -1;
  /** The number of corners of the path below this position, including the foot. */
  corners: number;
}

/** The mountain fitted into a scene. */
export interface MountainLayout {
  readonly width: number;
  readonly height: number;
  /** The factor by which tents, labels and the climber are enlarged. */
  readonly scale: number;
  place(point: MountainPoint): ScenePoint;
  /** The position on the path after a share of its length, from 0 to 1. */
  step(share: number): Step;
}

const lengthTo = (index: number) => {
  const [[fromX, fromY] = [0, 0], [toX, toY] = [0, 0]] = mountainPath.slice(index - 1, index + 1);
  return Math.hypot(toX - fromX, toY - fromY);
};
/** The length of the path up to each of its corners. */
const distances = [0];
for (let corner = 1; corner < mountainPath.length; corner++) {
  distances.push((distances.at(-1) ?? 0) + lengthTo(corner));
}

/**
 * Fits the mountain into a scene. A narrow scene shows less of the landscape beside the path, and a high one more of
 * the sky. If the mountain were stretched to fill them, it would become a spike.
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
  const place = ([x, y]: MountainPoint) => ({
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
