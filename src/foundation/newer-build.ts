import { buildConfig } from './build-settings.ts';
import { readSessionJson, writeSessionJson } from './device-storage.ts';

/**
 * Stores the build for which this tab was last reloaded. If a cache still returns the old build, this prevents an
 * endless loop of reloads.
 */
const triedKey = 'orvane.triedBuild';

/** The build time on the server if that build is newer than the running one. */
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

/** Reloads the page to get the build of that time. */
export function loadBuild(builtAt: string): void {
  writeSessionJson(triedKey, builtAt);
  location.reload();
}
