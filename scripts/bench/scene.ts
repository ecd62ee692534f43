import type { LargePlanVisitor } from './visitor.ts';

/** What a hand does in each frame, told by its number; it runs in the page, over what is moved. */
export interface Hand {
  /** Tells of a pointer at a place, counted from the corner of what it was put down on. */
  point(type: string, x: number, y: number): void;
  wheel(more: WheelEventInit): void;
  /** Tells what lies at a place of the window of something that is dragged; its beginning and end, what is dragged. */
  drag(type: string, x: number, y: number): void;
}

/** What is done to the first thing that a selector finds, counted from its top unless that is said. */
interface Gesture {
  on: string;
  from?: 'bottom';
  step: (hand: Hand, frame: number) => void;
}

/** A screen on which something moves. */
export interface Scene {
  open(visitor: LargePlanVisitor): Promise<void>;
  pointer: 'pen' | 'mouse';
  /** It also moves while nobody does anything. */
  isRestless?: true;
  gestures: Readonly<Record<string, Gesture>>;
}
