import { createServer } from 'vite';
import { port, serveBuilt } from './site.ts';

const serve = process.argv.includes('--follow')
  ? async () => (await createServer()).listen()
  : () => serveBuilt({ logLevel: 'warn' });

try {
  await serve();
} catch (error) {
  // The port or the data is another's: most likely this was started twice.
  if (!(error instanceof Error && /already (running|in use)/.test(error.message))) throw error;
  console.error(error.message);
  process.exit(1);
}

console.log(`
  Orvane          http://localhost:${port}/
  Demo            http://localhost:${port}/?demo
  E-mailed codes  http://localhost:${port}/outbox

  Ctrl+C stops it.
`);
