const intervalMs = 30_000;

/** Looks at once, and then from time to time, whether there is something to do. Returns a function that ends this. */
export function keepLooking(failed: string, work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  const look = () => {
    running ??= work()
      .catch((error) => console.error(failed, error))
      .finally(() => {
        running = undefined;
      });
  };
  const timer = setInterval(look, intervalMs);
  timer.unref();
  look();
  return async () => {
    clearInterval(timer);
    await running;
  };
}
