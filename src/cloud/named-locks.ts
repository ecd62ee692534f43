/** Runs work while no other tab runs work with the same lock name. In browsers without locks, it just runs. */
export async function withLock<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const locks: LockManager | undefined = globalThis.navigator?.locks;
  return locks ? locks.request(name, work) : work();
}

/** Like `withLock`, but after `patienceMs` the work runs even without the lock, because the other tab may hang. */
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

/** Runs work only if no other tab is running work with the same lock name. */
export async function withFreeLock<Result>(
  name: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  const locks: LockManager | undefined = globalThis.navigator?.locks;
  if (!locks) return work();
  return locks.request(name, { ifAvailable: true }, async (lock) => (lock ? work() : undefined));
}
