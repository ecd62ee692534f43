const parts: (() => Promise<unknown>)[] = [];

/**
 * Names code that the first page does without. It loads as soon as that page stands, ahead of its use; who needs it
 * earlier calls what is returned, and waits for it.
 */
export function aheadOfUse<Part>(load: () => Promise<Part>): () => Promise<Part> {
  parts.push(load);
  return load;
}

/** Loads all such code, once the browser has nothing else to do. */
export function loadAhead(): void {
  const loadAll = () => {
    // What fails now is tried again with its first use.
    for (const load of parts.splice(0)) load().catch(() => {});
  };
  // Not every browser tells when it has nothing to do.
  if ('requestIdleCallback' in globalThis) requestIdleCallback(loadAll, { timeout: 2_000 });
  else setTimeout(loadAll, 200);
}
