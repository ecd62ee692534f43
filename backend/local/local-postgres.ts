import { PGlite } from '@electric-sql/pglite';
import { layDatabase, takeDataFolder } from './data-folder.ts';
import type { Postgres } from './database.ts';

/** A Postgres inside this process, with the data of a folder or with temporary data. */
export async function openLocalPostgres(folderName?: string): Promise<Postgres> {
  const folder = await takeDataFolder(folderName);
  try {
    const postgres = await PGlite.create(await layDatabase(folder.path));
    return {
      transaction: (work) =>
        postgres.transaction((open) =>
          work(async <Row>(text: string, values?: unknown[]) => (await open.query<Row>(text, values)).rows),
        ),
      async run(statements) {
        await postgres.transaction((open) => open.exec(statements));
      },
      async close() {
        await postgres.close();
        await folder.release();
      },
    };
  } catch (error) {
    await folder.release();
    throw error;
  }
}
