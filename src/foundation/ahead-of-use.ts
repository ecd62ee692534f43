import { loadPatiently } from './load-patiently.ts';

const parts: (() => Promise<unknown>)[] = [];

/**
 * Names code that the first page does without. It loads as soon as that page stands, ahead of its use; who needs it
 * earlier calls what is returned, and waits for it.
 */
export function aheadOfUse<Part>(load: () => Promise<Part>): () => Promise<Part> {
  parts.push(load);
  return () => loadPatiently(load);
}

/**
 * Makes of what loads ahead of its use something to call from the start. Once it is there, it is called at once, within the
 * press that asks for it: only so can it give a field the focus on a phone.
 */
export function calledLate<Given extends unknown[]>(
  load: () => Promise<(...given: Given) => void>,
): (...given: Given) => void {
  let call: ((...given: Given) => void) | undefined;
  let asked: Given | undefined;
  const begin = aheadOfUse(async () => {
    call ??= await load();
    return call;
  });
  return (...given) => {
    if (call) {
      call(...given);
      return;
    }
    const isFirst = !asked;
    asked = given;
    if (!isFirst) return;
    // Whoever has pressed something else while it did not come wants that.
    void begin().then((loaded) => loaded(...(asked ?? given)));
  };
}

/** Has code load before all that is ahead of its use: the first page keeps a place for it. */
export function soonAfterStart(load: () => Promise<unknown>): void {
  parts.unshift(load);
}

/** Loads the first part that is left, and then the others. */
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
    // What fails now is tried again with its first use.
  }
  loadAhead();
}

/**
 * Loads all such code, one part after the other whenever the browser has nothing else to do: all of it at once would keep
 * the page from answering its first press, and a poor line from bringing what that needs.
 */
export function loadAhead(): void {
  // Not every browser tells when it has nothing to do.
  if ('requestIdleCallback' in globalThis) requestIdleCallback(loadNext, { timeout: 2_000 });
  else setTimeout(loadNext, 200);
}
