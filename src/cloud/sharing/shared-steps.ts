/** A change to a share that can be undone. */
export interface SharedStep {
  readonly label: string;
  /** When the change was made, in milliseconds since the page was opened. */
  readonly at: number;
  readonly userId: string | null;
  /**
   * Undoes the change. Resolves to whether that has succeeded. Undefined if others have changed the same fields since.
   */
  readonly takeBack: () => Promise<boolean> | undefined;
}

const limit = 12;

/** The latest changes on this page to things that others share. */
export class SharedSteps {
  #steps: readonly SharedStep[] = [];

  add(done: Omit<SharedStep, 'at'>): SharedStep {
    const step = { ...done, at: performance.now() };
    this.#steps = [...this.#steps, step].slice(-limit);
    return step;
  }

  /** Removes a step. Returns whether it was still there. */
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
