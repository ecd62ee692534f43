import type { SketchPoint } from '#plan/notes/sketch/points.ts';

/** The effect of a press on the sketch until the pointer is lifted. */
export interface SketchGesture {
  /** The pointer has moved through these points. */
  move(points: readonly SketchPoint[]): void;
  /** The pointer was lifted. */
  end(): void;
  /** Cancels the gesture because a second finger has touched the screen, which means zooming. */
  abandon(): void;
}
