import { buildConfig, isOwnDomain } from '#foundation/build-settings.ts';
import { cutText } from '#foundation/text.ts';

const campaignFields = ['utm_source', 'utm_medium', 'utm_campaign'] as const;

/** Where a person first came from. */
export type FirstTouch = {
  /** The site that sent them, without "www."; empty when none did. */
  ref: string;
  /** The path they landed on. */
  land: string;
  /** When, as ISO text. */
  at: string;
} & { [field in (typeof campaignFields)[number]]?: string };

const cookieName = 'ad_ft';
const keptSeconds = 180 * 24 * 60 * 60;
const loopbackHosts = new Set(['localhost', '127.0.0.1', '[::1]']);

const refText = (text: unknown) => cutText(String(text ?? '').trim(), 160);
const landText = (text: unknown) => cutText(String(text ?? '').trim(), 120) || '/';
const campaignText = (text: unknown) => cutText(String(text ?? '').trim(), 80);

/** What is recorded of a visit: the address landed on, and the page that led there. */
export function buildFirstTouch(
  address: string,
  referrer: string,
  moment: string = new Date().toISOString(),
): FirstTouch {
  const touch: FirstTouch = { ref: '', land: '/', at: moment };
  if (URL.canParse(address)) {
    const { pathname, searchParams } = new URL(address);
    touch.land = landText(pathname);
    for (const field of campaignFields) {
      const value = campaignText(searchParams.get(field));
      if (value) touch[field] = value;
    }
  }
  if (URL.canParse(referrer)) {
    const { hostname, pathname } = new URL(referrer);
    if (!isOwnDomain(hostname) && !loopbackHosts.has(hostname)) {
      touch.ref = refText(hostname.replace(/^www\./, '') + (pathname === '/' ? '' : pathname));
    }
  }
  return touch;
}

/** The record that a page's cookies hold, if there is a sound one. */
export function parseFirstTouchCookie(cookies: string): FirstTouch | undefined {
  const start = `${cookieName}=`;
  const cookie = cookies.split(/; */).find((item) => item.startsWith(start));
  try {
    const stored = JSON.parse(decodeURIComponent(cookie?.slice(start.length) ?? ''));
    if (typeof stored?.at !== 'string') return undefined;
    const touch: FirstTouch = { ref: refText(stored.ref), land: landText(stored.land), at: stored.at };
    for (const field of campaignFields) {
      const value = campaignText(stored[field]);
      if (value) touch[field] = value;
    }
    return touch;
  } catch {
    return undefined;
  }
}

/** The record of this browser's first visit; made now when there is none. It then stays as it is for half a year. */
export function ensureFirstTouch(): FirstTouch {
  const known = parseFirstTouchCookie(document.cookie);
  if (known) return known;
  const touch = buildFirstTouch(location.href, document.referrer);
  const cookie = [
    `${cookieName}=${encodeURIComponent(JSON.stringify(touch))}`,
    `max-age=${keptSeconds}`,
    'path=/',
    'samesite=lax',
    // Shared by the product's site and the application.
    ...(isOwnDomain(location.hostname) ? [`domain=.${buildConfig.ownDomain}`] : []),
    ...(location.protocol === 'https:' ? ['secure'] : []),
  ];
  // biome-ignore lint/suspicious/noDocumentCookie: the newer way is missing in some browsers and on plain http.
  document.cookie = cookie.join('; ');
  return touch;
}
