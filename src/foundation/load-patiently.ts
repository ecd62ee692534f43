const firstWaitMs = 1_000;
const longestWaitMs = 15_000;

/** What browsers, and the code that loads style sheets, say when a file did not come. */
const fileIsMissing = /dynamically imported|importing a module|preload css/i;

let inVain = 0;
let tellTrouble: (isWaiting: boolean) => void = () => {};

/** Whether somebody waits for code that does not come. */
export function isLoadingInVain(): boolean {
  return inVain > 0;
}

/** Sets what tells the person that something can't be loaded, and later that they wait for nothing any more. */
export function onLoadTrouble(tell: (isWaiting: boolean) => void): void {
  tellTrouble = tell;
}

/** Waits for a while, or until there is a network again. */
function waitForLine(ms: number): Promise<unknown> {
  return new Promise((resolve) => {
    addEventListener('online', resolve, { once: true });
    setTimeout(resolve, ms);
  });
}

/** Loads code that somebody waits for. On a bad line it is asked for until it comes, and the person is told. */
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
