import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/**
 * Files that aren't needed for opening the page offline: the host's own settings, files that must be up to date, the
 * legal pages and the demo's pictures.
 */
const notKept = /^(_headers|build\.json|sw\.js|legal\.css|demo\/.*|(?!index).*\.html)$/;

/** Gives the service worker the list of files in this build, so that the page can open without a network. */
export function keptFiles(): Plugin {
  let publicFolder = '';
  return {
    name: 'kept-files',
    apply: 'build',
    configResolved({ publicDir }) {
      publicFolder = publicDir;
    },
    writeBundle({ dir = '' }, built) {
      const copied = readdirSync(publicFolder, { encoding: 'utf8', recursive: true });
      const paths = [...Object.keys(built), ...copied.map((path) => path.replaceAll('\\', '/'))]
        .filter((path) => /\.\w+$/.test(path) && !notKept.test(path))
        .sort();
      const contents = createHash('sha256');
      for (const path of paths) contents.update(path).update(readFileSync(join(dir, path)));
      const version = contents.digest('hex').slice(0, 16);
      const files = paths.map((path) => (path === 'index.html' ? '/' : `/${path}`));
      const worker = join(dir, 'sw.js');
      const listed = `self.built = ${JSON.stringify({ version, files })};\n`;
      writeFileSync(worker, listed + readFileSync(worker, 'utf8'));
    },
  };
}
