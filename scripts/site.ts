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

/** Where the application is served; several copies on one machine each need a PORT of their own. */
export const port = Number(process.env.PORT) || 4173;

// One address for the application and everything that it talks to, reached from this machine only.
const address = { host: '127.0.0.1', port, strictPort: true };

/** The stand-in answers for the services outside as well, each at a path of its own. */
function servicesHere(): Record<string, string> {
  return Object.fromEntries(
    Object.keys(publicServices).map((service) => [serviceSetting(service), `/outside/${service}`]),
  );
}

/**
 * How the application is built and served, together with the stand-in, which keeps its data in the folder.
 * Settings are those of `.env.example`.
 */
export function siteConfig(dataFolder: string, settings: Record<string, string> = {}): UserConfig {
  const keys = settings.ORVANE_BACKEND_URL
    ? {}
    : {
        ORVANE_BACKEND_KEY: standInKey(),
        ORVANE_PUSH_PUBLIC_KEY: standInPushKey(),
        ORVANE_GOOGLE_CLIENT_ID: 'orvane-here',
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
      rolldownOptions: { output: { codeSplitting: { groups: filesByNeed } } },
    },
    // In pieces as the page is: a worker loads what it seldom needs when it needs it.
    worker: { format: 'es' },
    server: address,
    preview: address,
  };
}

/** Builds the application and serves what was built. */
export async function serveBuilt(config: InlineConfig = {}): Promise<PreviewServer> {
  await buildForUse(config);
  return preview(config);
}

async function buildForUse(config: InlineConfig): Promise<void> {
  // A NODE_ENV that is set already, as by a test runner, would make it a development build.
  const before = process.env.NODE_ENV;
  process.env.NODE_ENV = 'production';
  try {
    await build(config);
  } finally {
    process.env.NODE_ENV = before ?? '';
  }
}

/** A copy of the application and its backend that serves one run of something. */
export interface FreshSite {
  address: string;
  /** Takes the server down and starts it again on the same data. */
  restart(): Promise<void>;
  /** Puts a new build in the place of the one that is served. */
  deploy(): Promise<void>;
  close(): Promise<void>;
}

/** Serves a copy of its own: an empty stand-in, a free port, and none of this machine's settings but those given. */
export async function serveFresh(given: Record<string, string> = {}): Promise<FreshSite> {
  const folder = await mkdtemp(join(tmpdir(), 'orvane-'));
  const outDir = join(folder, 'site');
  // Made anew for each build, which has its own stamp.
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
      // All at once, as hosts do it: a browser that looks for a new build meanwhile would take half of one.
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
