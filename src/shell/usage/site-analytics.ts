import { buildConfig, isDevBuild } from '#foundation/build-settings.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { setAnalyticsSink } from '#plan/document/usage-hooks.ts';
import { onLongReturn } from './usage-events.ts';

declare global {
  var dataLayer: unknown[] | undefined;
}

const firstOpenKey = 'orvane.firstOpen.v1';
const longestPageName = 40;

let isStarted = false;
let lastPage: string | undefined;

/** Adds a command to the shared list, which the analytics service reads once its script has loaded. */
function command(..._words: unknown[]): void {
  globalThis.dataLayer ??= [];
  // biome-ignore lint/complexity/noArguments: the service tells commands from data by this very kind of object.
  globalThis.dataLayer.push(arguments);
}

/** The name of the page in an address, without its query or anything else that could be personal. */
export function pageNameOfHash(hash: string): string {
  // After signing in with Google, the hash contains the session.
  if (hash.includes('access_token')) return 'home';
  const [page = ''] = hash.replace('#', '').split('?');
  return page.replace(/[^a-z\d-]/gi, '').slice(0, longestPageName) || 'home';
}

const addressOf = (page: string) => `${buildConfig.appOrigin}/${page}`;

function isFirstOpen(): boolean {
  try {
    if (localStorage.getItem(firstOpenKey)) return false;
    localStorage.setItem(firstOpenKey, '1');
    return true;
  } catch {
    return false;
  }
}

/** Starts the analytics on the live application and in the phone app. Elsewhere, nothing is sent. */
export function startSiteAnalytics(): void {
  const { analyticsId, analyticsHosts, analyticsDomains } = buildConfig;
  const isNative = isNativeApp();
  const counts = analyticsHosts.includes(location.hostname) || (isNative && !isDevBuild());
  if (isStarted || !analyticsId || !counts) return;
  isStarted = true;

  const platform = isNative ? 'android' : 'web';
  const send = (name: string, properties?: object) => command('event', name, { ...properties, platform });
  const sendPageView = () => {
    const page = pageNameOfHash(location.hash);
    if (page === lastPage) return;
    lastPage = page;
    const view = { page_location: addressOf(page), page_title: page };
    command('set', { ...view, page_referrer: '' });
    send('page_view', view);
  };

  command('js', new Date());
  command('set', 'user_properties', { platform });
  command('config', analyticsId, {
    send_page_view: false,
    page_location: addressOf(pageNameOfHash(location.hash)),
    ...(!isNative && { linker: { domains: analyticsDomains } }),
  });
  const script = document.createElement('script');
  script.async = true;
  script.src = `https://www.googletagmanager.com/gtag/js?id=${encodeURIComponent(analyticsId)}`;
  document.head.append(script);

  sendPageView();
  send('app_opened');
  if (isFirstOpen()) send('app_first_open');
  addEventListener('hashchange', sendPageView);
  onLongReturn(() => send('app_opened'));
  setAnalyticsSink(send);
}
