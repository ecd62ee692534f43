import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import pg from 'pg';
import { testDatabases } from '../../backend/local/served-postgres.ts';

/** The folder in which Debian's packages put the programs of each version. */
const versions = '/usr/lib/postgresql';
const folder = join(tmpdir(), `orvane-postgres-${process.pid}`);

function findPrograms(): string | undefined {
  const found = existsSync(versions) ? readdirSync(versions).sort((a, b) => Number(b) - Number(a)) : [];
  return found
    .map((version) => join(versions, version, 'bin'))
    .find((bin) => existsSync(join(bin, 'initdb')));
}

const own = `postgres://owner@localhost/postgres?host=${encodeURIComponent(folder)}`;

/**
 * The server on which the backend is tested: the one that is named, or one that is started here if Postgres is
 * installed.
 */
export function testPostgres(): string | undefined {
  return process.env.ORVANE_TEST_POSTGRES || (findPrograms() && own);
}

/** What the operator of a host sets up once: the roles of requests, and an owner of a project who is no superuser. */
const roles = `
  create role anon; create role authenticated; create role service_role bypassrls;
  create role owner login createdb; grant anon, authenticated, service_role to owner`;

/** Starts the server, unless one was named. Returns a function that removes everything that the tests leave. */
export async function setup(): Promise<(() => Promise<void>) | undefined> {
  const programs = findPrograms();
  if (process.env.ORVANE_TEST_POSTGRES || !programs) return dropTestDatabases;
  // Postgres refuses to run with the rights of root.
  const user = process.getuid?.() === 0 ? idsOf('postgres') : undefined;
  mkdirSync(folder, { mode: 0o700 });
  if (user) chownSync(folder, user.uid, user.gid);
  const options = { ...user, cwd: folder, env: { PATH: process.env.PATH, LC_ALL: 'C.UTF-8' } };
  const data = join(folder, 'data');
  const first = ['-D', data, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--no-sync'];
  execFileSync(join(programs, 'initdb'), first, { ...options, stdio: 'pipe' });
  const settings = [
    'listen_addresses=',
    `unix_socket_directories=${folder}`,
    'fsync=off',
    'max_connections=300',
  ];
  const words = ['-D', data, ...settings.flatMap((setting) => ['-c', setting])];
  const server = spawn(join(programs, 'postgres'), words, { ...options, stdio: 'ignore' });
  const ended = once(server, 'exit');
  const stop = async () => {
    server.kill('SIGINT');
    await ended;
    rmSync(folder, { recursive: true, force: true });
  };
  process.once('exit', () => server.kill('SIGINT'));
  try {
    await prepare(own.replace('owner@', 'postgres@'));
  } catch (error) {
    await stop();
    throw error;
  }
  return stop;
}

function idsOf(name: string): { uid: number; gid: number } {
  const id = (which: string) => Number(execFileSync('id', [which, name], { encoding: 'utf8' }));
  return { uid: id('-u'), gid: id('-g') };
}

async function prepare(address: string): Promise<void> {
  for (let left = 300; ; left--) {
    const client = new pg.Client({ connectionString: address });
    try {
      await client.connect();
      await client.query(roles);
      return await client.end();
    } catch (error) {
      if (left === 0 || (error as { code?: string }).code === '42710') throw error;
      await wait(100);
    }
  }
}

/** Removes the databases of tests that close a database and open it again. */
async function dropTestDatabases(): Promise<void> {
  const client = new pg.Client({ connectionString: testPostgres() });
  await client.connect();
  const { rows } = await client.query(
    'select datname as name from pg_database where starts_with(datname, $1)',
    [testDatabases],
  );
  for (const { name } of rows) await client.query(`drop database ${name}`);
  await client.end();
}
