let load: () => Promise<unknown> = async () => {};

/** Sets the function that loads the Google sync engine, which the first page doesn't need. */
export function setGoogleSyncLoading(how: () => Promise<unknown>): void {
  load = how;
}

/** Resolves when the Google sync engine is loaded. If this build has none, it resolves at once. */
export async function googleSyncLoaded(): Promise<void> {
  await load();
}
