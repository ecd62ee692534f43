async function measure(work: () => unknown, times: number): Promise<number> {
  const begun = performance.now();
  for (let time = 0; time < times; time++) await work();
  return performance.now() - begun;
}

/** So short that the clock of a browser can't tell it from nothing. */
const unmeasurableMs = 0.5;

/**
 * How many times as long some work takes with ten times the input. About ten is normal, and a hundred means that an
 * input of a few thousand words can stop the page.
 */
export async function growthOf<Input>(
  work: (input: Input) => unknown,
  inputOf: (size: number) => Input,
  size: number,
): Promise<number> {
  const [small, large] = [inputOf(size), inputOf(10 * size)];
  let least = Number.POSITIVE_INFINITY;
  // Other programs on the computer disturb some of the turns. The small input is read ten times, because they interrupt
  // long work more often than short work.
  for (let turn = 0; turn < 7; turn++) {
    const before = await measure(() => work(small), 10);
    const after = await measure(() => work(large), 1);
    least = Math.min(least, (10 * after) / Math.max(before, unmeasurableMs));
  }
  return least;
}
