import type { Sql } from './database.ts';

/** The tables and procedures that requests may name, as the schema declares them. */
export interface Catalog {
  tables: Map<string, Table>;
  procedures: Map<string, Procedure>;
}

export interface Table {
  /** Each column's type by its name. */
  columns: Map<string, string>;
  key: string[];
}

export interface Procedure {
  parameters: { name: string; type: string; optional: boolean }[];
  result: 'nothing' | 'value' | 'rows';
}

export async function readCatalog(sql: Sql): Promise<Catalog> {
  const columns = await sql<{ table: string; name: string; type: string; key: boolean }>(
    `select c.relname as "table", a.attname as name, format_type(a.atttypid, a.atttypmod) as type,
       exists (select from pg_index i where i.indrelid = c.oid and i.indisprimary and a.attnum = any(i.indkey))
         as key
     from pg_class c join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
     where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' order by c.relname, a.attnum`,
  );
  const tables = new Map<string, Table>();
  for (const { table: name, ...column } of columns) {
    const table: Table = tables.get(name) ?? { columns: new Map(), key: [] };
    table.columns.set(column.name, column.type);
    if (column.key) table.key.push(column.name);
    tables.set(name, table);
  }

  const procedures = await sql<Procedure & { name: string }>(
    `select p.proname as name,
       case when p.proretset then 'rows' when p.prorettype = 'void'::regtype then 'nothing' else 'value' end
         as result,
       array(
         select json_build_object('name', p.proargnames[at], 'type', format_type(type, null),
           'optional', at > p.pronargs - p.pronargdefaults)
         from unnest(p.proargtypes) with ordinality as parameter (type, at) order by at
       ) as parameters
     from pg_proc p where p.pronamespace = 'public'::regnamespace and p.prorettype <> 'trigger'::regtype`,
  );
  return { tables, procedures: new Map(procedures.map(({ name, ...procedure }) => [name, procedure])) };
}
