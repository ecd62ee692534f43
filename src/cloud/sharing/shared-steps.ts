/** Something that a person did to a share. */
export interface SharedStep {
  readonly label: string;
  /** When it was done, in milliseconds since the page was opened. */
  readonly at: number;
  readonly userId: string | null;
  /** Takes it back; false when that can't be, as others have changed the same since. */
  readonly takeBack: () => boolean;
}

const limit = 12;

/** What was done last on this page to what others share. */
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
