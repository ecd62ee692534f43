import type { LargePlanVisitor } from './visitor.ts';

/** What was measured for a line. */
export interface Measured {
  /** What has to be at most what the line allows. */
  value: number;
  /** The same in milliseconds of work, where the value is a ratio. */
  ms?: number;
  /** The longest that the page worked without a pause, in milliseconds. */
  longest?: number;
}

/** Something that is measured, and the most that it may come to. */
export interface Line {
  name: string;
  atMost: number;
  measure(visitor: LargePlanVisitor): Promise<Measured>;
}

/** Lines that are told in the same unit. */
export interface Section {
  title: string;
  unit: string;
  /** How many decimals its values have. */
  decimals: number;
  lines: readonly Line[];
}
