import { type OutsideService, readServices } from './outside-services.ts';
import { isNativeApp } from './phone-shell.ts';

/** What differs from one deployment to the next. Fixed when the application is built; see `.env.example`. */
export interface BuildConfig {
  /** Base address of the backend. */
  backendUrl: string;
  /** The backend's public key: it names the project and opens nothing by itself. */
  backendKey: string;
  /** A phone build whose `backendUrl` contains this is a development build. */
  devBackendProject: string;
  /** Origins of the live application, its development copy and its public demo. */
  appOrigin: string;
  devOrigin: string;
  demoOrigin: string;
  /** The product's own domain, without a subdomain. */
  ownDomain: string;
  /** Where "Get Orvane" in the demo leads. */
  siteUrl: string;
  /** Addresses of the four pictures on the demo's vision board; without them it shows drawings of its own. */
  demoPhotos: readonly string[];
  /** Where a person may write for help. */
  supportEmail: string;
  /** Accounts that may use test features, that are offered the Assistant, and that administer; in lower case. */
  testerEmails: readonly string[];
  ownerEmails: readonly string[];
  adminAccounts: readonly string[];
  googleClientId: string;
  /** The parts of the application's own server that there are, in lower case; none named when all are there. */
  serverParts: readonly string[];
  /** Where services outside answer: an address, or a path of the page's own host. */
  services: Readonly<Record<OutsideService, string>>;
  /** Public half of the key pair for web push; empty where there is no web push. */
  pushPublicKey: string;
  /** Measurement id of the site analytics, the hosts that it counts, and the domains measured together. */
  analyticsId: string;
  analyticsHosts: readonly string[];
  analyticsDomains: readonly string[];
  /** ISO time of the build; empty while developing. */
  builtAt: string;
}

/** Reads the build settings; addresses that are not set are the page's own origin. */
export function readBuildConfig(env: Record<string, unknown>, pageOrigin: string): BuildConfig {
  const text = (name: string) => String(env[`ORVANE_${name}`] ?? '').trim();
  const list = (name: string) =>
    text(name)
      .toLowerCase()
      .split(/[\s,]+/)
      .filter(Boolean);
  const address = (name: string) => text(name).replace(/\/+$/, '') || pageOrigin;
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

// The build itself reads rules that lead here, and has no settings of a page.
const pageSettings = import.meta.env ?? {};

/** The settings of this build. */
export const buildConfig: BuildConfig = readBuildConfig(pageSettings, globalThis.location?.origin ?? '');

/** Whether a host is the product's own. */
export function isOwnDomain(host: string): boolean {
  const { ownDomain } = buildConfig;
  return ownDomain !== '' && (host === ownDomain || host.endsWith(`.${ownDomain}`));
}

/** Whether this copy is for developing: everything runs on it, and its makers' tools are open. */
export function isDevBuild(): boolean {
  const page = globalThis.location;
  if (!page) return true;
  if (isNativeApp()) {
    const { backendUrl, devBackendProject } = buildConfig;
    return devBackendProject !== '' && backendUrl.includes(devBackendProject);
  }
  return page.hostname.startsWith('dev.') || page.hostname === 'localhost' || page.hostname === '127.0.0.1';
}

/** Whether the page is the public demo, where everything can be tried and nothing is kept. */
export function isDemoHost(): boolean {
  const page = globalThis.location;
  if (!page) return false;
  return (
    page.hostname.startsWith('demo.') ||
    (!isNativeApp() && isDevBuild() && new URLSearchParams(page.search).has('demo'))
  );
}

/** Whether the person's account at Google can be reached from here. The demo is nobody's, and has sample calendars. */
export function canReachGoogle(): boolean {
  return buildConfig.googleClientId !== '' && !isDemoHost();
}

/** Whether the demo shows what a new account begins with. */
export function isNewUserDemo(): boolean {
  return isDemoHost() && new URLSearchParams(location.search).has('start');
}

/** The address that opens the demo; with `start` it begins from the plan of a new account. */
export function demoLink(start = false): string {
  if (globalThis.location && isDevBuild()) return `${location.origin}/?demo${start ? '&start' : ''}#today`;
  return `${buildConfig.demoOrigin}/${start ? '?start' : ''}#today`;
}

let accountMayTest = (): boolean => false;

/** Installs the account side's answer to whether the signed-in account may use test features. */
export function setExperimentsHook(test: () => boolean): void {
  accountMayTest = test;
}

/** Whether test features may be used here at all, whatever the person's setting says. */
export function experimentsAllowed(): boolean {
  if (isDevBuild()) return true;
  try {
    return accountMayTest();
  } catch {
    return false;
  }
}
