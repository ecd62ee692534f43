import { isAbsolute } from 'node:path';
import type { Plugin, PreviewServer, ViteDevServer } from 'vite';
import { openStandIn, type StandIn, type StandInOptions } from './stand-in.ts';

// A dev server that restarts loads this file anew while the old server still runs. The data must then pass from
// the old stand-in to the new one, so the whole process knows which is open on which folder.
const shared = globalThis as { openStandIns?: Map<string, StandIn> };
shared.openStandIns ??= new Map();
const openStandIns = shared.openStandIns;

/** Lets the dev server and the preview server answer for the backend too, with the data in a folder. */
export function standIn({ folder = '.data', ...options }: StandInOptions = {}): Plugin {
  let closing = Promise.resolve();
  const mount = async (server: ViteDevServer | PreviewServer) => {
    await closing;
    await openStandIns.get(folder)?.close();
    const opened = await openStandIn({ ...options, folder });
    openStandIns.set(folder, opened);
    server.httpServer?.once('close', () => {
      if (openStandIns.get(folder) !== opened) return;
      openStandIns.delete(folder);
      closing = opened.close();
    });
    server.middlewares.use(opened.handle);
  };
  const files = `${isAbsolute(folder) ? '' : '**/'}${folder}/**`;
  return {
    name: 'orvane-stand-in',
    config: () => ({
      server: {
        watch: { ignored: [files] },
        // Naming one folder drops the server's own list, so that is here again.
        fs: {
          deny: ['.env', '.env.*', '*.{crt,pem,key,p12,pfx,cer,der}', '.npmrc', '**/.git/**', files],
        },
      },
    }),
    configureServer: mount,
    configurePreviewServer: mount,
  };
}
