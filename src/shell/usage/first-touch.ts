import { buildConfig, isOwnDomain } from '#foundation/build-settings.ts';
import { cutText } from '#foundation/text.ts';

const campaignFields = ['utm_source', 'utm_medium', 'utm_campaign'] as const;

/** The first visit of a person. */
export type FirstTouch = {
  /** The website that linked to the application, without "www.". Empty if there was none. */
  ref: string;
  /** The path of the first page. */
  land: string;
  /** The time as an ISO text. */
  at: string;
} & { [field in (typeof campaignFields)[number]]?: string };

const cookieName = 'ad_ft';
const keptSeconds = 180 * 24 * 60 * 60;
const loopbackHosts = new Set(['localhost', '127.0.0.1', '[::1]']);

const refText = (text: unknown) => cutText(String(text ?? '').trim(), 160);
const landText = (text: unknown) => cutText(String(text ?? '').trim(), 120) || '/';
const campaignText = (text: unknown) => cutText(String(text ?? '').trim(), 80);

/** The record of a visit, from the address of the page and the one that linked to it. */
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

/** The record in the cookies of a page. Undefined if there is none or it is invalid. */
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

/**
 * The record of this browser's first visit. If there is none, the current visit is stored. The record is kept for half
 * a year.
 */
export function ensureFirstTouch(): FirstTouch {
  const known = parseFirstTouchCookie(document.cookie);
  if (known) return known;
  const touch = buildFirstTouch(location.href, document.referrer);
  const cookie = [
    `${cookieName}=${encodeURIComponent(JSON.stringify(touch))}`,
    `max-age=${keptSeconds}`,
    'path=/',
    'samesite=lax',
    // The cookie is shared by the website of the product and the application.
    ...(isOwnDomain(location.hostname) ? [`domain=.${buildConfig.ownDomain}`] : []),
    ...(location.protocol === 'https:' ? ['secure'] : []),
  ];
  // biome-ignore lint/suspicious/noDocumentCookie: the newer way is missing in some browsers and on plain http.
  document.cookie = cookie.join('; ');
  return touch;
}
