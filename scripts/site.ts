import { mkdtemp, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, type InlineConfig, type PreviewServer, preview, type UserConfig } from 'vite';
import { standIn } from '../backend/local/plugin.ts';
import { standInKey } from '../backend/local/stand-in-key.ts';
import { standInPushKey } from '../backend/local/web-push.ts';
import { publicServices, serviceSetting } from '../src/foundation/outside-services.ts';
import { buildStamp } from './build-stamp.ts';
import { filesByNeed } from './files-by-need.ts';
import { firstFilesInPage } from './first-files.ts';
import { hostHeaders } from './host-headers.ts';
import { keptFiles } from './kept-files.ts';
import { pointerStyles } from './pointer-styles.ts';

/** The port on which the application is served. Several copies on one machine each need their own PORT. */
export const port = Number(process.env.PORT) || 4173;

// The application and everything it uses have the same address, which can only be reached from this machine.
const address = { host: '127.0.0.1', port, strictPort: true };

/** The stand-in also replaces outside services, each under its own path. */
function servicesHere(): Record<string, string> {
  return Object.fromEntries(
    Object.keys(publicServices).map((service) => [serviceSetting(service), `/outside/${service}`]),
  );
}

/**
 * The configuration for building and serving the application together with the stand-in, which stores its data in the
 * folder. The settings are those of `.env.example`.
 */
export function siteConfig(dataFolder: string, settings: Record<string, string> = {}): UserConfig {
  const keys = settings.ORVANE_BACKEND_URL
    ? {}
    : {
        ORVANE_BACKEND_KEY: standInKey(),
        ORVANE_PUSH_PUBLIC_KEY: standInPushKey(),
        ORVANE_GOOGLE_CLIENT_ID: 'orvane-here',
        // All but the Android app, which isn't built here.
        ORVANE_SERVER_PARTS: 'account cal feed feedback google ics oauth push share',
        ...servicesHere(),
      };
  const administrators = (settings.ORVANE_ADMIN_ACCOUNTS ?? '').toLowerCase().match(/[^\s,]+/g) ?? [];
  return {
    plugins: [
      standIn({ folder: dataFolder, administrators }),
      hostHeaders(settings),
      buildStamp(),
      firstFilesInPage(),
      keptFiles(),
    ],
    define: Object.fromEntries(
      Object.entries({ ...keys, ...settings }).map(([name, value]) => [
        `import.meta.env.${name}`,
        JSON.stringify(value),
      ]),
    ),
    css: { postcss: { plugins: [pointerStyles] } },
    build: {
      target: 'es2022',
      // The largest file holds the plan with its rules. What loads first has its own limit in `first-files.ts`.
      chunkSizeWarningLimit: 575,
      rolldownOptions: {
        output: { codeSplitting: { groups: filesByNeed } },
        // Rooms that load late import each other directly. The bundler warns about that as if they loaded at once.
        checks: { ineffectiveDynamicImport: false },
      },
    },
    // As modules, so that a worker can load rarely needed code later.
    worker: { format: 'es' },
    server: address,
    preview: address,
  };
}

/** Builds the application and serves the result. */
export async function serveBuilt(config: InlineConfig = {}): Promise<PreviewServer> {
  await buildForUse(config);
  return preview(config);
}

async function buildForUse(config: InlineConfig): Promise<void> {
  // If NODE_ENV is already set, for example by a test runner, this would otherwise become a development build.
  const before = process.env.NODE_ENV;
  process.env.NODE_ENV = 'production';
  try {
    await build(config);
  } finally {
    process.env.NODE_ENV = before ?? '';
  }
}

/** A separate copy of the application and its backend, for example for a test. */
export interface FreshSite {
  address: string;
  /** Stops the server and starts it again with the same data. */
  restart(): Promise<void>;
  /** Replaces the served files by a new build. */
  deploy(): Promise<void>;
  close(): Promise<void>;
}

/** Serves a separate copy: an empty stand-in on a free port, with only the given settings and none of this machine. */
export async function serveFresh(given: Record<string, string> = {}): Promise<FreshSite> {
  const folder = await mkdtemp(join(tmpdir(), 'orvane-'));
  const outDir = join(folder, 'site');
  // Created again for each build, because every build has its own stamp.
  const settings = (): InlineConfig => {
    const site = siteConfig(join(folder, 'data'), given);
    return {
      ...site,
      configFile: false,
      logLevel: 'warn',
      build: { ...site.build, outDir, emptyOutDir: true },
      preview: { ...address, port: 0 },
    };
  };
  const config = settings();
  let server = await serveBuilt(config);
  const served = server.resolvedUrls?.local[0] ?? '';
  return {
    address: served,
    async restart() {
      await server.close();
      server = await preview({ ...config, preview: { ...address, port: Number(new URL(served).port) } });
    },
    async deploy() {
      const [next, old] = [join(folder, 'next'), join(folder, 'old')];
      const config = settings();
      await buildForUse({ ...config, build: { ...config.build, outDir: next } });
      // Replaced all at once, as hosts do. Otherwise a browser could load a mixture of the old and the new build.
      await rename(outDir, old);
      await rename(next, outDir);
      await rm(old, { recursive: true });
    },
    async close() {
      await server.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
