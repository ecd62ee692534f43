import { buildConfig, isOwnDomain } from './build-settings.ts';
import { isNativeApp } from './phone-app.ts';

/**
 * The parts of the application's own server, named as in their addresses: `/api/<part>…`. The exception is "apk", the
 * Android app, which is downloaded from the backend.
 */
export type ServerPart =
  'account' | 'apk' | 'cal' | 'feed' | 'feedback' | 'google' | 'ics' | 'oauth' | 'push' | 'share';

/** Whether a part of the application's own server exists. Features that need a missing part aren't offered. */
export function hasServerPart(part: ServerPart): boolean {
  const { serverParts } = buildConfig;
  return serverParts.length === 0 || serverParts.includes(part);
}

/**
 * The address for a path on the application's own server. In the phone app it is a full address, because the pages
 * there come from the phone itself.
 */
export function apiUrl(path: string): string {
  return isNativeApp() ? buildConfig.appOrigin + path : path;
}

/**
 * The JSON answer of the application's own server, or undefined if it wasn't the server that answered: a host that only
 * has static files may return the page for every address, with status 200.
 */
export async function readServerAnswer(response: Response): Promise<{ error?: unknown } | undefined> {
  if (response.status === 204) return {};
  const answer: unknown = await response.json().catch(() => undefined);
  return typeof answer === 'object' && answer !== null ? answer : undefined;
}

/** The address at which outside AI apps can access the plans of people who have allowed it. */
export function mcpAddress(): string {
  const isLive = !isNativeApp() && isOwnDomain(location.hostname);
  return `${isLive ? location.origin : buildConfig.appOrigin}/mcp`;
}
