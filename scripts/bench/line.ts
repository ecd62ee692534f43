import type { LargePlanVisitor } from './visitor.ts';

/** The result for a line. */
export interface Measured {
  /** The value that is compared with the limit. */
  value: number;
  /** The same in milliseconds of work, if the value is a ratio. */
  ms?: number;
  /** The longest task without a pause in milliseconds, if it is too long. */
  tooLong?: number | undefined;
}

/** Something that is measured, and the highest allowed value. */
export interface Line {
  name: string;
  atMost: number;
  measure(visitor: LargePlanVisitor): Promise<Measured>;
}

/** Lines with the same unit. */
export interface Section {
  title: string;
  unit: string;
  /** The number of decimals that are printed. */
  decimals: number;
  lines: readonly Line[];
}
