import { createServer } from 'vite';
import { port, serveBuilt } from './site.ts';

const serve = process.argv.includes('--follow')
  ? async () => (await createServer()).listen()
  : () => serveBuilt({ logLevel: 'warn' });

try {
  await serve();
} catch (error) {
  if (!String(error).includes('already in use')) throw error;
  console.error(`Port ${port} is taken. Is Orvane running already?`);
  process.exit(1);
}

console.log(`
  Orvane          http://localhost:${port}/
  Demo            http://localhost:${port}/?demo
  E-mailed codes  http://localhost:${port}/outbox

  Ctrl+C stops it.
`);
