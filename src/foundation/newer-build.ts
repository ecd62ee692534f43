import { buildConfig } from './build-settings.ts';
import { readSessionJson, writeSessionJson } from './device-storage.ts';

/** The build for which this tab was last loaded anew: a cache that still holds the old one must not make a loop. */
const triedKey = 'orvane.triedBuild';

/** The time of the server's build when it is newer than the one that runs. */
export async function newerBuild(): Promise<string | undefined> {
  try {
    const answer = await fetch('/build.json', { cache: 'no-store' });
    const { builtAt } = (await answer.json()) as { builtAt?: unknown };
    const isNew = typeof builtAt === 'string' && builtAt > buildConfig.builtAt;
    return isNew && builtAt !== readSessionJson(triedKey) ? builtAt : undefined;
  } catch {
    return undefined;
  }
}

/** Loads the page anew, with the build of that time. */
export function loadBuild(builtAt: string): void {
  writeSessionJson(triedKey, builtAt);
  location.reload();
}
