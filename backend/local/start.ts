import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Faults } from './faults.ts';
import { openStandIn, type StandInOptions } from './stand-in.ts';
import { standInKey } from './stand-in-key.ts';

export interface RunningStandIn {
  url: string;
  key: string;
  faults: Faults;
  close(): Promise<void>;
}

/**
 * Serves only the stand-in, for tests over HTTP. Unless the options say otherwise, it uses any free port and temporary
 * data.
 */
export async function startStandIn(
  options: StandInOptions & { port?: number } = {},
): Promise<RunningStandIn> {
  const standIn = await openStandIn(options);
  const server = createServer((request, response) =>
    standIn.handle(request, response, () => response.writeHead(404).end()),
  );
  // A test that computes for seconds would otherwise write on a connection that is just being closed.
  server.keepAliveTimeout = 120_000;
  await new Promise<void>((done, fail) => {
    server.once('error', fail);
    server.listen(options.port ?? 0, '127.0.0.1', done);
  });
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    key: standInKey(),
    faults: standIn.faults,
    async close() {
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
      await standIn.close();
    },
  };
}
