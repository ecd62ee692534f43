import type { ScenePoint } from '#pages/play/canvas.ts';

/** A flying piece of confetti: its position, its speed and turn per frame, and its colour. */
export interface Confetti {
  x: number;
  y: number;
  vx: number;
  vy: number;
  /** The angle in degrees. */
  r: number;
  spin: number;
  c: string;
}

/** What a mountain remembers between frames and through redraws of the page. */
export interface MountainState {
  readonly kind: 'mountain';
  /** The id of the goal that the climber belongs to. */
  goal: string;
  /** The position of the climber on the path, from 0 to 1. */
  s: number;
  /** The timestamp of the last frame. */
  at: number;
  confetti: Confetti[];
  /** The ids of goals whose summit has been celebrated. */
  readonly summited: Set<string>;
  /** The positions of the camps in the last frame. */
  camps: readonly ScenePoint[];
  /** The index of the camp under the pointer. */
  hover: number | undefined;
}
