import { hasUnsentShares } from './share-storage.ts';

const longestWaitMs = 5_000;
const lookEveryMs = 100;

const waiting = new Set<() => void>();

/** Waits before a request is repeated: for a time, or until there is a reason to expect an answer. */
export async function untilNextTry(waitMs: number): Promise<void> {
  await new Promise<void>((done) => {
    const end = () => {
      clearTimeout(timer);
      waiting.delete(end);
      done();
    };
    const timer = setTimeout(end, waitMs);
    waiting.add(end);
  });
}

/** Repeats all requests that are waiting for their next attempt. */
export function tryAgainNow(): void {
  for (const end of waiting) end();
}

/** Sends the changes of shared records that are still waiting. Gives up after a few seconds. */
export async function sendSharesNow(): Promise<void> {
  tryAgainNow();
  for (let waitedMs = 0; hasUnsentShares() && waitedMs < longestWaitMs; waitedMs += lookEveryMs) {
    await new Promise((done) => setTimeout(done, lookEveryMs));
  }
}
