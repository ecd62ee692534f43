import { createServer as createProbe } from 'node:net';
import { createServer, loadEnv } from 'vite';
import { takeDataFolder } from '../backend/local/data-folder.ts';
import { port, serveBuilt } from './site.ts';

/** If the application is already running, ends with a message before anything changes the files of the running one. */
async function requireRoom(): Promise<void> {
  const isFree = await new Promise<boolean>((done) => {
    const probe = createProbe();
    probe.once('error', () => done(false));
    probe.listen(port, '127.0.0.1', () => probe.close(() => done(true)));
  });
  if (!isFree) {
    throw new Error(
      `Port ${port} is already in use. If that is Orvane, open http://localhost:${port}/, or stop it first.\n` +
        `If it is something else, start Orvane on another port: PORT=${port + 1} npm start`,
    );
  }
  await (await takeDataFolder('.data')).release();
}

try {
  await requireRoom();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}

if (process.argv.includes('--follow')) await (await createServer()).listen();
else await serveBuilt({ logLevel: 'warn' });

const { ORVANE_BACKEND_URL: backend = '' } = loadEnv('production', process.cwd(), 'ORVANE_');
const accounts = backend.startsWith('http')
  ? `Accounts        those of ${backend}: what you do here is done there`
  : `E-mailed codes  http://localhost:${port}/outbox`;

console.log(`
  Orvane          http://localhost:${port}/
  Demo            http://localhost:${port}/?demo
  ${accounts}

  Ctrl+C stops it.
`);
