import { distance, type Place } from '#plan/notes/sketch/paths.ts';
import type { SketchPoint } from '#plan/notes/sketch/points.ts';
import type { SketchDesk } from './sketch-desk.ts';

/** How far from a frame a press still counts as on it, in pixels. */
export const grip = 22;

/** How far the pointer must move before something is dragged, in pixels. */
const leastDrag = 3;

/** The effect of a press on the sketch until the pointer is lifted. */
export interface SketchGesture {
  /** The pointer has moved through these points. */
  move(points: readonly SketchPoint[]): void;
  /** The pointer was lifted. */
  end(): void;
  /** Cancels the gesture because a second finger has touched the screen, which means zooming. */
  abandon(): void;
}

/** Drags something on the sketch, as one step to undo. `drag` gets the distance from the start. */
export function beginDrag(
  desk: SketchDesk,
  start: Place,
  drag: (dx: number, dy: number) => void,
): SketchGesture {
  let hasMoved = false;
  const end = () => desk.toolsChanged();
  return {
    move(points) {
      const to = points.at(-1);
      if (!to || (!hasMoved && distance(start, to) * desk.view.zoom < leastDrag)) return;
      if (!hasMoved) desk.step();
      hasMoved = true;
      drag(to.x - start.x, to.y - start.y);
    },
    end,
    abandon: end,
  };
}
