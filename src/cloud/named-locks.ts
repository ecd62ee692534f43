/** Runs work while no other tab runs work under the same name; a browser without such locks just runs it. */
export async function withLock<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const locks: LockManager | undefined = globalThis.navigator?.locks;
  return locks ? locks.request(name, work) : work();
}

/** Does the same, but not for longer than a tab can hang: after that time the work is run all the same. */
export async function withLockSoon<Result>(
  name: string,
  patienceMs: number,
  work: () => Promise<Result>,
): Promise<Result> {
  const waiting = new AbortController();
  const timer = setTimeout(() => waiting.abort(), patienceMs);
  let isRunning = false;
  const run = () => {
    clearTimeout(timer);
    isRunning = true;
    return work();
  };
  const locks: LockManager | undefined = globalThis.navigator?.locks;
  try {
    return await (locks ? locks.request(name, { signal: waiting.signal }, run) : run());
  } catch (error) {
    if (isRunning) throw error;
    return work();
  }
}

/** Runs work unless another tab runs some under the same name. */
export async function withFreeLock<Result>(
  name: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  const locks: LockManager | undefined = globalThis.navigator?.locks;
  if (!locks) return work();
  return locks.request(name, { ifAvailable: true }, async (lock) => (lock ? work() : undefined));
}
