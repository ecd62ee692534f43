import type { Box } from '#plan/notes/sketch/bounds.ts';
import { distance, type Place } from '#plan/notes/sketch/paths.ts';

/** How far from a frame a press still takes it, in pixels. */
export const grip = 22;

/** How far the pointer goes before something moves, in pixels. */
export const leastDrag = 3;

/** A corner of a box: whether it is on the left, and at the top. */
export interface Corner {
  isLeft: boolean;
  isTop: boolean;
}

/** Whether a press takes a corner of a box. What is small can still be taken by its middle. */
export function takesCorner(press: Place, box: Box, { isLeft, isTop }: Corner, reach: number): boolean {
  const corner = { x: isLeft ? box.x : box.x + box.w, y: isTop ? box.y : box.y + box.h };
  const middle = { x: box.x + box.w / 2, y: box.y + box.h / 2 };
  const away = distance(press, corner);
  return away <= reach && away < distance(press, middle);
}
