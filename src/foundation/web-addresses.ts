import { safeLink } from './safe-link.ts';

const secureScheme = 'https://';
const longestShownPath = 16;

/** A typed address in full, "https://" put in front where it has no scheme; none when it is no place on the web. */
export function normalizeWebAddress(text: string): string | null {
  const typed = text.trim();
  if (!typed) return null;
  const address = safeLink(/^[a-z][a-z0-9+.-]*:/i.test(typed) ? typed : secureScheme + typed);
  return address && new URL(address).hostname.includes('.') ? address : null;
}

/** How an address is shown where there is little room: its host, and its path when that is short. */
export function shortWebLabel(address: string): string {
  const link = safeLink(address);
  if (!link) return address;
  const { hostname, pathname } = new URL(link);
  const path = pathname === '/' || pathname.length > longestShownPath ? '' : pathname;
  return hostname.replace(/^www\./, '') + path;
}
