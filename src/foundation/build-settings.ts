import { type OutsideService, readServices } from './outside-services.ts';
import { isNativeApp } from './phone-app.ts';
import { withoutTail } from './text.ts';

/** The settings that differ between deployments. They are fixed when the application is built, see `.env.example`. */
export interface BuildConfig {
  /** Base address of the backend. */
  backendUrl: string;
  /** The backend's public key. It identifies the project but gives no access by itself. */
  backendKey: string;
  /** If `backendUrl` contains this text, a build of the phone app is a development build. */
  devBackendProject: string;
  /** Origins of the live application, its development copy and its public demo. */
  appOrigin: string;
  devOrigin: string;
  demoOrigin: string;
  /** The product's own domain, without a subdomain. */
  ownDomain: string;
  /** Where "Get Orvane" in the demo links to. */
  siteUrl: string;
  /** Addresses of the four pictures on the demo's vision board. Without them it shows drawings. */
  demoPhotos: readonly string[];
  /** The address that people can write to for help. */
  supportEmail: string;
  /**
   * The e-mail addresses, in lower case, of accounts that may use test features, that are offered the Assistant, and
   * that are administrators.
   */
  testerEmails: readonly string[];
  ownerEmails: readonly string[];
  adminAccounts: readonly string[];
  googleClientId: string;
  /** The parts of the application's own server that exist, in lower case. An empty list means all of them. */
  serverParts: readonly string[];
  /** The addresses of outside services: a full address, or a path on the page's own host. */
  services: Readonly<Record<OutsideService, string>>;
  /** The public key for web push, or empty if there is no web push. */
  pushPublicKey: string;
  /**
   * The measurement id of the site analytics, the hosts on which it counts visits, and the domains that are measured as
   * one.
   */
  analyticsId: string;
  analyticsHosts: readonly string[];
  analyticsDomains: readonly string[];
  /** ISO time of the build. Empty during development. */
  builtAt: string;
}

/** Reads the build settings. Addresses that aren't set become the page's own origin. */
export function readBuildConfig(env: Record<string, unknown>, pageOrigin: string): BuildConfig {
  const text = (name: string) => String(env[`ORVANE_${name}`] ?? '').trim();
  const list = (name: string) =>
    text(name)
      .toLowerCase()
      .split(/[\s,]+/)
      .filter(Boolean);
  const address = (name: string) => withoutTail(text(name), '/') || pageOrigin;
  return {
    backendUrl: address('BACKEND_URL'),
    backendKey: text('BACKEND_KEY'),
    devBackendProject: text('DEV_BACKEND_PROJECT'),
    appOrigin: address('APP_ORIGIN'),
    devOrigin: address('DEV_ORIGIN'),
    demoOrigin: address('DEMO_ORIGIN'),
    ownDomain: text('OWN_DOMAIN').toLowerCase(),
    siteUrl: address('SITE_URL'),
    demoPhotos: text('DEMO_PHOTOS')
      .split(/[\s,]+/)
      .filter(Boolean),
    supportEmail: text('SUPPORT_EMAIL'),
    testerEmails: list('TESTER_EMAILS'),
    ownerEmails: list('OWNER_EMAILS'),
    adminAccounts: list('ADMIN_ACCOUNTS'),
    googleClientId: text('GOOGLE_CLIENT_ID'),
    serverParts: list('SERVER_PARTS'),
    services: readServices(env),
    pushPublicKey: text('PUSH_PUBLIC_KEY'),
    analyticsId: text('ANALYTICS_ID'),
    analyticsHosts: list('ANALYTICS_HOSTS'),
    analyticsDomains: list('ANALYTICS_DOMAINS'),
    builtAt: text('BUILT_AT'),
  };
}

// The build script also imports modules that lead to this file. It has no `import.meta.env`.
const pageSettings = import.meta.env ?? {};

/** The settings of this build. */
export const buildConfig: BuildConfig = readBuildConfig(pageSettings, globalThis.location?.origin ?? '');

/** Whether a host belongs to the product's own domain. */
export function isOwnDomain(host: string): boolean {
  const { ownDomain } = buildConfig;
  return ownDomain !== '' && (host === ownDomain || host.endsWith(`.${ownDomain}`));
}

/** Whether this is a development copy, in which every feature and the developer tools are available. */
export function isDevBuild(): boolean {
  const page = globalThis.location;
  if (!page) return true;
  if (isNativeApp()) {
    const { backendUrl, devBackendProject } = buildConfig;
    return devBackendProject !== '' && backendUrl.includes(devBackendProject);
  }
  return page.hostname.startsWith('dev.') || page.hostname === 'localhost' || page.hostname === '127.0.0.1';
}

/** Whether the page is the public demo, where everything can be tried and nothing is stored. */
export function isDemoHost(): boolean {
  const page = globalThis.location;
  if (!page) return false;
  return (
    page.hostname.startsWith('demo.') ||
    (!isNativeApp() && isDevBuild() && new URLSearchParams(page.search).has('demo'))
  );
}

/** Whether the person's Google account can be used here. The demo has no person, and shows sample calendars instead. */
export function canReachGoogle(): boolean {
  return buildConfig.googleClientId !== '' && !isDemoHost();
}

/** Whether the demo starts with the plan of a new account. */
export function isNewUserDemo(): boolean {
  return isDemoHost() && new URLSearchParams(location.search).has('start');
}

/** The address of the demo. With `start` it begins with the plan of a new account. */
export function demoLink(start = false): string {
  if (globalThis.location && isDevBuild()) return `${location.origin}/?demo${start ? '&start' : ''}#today`;
  return `${buildConfig.demoOrigin}/${start ? '?start' : ''}#today`;
}

let accountMayTest = (): boolean => false;

/** Sets the function that says whether the signed-in account may use test features. */
export function setExperimentsHook(test: () => boolean): void {
  accountMayTest = test;
}

/** Whether test features can be used here at all, regardless of the person's settings. */
export function experimentsAllowed(): boolean {
  if (isDevBuild()) return true;
  try {
    return accountMayTest();
  } catch {
    return false;
  }
}
