/** Limits how much of something each sender may use within a period. */
export class Allowance {
  readonly #most: number;
  readonly #whileMs: number;
  /**
   * The period starts at a sender's first use, and later uses don't extend it.
   */
  readonly #used = new Map<string, { amount: number; until: number }>();

  constructor(most: number, whileMs: number) {
    this.#most = most;
    this.#whileMs = whileMs;
  }

  isSpent(sender: string): boolean {
    const now = Date.now();
    // Removes what has run out for all senders, so the map doesn't keep them forever.
    for (const [each, { until }] of this.#used) if (until <= now) this.#used.delete(each);
    return (this.#used.get(sender)?.amount ?? 0) >= this.#most;
  }

  use(sender: string, amount = 1): void {
    // Checks no limit itself; callers ask isSpent first.
    const used = this.#used.get(sender) ?? { amount: 0, until: Date.now() + this.#whileMs };
    this.#used.set(sender, { ...used, amount: used.amount + amount });
  }
}
