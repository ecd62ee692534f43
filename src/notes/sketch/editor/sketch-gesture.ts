import type { SketchPoint } from '#plan/notes/sketch/points.ts';

/** What a press on the sketch does, from its first point until the pointer is lifted. */
export interface SketchGesture {
  /** The pointer has gone through these points. */
  move(points: readonly SketchPoint[]): void;
  /** The pointer was lifted. */
  end(): void;
  /** It was no drawing after all: a second finger has landed. */
  abandon(): void;
}
