import type { Box } from '#plan/notes/sketch/bounds.ts';
import { distance, type Place } from '#plan/notes/sketch/paths.ts';

/** How far from a frame a press still counts as on it, in pixels. */
export const grip = 22;

/** A corner of a box. */
export interface Corner {
  isLeft: boolean;
  isTop: boolean;
}

/**
 * Whether a press is on a corner of a box. The middle always belongs to the box itself, so that small boxes can still
 * be moved.
 */
export function takesCorner(press: Place, box: Box, { isLeft, isTop }: Corner, reach: number): boolean {
  const corner = { x: isLeft ? box.x : box.x + box.w, y: isTop ? box.y : box.y + box.h };
  const middle = { x: box.x + box.w / 2, y: box.y + box.h / 2 };
  const away = distance(press, corner);
  return away <= reach && away < distance(press, middle);
}
