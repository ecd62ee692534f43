/** The shortest of several measurements in milliseconds. Other programs on the computer can only make one longer. */
async function shortest(work: () => unknown): Promise<number> {
  let least = Number.POSITIVE_INFINITY;
  for (let turn = 0; turn < 5; turn++) {
    const begun = performance.now();
    await work();
    least = Math.min(least, performance.now() - begun);
  }
  return least;
}

/** A time so short that a browser's clock can't measure it reliably. */
const unmeasurableMs = 0.5;

/**
 * How many times as long some work takes with ten times the input. About ten is normal, and a hundred means that a few
 * thousand words more would stop the page.
 */
export async function growthOf<Input>(
  work: (input: Input) => unknown,
  inputOf: (size: number) => Input,
  size: number,
): Promise<number> {
  const [small, large] = [inputOf(size), inputOf(10 * size)];
  const before = await shortest(() => work(small));
  return (await shortest(() => work(large))) / Math.max(before, unmeasurableMs);
}
