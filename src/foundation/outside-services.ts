import { withoutTail } from './text.ts';

/** Outside services that Orvane's pages call directly, with their public addresses. */
export const publicServices = {
  geocoding: 'https://geocoding-api.open-meteo.com',
  forecast: 'https://api.open-meteo.com',
  newsSearch: 'https://news.google.com',
  youtube: 'https://www.youtube-nocookie.com',
  vimeo: 'https://player.vimeo.com',
  spotify: 'https://open.spotify.com',
  googleCalendar: 'https://www.googleapis.com/calendar/v3',
  googleTasks: 'https://tasks.googleapis.com/tasks/v1',
  googleSignIn: 'https://accounts.google.com/gsi/client',
} as const;

export type OutsideService = keyof typeof publicServices;

/** The name of the setting that changes a service's address: ORVANE_NEWS_SEARCH_URL for `newsSearch`. */
export function serviceSetting(service: string): string {
  return `ORVANE_${service.replace(/[A-Z]/g, '_$&').toUpperCase()}_URL`;
}

/** The address of each outside service, from the settings or else the public one. */
export function readServices(env: Record<string, unknown>): Record<OutsideService, string> {
  const addresses: Record<string, string> = {};
  for (const [service, address] of Object.entries(publicServices)) {
    addresses[service] = withoutTail(String(env[serviceSetting(service)] ?? ''), '/') || address;
  }
  return addresses as Record<OutsideService, string>;
}
