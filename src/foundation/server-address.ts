import { buildConfig, isOwnDomain } from './build-settings.ts';
import { isNativeApp } from './phone-shell.ts';

/**
 * Parts of the application's own server, as its addresses name them: `/api/<part>…`. And "apk", the Android app that can
 * be downloaded from the backend.
 */
export type ServerPart =
  'account' | 'apk' | 'cal' | 'feed' | 'feedback' | 'google' | 'ics' | 'oauth' | 'push' | 'share';

/** Whether a part of the application's own server is there. What needs another is not offered. */
export function hasServerPart(part: ServerPart): boolean {
  const { serverParts } = buildConfig;
  return serverParts.length === 0 || serverParts.includes(part);
}

/** Where a path of the application's own server answers; the phone app's pages come from the phone itself. */
export function apiUrl(path: string): string {
  return isNativeApp() ? buildConfig.appOrigin + path : path;
}

/**
 * What the application's own server says to a request. Nothing when it was not that which answered: where there are only
 * files, a host may give the page at every address, as if all had gone well.
 */
export async function readServerAnswer(response: Response): Promise<{ error?: unknown } | undefined> {
  if (response.status === 204) return {};
  const answer: unknown = await response.json().catch(() => undefined);
  return typeof answer === 'object' && answer !== null ? answer : undefined;
}

/** Where AI apps elsewhere reach the plans of those who have let them. */
export function mcpAddress(): string {
  const isLive = !isNativeApp() && isOwnDomain(location.hostname);
  return `${isLive ? location.origin : buildConfig.appOrigin}/mcp`;
}
