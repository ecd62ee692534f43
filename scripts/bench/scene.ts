import type { LargePlanVisitor } from './visitor.ts';

/** Performs a frame of a gesture, given by its number. Runs in the page, on the element that is moved. */
export interface Hand {
  /** Dispatches a pointer event at a position relative to the corner of the element where the gesture started. */
  point(type: string, x: number, y: number): void;
  wheel(more: WheelEventInit): void;
  /**
   * Dispatches a drag event on the element at a position in the window. The first and the last event go to the dragged
   * element itself.
   */
  drag(type: string, x: number, y: number): void;
}

/**
 * A gesture on the first element that matches a selector. Positions are counted from its top, unless `from` says
 * otherwise.
 */
interface Gesture {
  on: string;
  from?: 'bottom';
  step: (hand: Hand, frame: number) => void;
}

/** A screen with gestures. */
export interface Scene {
  open(visitor: LargePlanVisitor): Promise<void>;
  pointer: 'pen' | 'mouse';
  /** Whether the screen is animated even without a gesture. */
  isRestless?: true;
  gestures: Readonly<Record<string, Gesture>>;
}
