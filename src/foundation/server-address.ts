import { buildConfig } from './build-settings.ts';
import { isNativeApp } from './phone-shell.ts';

/** Where a path of the application's own server answers; the phone app's pages come from the phone itself. */
export function apiUrl(path: string): string {
  return isNativeApp() ? buildConfig.appOrigin + path : path;
}
