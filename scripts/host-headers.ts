import { readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Plugin } from 'vite';
import { publicServices, serviceSetting } from '../src/foundation/outside-services.ts';

/** The file from which some web hosts read the headers to send with every page. */
const fileName = '_headers';

/** Allows pages to connect to the services of this build that are on other hosts. */
export function openWays(headers: string, settings: Record<string, string>): string {
  const names = ['ORVANE_BACKEND_URL', ...Object.keys(publicServices).map(serviceSetting)];
  const origins = names.flatMap((name) => /^https?:\/\/[^/?#\s;,]+/i.exec(settings[name] ?? '') ?? []);
  const ways = [...new Set(origins)].map((origin) => ` ${origin}`).join('');
  return headers.replace("connect-src 'self'", (known) => known + ways);
}

/**
 * Completes the host's file. The local server sends the same headers, so that anything they block is noticed here
 * first.
 */
export function hostHeaders(settings: Record<string, string>): Plugin {
  return {
    name: 'host-headers',
    writeBundle({ dir = '' }) {
      const file = join(dir, fileName);
      writeFileSync(file, openWays(readFileSync(file, 'utf8'), settings));
    },
    configurePreviewServer(server) {
      const { root, build } = server.config;
      const rules = readHeaders(readFileSync(resolve(root, build.outDir, fileName), 'utf8'));
      server.middlewares.use(({ url = '' }, response, next) => {
        for (const { start, headers } of rules) if (url.startsWith(start)) response.setHeaders(headers);
        next();
      });
    },
  };
}

/** Reads the rules of the host's file: the headers for all addresses with a certain start. */
function readHeaders(text: string): { start: string; headers: Headers }[] {
  return [...text.matchAll(/^(\/.*)\*\n((?: +.+\n?)+)/gm)].map(([, start = '', lines = '']) => {
    const headers = [...lines.matchAll(/^ +([\w-]+): (.+)$/gm)];
    return { start, headers: new Headers(headers.map(([, name = '', value = '']) => [name, value])) };
  });
}
