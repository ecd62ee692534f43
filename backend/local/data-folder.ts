import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, mkdir, mkdtemp, readFile, realpath, rename, rm } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PGlite } from '@electric-sql/pglite';

const packages = join(import.meta.dirname, '../../node_modules');

/** A folder that nobody else can open until it is released. */
export interface DataFolder {
  path: string;
  release(): Promise<void>;
}

/** Takes a folder for this process. Without a name, it is a temporary one that is deleted when it is released. */
export async function takeDataFolder(name?: string): Promise<DataFolder> {
  const folder = name ?? (await mkdtemp(join(tmpdir(), 'orvane-')));
  await mkdir(folder, { recursive: true });
  const guard = await guardFolder(await realpath(folder));
  return {
    path: folder,
    async release() {
      await new Promise((done) => guard.close(done));
      if (name === undefined) await rm(folder, { recursive: true, force: true });
    },
  };
}

/**
 * Keeps other processes from using the same database, which would destroy it. The guard is a socket, because the system
 * closes that when its owner is killed. A file with a process number could stay behind.
 */
async function guardFolder(folder: string): Promise<Server> {
  const id = `orvane-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${id}` : join(tmpdir(), `${id}.sock`);
  const guard = createServer((visitor) => visitor.destroy());
  const listen = () =>
    new Promise<boolean>((done, fail) => {
      guard.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? done(false) : fail(error),
      );
      guard.listen(address, () => done(true));
    });
  if (await listen()) return guard.unref();
  if (await answers(address)) throw new Error(`Orvane is already running with the data in ${folder}.`);
  await rm(address, { force: true });
  if (await listen()) return guard.unref();
  throw new Error(`Orvane is already running with the data in ${folder}.`);
}

function answers(address: string): Promise<boolean> {
  return new Promise((done) => {
    const visitor = connect(address, () => {
      visitor.destroy();
      done(true);
    });
    visitor.once('error', () => done(false));
  });
}

/**
 * Puts an empty database into a folder that has none, and returns where it is. Making a database takes seconds, copying
 * an empty one does not. It only gets its final name when it is complete.
 */
export async function layDatabase(folder: string): Promise<string> {
  const database = join(folder, 'database');
  if (existsSync(database)) return database;
  const { version } = JSON.parse(await readFile(join(packages, '@electric-sql/pglite/package.json'), 'utf8'));
  const cache = join(packages, '.cache/orvane');
  const empty = join(cache, `empty-database-${version}`);
  if (!existsSync(empty)) {
    await mkdir(cache, { recursive: true });
    const making = await mkdtemp(join(cache, 'making-'));
    const postgres = await PGlite.create(join(making, 'database'));
    await postgres.close();
    // Another process may have been faster. Its copy is just as good.
    await rename(join(making, 'database'), empty).catch(() => undefined);
    await rm(making, { recursive: true, force: true });
  }
  const copy = `${database}.new`;
  await rm(copy, { recursive: true, force: true });
  await cp(empty, copy, { recursive: true });
  await rename(copy, database);
  return database;
}
