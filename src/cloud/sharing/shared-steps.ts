import type { RecordChange } from './record-writes.ts';

/** Something that a person did to a task of a share. */
export interface SharedStep {
  readonly label: string;
  /** When it was done, in milliseconds since the page was opened. */
  readonly at: number;
  readonly userId: string | null;
  readonly shareId: string;
  readonly recordId: string;
  /** Gives the change that takes it back; nothing when others have changed the same since. */
  readonly takeBack: () => RecordChange | undefined;
}

const limit = 12;

/** What was done last on this page to tasks of shares, and can be taken back. */
export class SharedSteps {
  #steps: readonly SharedStep[] = [];

  add(done: Omit<SharedStep, 'at'>): SharedStep {
    const step = { ...done, at: performance.now() };
    this.#steps = [...this.#steps, step].slice(-limit);
    return step;
  }

  /** Forgets a step, and tells whether it was still known. */
  drop(step: SharedStep): boolean {
    const others = this.#steps.filter((other) => other !== step);
    const wasKnown = others.length < this.#steps.length;
    this.#steps = others;
    return wasKnown;
  }

  lastOf(userId: string | null): SharedStep | undefined {
    return this.#steps.findLast((step) => step.userId === userId);
  }
}
