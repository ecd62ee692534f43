let load: () => Promise<unknown> = async () => {};

/** Says how the engine that syncs with Google is loaded, which the first page does without. */
export function setGoogleSyncLoading(how: () => Promise<unknown>): void {
  load = how;
}

/** Waits until that engine is there, for whoever needs it right after the start; where there is none, not at all. */
export async function googleSyncLoaded(): Promise<void> {
  await load();
}
