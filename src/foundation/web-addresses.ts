import { safeLink } from './safe-link.ts';

const secureScheme = 'https://';
const longestShownPath = 16;

/** Completes a typed address with "https://" if it has no scheme. Null if it isn't a web address. */
export function normalizeWebAddress(text: string): string | null {
  const typed = text.trim();
  if (!typed) return null;
  const address = safeLink(/^[a-z][a-z0-9+.-]*:/i.test(typed) ? typed : secureScheme + typed);
  return address && new URL(address).hostname.includes('.') ? address : null;
}

/** A short label for an address: its host, and its path if that is short. */
export function shortWebLabel(address: string): string {
  const link = safeLink(address);
  if (!link) return address;
  const { hostname, pathname } = new URL(link);
  const path = pathname === '/' || pathname.length > longestShownPath ? '' : pathname;
  return hostname.replace(/^www\./, '') + path;
}
