import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { type Claims, openDatabase, openPostgres, type Postgres, readHost, readSchema } from './database.ts';

/** Everything that a role may do in the schema, whoever has granted it. */
const rights = `
  select what from pg_class named, pg_attribute part, unnest('{select,insert,update}'::text[]) kind,
    format('%s %s.%s', kind, relname, attname) what
  where relnamespace = 'public'::regnamespace and relkind in ('r', 'v') and attrelid = named.oid and attnum > 0
    and not attisdropped and has_column_privilege($1, named.oid, attnum, kind)
  union all
  select what from pg_class named, unnest('{delete,truncate,trigger}'::text[]) kind, format('%s %s', kind, relname) what
  where relnamespace = 'public'::regnamespace and relkind in ('r', 'v') and has_table_privilege($1, named.oid, kind)
  union all
  select proname from pg_proc
  where pronamespace = 'public'::regnamespace and prorettype <> 'trigger'::regtype
    and has_function_privilege($1, oid, 'execute')
  order by 1`;

const rightsOf = (postgres: Postgres, role: string) =>
  postgres.transaction(async (sql) => (await sql<{ what: string }>(rights, [role])).map(({ what }) => what));

test('the schema can be run again, and grants the same on a host that grants nothing or everything by itself', async () => {
  const postgres = await openPostgres();
  try {
    await postgres.run(await readHost());
    const schema = await readSchema();
    await postgres.run(schema);
    const strangers = await rightsOf(postgres, 'anon');
    const people = await rightsOf(postgres, 'authenticated');
    await postgres.run(schema);
    expect(await rightsOf(postgres, 'authenticated')).toEqual(people);

    const all = ['tables', 'functions'].map(
      (kind) => `alter default privileges in schema public grant all on ${kind} to anon, authenticated;`,
    );
    await postgres.run(`drop schema public cascade; create schema public; ${all.join(' ')}`);
    await postgres.run(schema);
    expect(strangers).toEqual(['record_note_edit', 'record_reminder_press']);
    expect(await rightsOf(postgres, 'anon')).toEqual(strangers);
    expect(await rightsOf(postgres, 'authenticated')).toEqual(people);
  } finally {
    await postgres.close();
  }
});

// Not every host refuses a change without a filter, and a statement that reads nothing needs no right to read.
test('a change of all rows leaves out the rows that the person may not read', async () => {
  const database = await openDatabase();
  const [ann, cora] = ['ann@example.com', 'cora@example.com'].map((email): Claims => {
    const sub = randomUUID();
    return { sub, email, session_id: sub, aal: 'aal1', method: 'password', signedInAt: 0 };
  }) as [Claims, Claims];
  const say = <Row>(claims: Claims, text: string, values: unknown[] = []) =>
    database.asCaller(claims, (sql) => sql<Row>(text, values));
  await database.asHost(async (sql) => {
    for (const { sub, email } of [ann, cora]) {
      await sql('insert into auth.users (id, email, email_confirmed_at) values ($1, $2, now())', [
        sub,
        email,
      ]);
      await sql('insert into auth.sessions (id, user_id) values ($1, $1)', [sub]);
    }
  });
  const [share] = await say<{ id: string }>(
    ann,
    "insert into shares (object_id) values ('l-1') returning id",
  );
  const id = share?.id;
  await say(
    ann,
    `insert into shared_records (share_id, record_id, kind, data, deleted_at)
     values ($1, 't-gift', 'task', '{"title": "Gift for Cora"}', now())`,
    [id],
  );
  await say(ann, "insert into share_members (share_id, email, role) values ($1, $2, 'coowner')", [
    id,
    cora.email,
  ]);
  await say(cora, 'select from claim_shares()');
  await say(cora, 'select from respond_share($1, true)', [id]);
  await say(cora, 'update shared_records set deleted_at = null');
  expect(await say(cora, 'select record_id from shared_records')).toEqual([]);
  await database.close();
});
