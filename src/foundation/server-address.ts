import { buildConfig, isOwnDomain } from './build-settings.ts';
import { isNativeApp } from './phone-shell.ts';

/** Where a path of the application's own server answers; the phone app's pages come from the phone itself. */
export function apiUrl(path: string): string {
  return isNativeApp() ? buildConfig.appOrigin + path : path;
}

/** Where AI apps elsewhere reach the plans of those who have let them. */
export function mcpAddress(): string {
  const isLive = !isNativeApp() && isOwnDomain(location.hostname);
  return `${isLive ? location.origin : buildConfig.appOrigin}/mcp`;
}
