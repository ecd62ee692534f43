import { hasUnsentShares } from './share-storage.ts';

const longestWaitMs = 5_000;
const lookEveryMs = 100;
/** How long an answer usually takes at most. */
const soonMs = 1_500;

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

/**
 * Whether a change was accepted. Without an answer, it soon counts as such: it is then kept on the device, and sent
 * later.
 */
export async function holdsSoFar(change: Promise<boolean>): Promise<boolean> {
  const isKept = new Promise<boolean>((done) => setTimeout(() => done(true), soonMs));
  return Promise.race([change, isKept]);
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
