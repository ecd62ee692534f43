import { createHash } from 'node:crypto';
import pg from 'pg';
import { takeDataFolder } from './data-folder.ts';
import type { Postgres, Sql } from './database.ts';

// Whole numbers are read as numbers, as they are from the database inside this process.
const types: pg.CustomTypesConfig = {
  getTypeParser: (id, format) =>
    id === pg.types.builtins.INT8 ? Number : pg.types.getTypeParser(id, format),
};

/** What the names of databases begin with that tests make on a server. */
export const testDatabases = 'orvane_test_';

/**
 * Opens a separate database on a Postgres server. It is made by a role like the owner of a hosted project, which may
 * make databases and take the roles of a host, and nothing more. The database of a folder is still there when the
 * folder is opened again. Any other is deleted when it is closed.
 */
export async function openServedPostgres(server: string, folderName?: string): Promise<Postgres> {
  const folder = await takeDataFolder(folderName);
  const name = testDatabases + createHash('sha256').update(folder.path).digest('hex').slice(0, 32);
  const onServer = async (statement: string) => {
    const client = new pg.Client({ connectionString: server });
    await client.connect();
    try {
      await client.query(statement);
    } finally {
      await client.end();
    }
  };
  await onServer(`create database ${name}`).catch((error) => {
    if (error.code !== '42P04') throw error;
  });

  const address = new URL(server);
  address.pathname = name;
  const pool = new pg.Pool({ connectionString: address.href, types });
  // If the server closes a connection that nobody is using, the pool replaces it.
  pool.on('error', () => {});

  async function transaction<Result>(work: (sql: Sql) => Promise<Result>): Promise<Result> {
    const client = await pool.connect();
    try {
      await client.query('begin');
      const result = await work(
        async <Row>(text: string, values?: unknown[]) => (await client.query(text, values)).rows as Row[],
      );
      await client.query('commit');
      return result;
    } catch (error) {
      await client.query('rollback');
      throw error;
    } finally {
      client.release();
    }
  }

  return {
    transaction,
    run: (statements) => transaction(async (sql) => void (await sql(statements))),
    async close() {
      await pool.end();
      if (folderName === undefined) await onServer(`drop database ${name}`);
      await folder.release();
    },
  };
}
