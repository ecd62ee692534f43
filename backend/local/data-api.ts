import { readCatalog } from './catalog.ts';
import type { Database } from './database.ts';
import type { Answer, Call, Routes } from './exchange.ts';
import { procedureQuery } from './procedure-query.ts';
import type { Sessions } from './sessions.ts';
import { type Query, tableQuery } from './table-query.ts';

/** Access to the tables and procedures of the schema. Each request has the rights of the person who sends it. */
export async function dataRoutes(database: Database, sessions: Sessions): Promise<Routes> {
  const catalog = await database.asHost(readCatalog);

  const run = async (call: Call, query: Query): Promise<Answer> => {
    const claims = await sessions.read(call);
    const [row] = await database.asCaller(claims, (sql) => sql<{ body?: string }>(query.text, query.values));
    if (!query.answers) return { status: query.status };
    return {
      status: query.status,
      body: row?.body ?? 'null',
      headers: { 'content-type': 'application/json' },
    };
  };

  const table = async (call: Call, name: string) => run(call, tableQuery(catalog, name, call));
  return {
    'POST /rest/v1/rpc/:': async (call, name) => run(call, procedureQuery(catalog, name, call)),
    'GET /rest/v1/:': table,
    'POST /rest/v1/:': table,
    'PATCH /rest/v1/:': table,
    'DELETE /rest/v1/:': table,
  };
}
