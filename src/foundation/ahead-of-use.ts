import { loadPatiently } from './load-patiently.ts';

const parts: (() => Promise<unknown>)[] = [];

/**
 * Registers code that the first page doesn't need, so that it is loaded in the background once that page is shown. The
 * returned function loads it earlier if needed.
 */
export function aheadOfUse<Part>(load: () => Promise<Part>): () => Promise<Part> {
  parts.push(load);
  return () => loadPatiently(load);
}

/** Like `aheadOfUse`, but loaded before all others. For code that has a place reserved on the first page. */
export function soonAfterStart(load: () => Promise<unknown>): void {
  parts.unshift(load);
}

/** Loads the next part, and then goes on with the others. */
async function loadNext(): Promise<void> {
  const load = parts.shift();
  if (!load) return;
  try {
    await load();
  } catch {
    if (!navigator.onLine) {
      soonAfterStart(load);
      addEventListener('online', loadAhead, { once: true });
      return;
    }
    // If it fails while online, it is tried again when it is first used.
  }
  loadAhead();
}

/**
 * Loads the registered code in the background, one part after the other whenever the browser is idle. Loading
 * everything at once would delay the response to the first press, and on a slow connection also the files that this
 * press needs.
 */
export function loadAhead(): void {
  // Safari doesn't have `requestIdleCallback`. A short pause lets presses in between, and the last part comes soon, too.
  if ('requestIdleCallback' in globalThis) requestIdleCallback(loadNext, { timeout: 2_000 });
  else setTimeout(loadNext, 20);
}
