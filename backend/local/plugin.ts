import { isAbsolute } from 'node:path';
import type { Plugin, PreviewServer, ViteDevServer } from 'vite';
import { openStandIn, type StandIn, type StandInOptions } from './stand-in.ts';

// A dev server that restarts loads this file again while the old server is still running. The data then have to pass
// from the old stand-in to the new one. So the whole process shares this list of the open stand-ins, by their folders.
const shared = globalThis as { openStandIns?: Map<string, StandIn> };
shared.openStandIns ??= new Map();
const openStandIns = shared.openStandIns;

/** Makes the dev server and the preview server answer for the backend, too, with its data in a folder. */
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
        // Naming a folder replaces the server's own list, so that list is repeated here.
        fs: {
          deny: ['.env', '.env.*', '*.{crt,pem,key,p12,pfx,cer,der}', '.npmrc', '**/.git/**', files],
        },
      },
    }),
    configureServer: mount,
    configurePreviewServer: mount,
  };
}
