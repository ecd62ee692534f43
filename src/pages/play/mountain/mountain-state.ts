import type { Place } from './mountain-layout.ts';

/** A piece of confetti in flight: where it is, its speed and turn for each frame, and its colour. */
export interface Confetti {
  x: number;
  y: number;
  vx: number;
  vy: number;
  /** Its angle, in degrees. */
  r: number;
  spin: number;
  c: string;
}

/** What a mountain remembers from frame to frame, and while the page is drawn anew. */
export interface MountainState {
  readonly kind: 'mountain';
  /** The goal that the climber belongs to. */
  goal: string;
  /** How far up the climber is drawn, 0 to 1. */
  s: number;
  /** When it was drawn last, by the clock of the page's animations. */
  at: number;
  confetti: Confetti[];
  /** The goals whose summit has been celebrated. */
  readonly summited: Set<string>;
  /** Where the camps were drawn last. */
  camps: readonly Place[];
  /** The number of the camp under the pointer. */
  hover: number | undefined;
}
