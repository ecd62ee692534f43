const firstWaitMs = 1_000;
const longestWaitMs = 15_000;

/** The messages of browsers and of the style sheet loader when a file couldn't be loaded. */
const fileIsMissing = /dynamically imported|importing a module|preload css/i;

let inVain = 0;
let tellTrouble: (isWaiting: boolean) => void = () => {};

/** Whether the person is waiting for code that can't be loaded at the moment. */
export function isLoadingInVain(): boolean {
  return inVain > 0;
}

/** Sets the function that tells the person when something can't be loaded, and also when it is loaded after all. */
export function onLoadTrouble(tell: (isWaiting: boolean) => void): void {
  tellTrouble = tell;
}

/** Waits for a time, or until the device is online again. */
function waitForLine(ms: number): Promise<unknown> {
  return new Promise((resolve) => {
    addEventListener('online', resolve, { once: true });
    setTimeout(resolve, ms);
  });
}

/**
 * Loads code that the person is waiting for. On a bad connection, it retries until the code is there and tells the
 * person.
 */
export async function loadPatiently<Code>(load: () => Promise<Code>): Promise<Code> {
  let isTold = false;
  try {
    for (let wait = firstWaitMs; ; wait = Math.min(2 * wait, longestWaitMs)) {
      try {
        return await load();
      } catch (error) {
        if (!fileIsMissing.test(String(error))) throw error;
      }
      if (!isTold) inVain += 1;
      isTold = true;
      tellTrouble(true);
      await waitForLine(wait);
    }
  } finally {
    if (isTold) inVain -= 1;
    tellTrouble(isLoadingInVain());
  }
}
