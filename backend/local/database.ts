import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Refusal } from './exchange.ts';
import { openLocalPostgres } from './local-postgres.ts';
import { openServedPostgres } from './served-postgres.ts';

/** Runs one statement of a transaction and gives its rows. */
export type Sql = <Row = unknown>(text: string, values?: unknown[]) => Promise<Row[]>;

/** A Postgres, wherever it runs. */
export interface Postgres {
  transaction<Result>(work: (sql: Sql) => Promise<Result>): Promise<Result>;
  /** Runs many statements in one transaction. */
  run(statements: string): Promise<void>;
  close(): Promise<void>;
}

/** The person for whom a request speaks, according to its access token. */
export interface Claims {
  sub: string;
  email: string;
  /** The sign-in from which the token came. */
  session_id: string;
  aal: 'aal1' | 'aal2';
  /** How and when the person signed in. */
  method: string;
  signedInAt: number;
}

export interface Database {
  /** Runs a transaction as the host itself, which no access rule limits. */
  asHost<Result>(work: (sql: Sql) => Promise<Result>): Promise<Result>;
  /** Runs a transaction with the rights of the application's own server and functions. */
  asServer<Result>(work: (sql: Sql) => Promise<Result>): Promise<Result>;
  /** Runs a transaction with the rights of the person who asks or, without claims, of a stranger. */
  asCaller<Result>(claims: Claims | undefined, work: (sql: Sql) => Promise<Result>): Promise<Result>;
  close(): Promise<void>;
}

/** Far more than any plan has. With some thousands of levels more, the database would no longer answer anybody. */
const deepestNesting = 1000;

/** Whether lists and objects are nested too deeply in a text that may be JSON. */
function isNestedTooDeep(text: string): boolean {
  let depth = 0;
  let isInText = false;
  for (let at = 0; at < text.length; at++) {
    const character = text[at];
    if (character === '"') isInText = !isInText;
    else if (isInText) at += character === '\\' ? 1 : 0;
    else if (character === '[' || character === '{') depth++;
    else if (character === ']' || character === '}') depth--;
    if (depth > deepestNesting) return true;
  }
  return false;
}

function refuseDeepNesting(values: unknown[] = []): void {
  if (!values.some((value) => typeof value === 'string' && isNestedTooDeep(value))) return;
  const text = 'What was sent is nested too deep.';
  throw new Refusal(400, { code: '54001', message: text, error: text });
}

/** Opens a Postgres with the data of a folder, or a temporary one. Tests can name a server to use for it. */
export function openPostgres(folder?: string): Promise<Postgres> {
  const server = process.env.ORVANE_TEST_POSTGRES;
  return server ? openServedPostgres(server, folder) : openLocalPostgres(folder);
}

/** Opens the database of a folder, or a temporary one, and brings its schema up to date. */
export async function openDatabase(folder?: string): Promise<Database> {
  const postgres = await openPostgres(folder);
  try {
    await postgres.run(await readHost());
    await postgres.run(await readSchema());
  } catch (error) {
    await postgres.close();
    throw error;
  }

  const transaction = <Result>(work: (sql: Sql) => Promise<Result>) =>
    postgres.transaction((sql) =>
      work((text, values) => {
        refuseDeepNesting(values);
        return sql(text, values);
      }),
    );
  const withRole = <Result>(role: string, claims: string, work: (sql: Sql) => Promise<Result>) =>
    transaction(async (sql) => {
      await sql("select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)", [
        role,
        claims,
      ]);
      return work(sql);
    });

  return {
    asHost: transaction,
    asServer: (work) => withRole('service_role', '', work),
    asCaller: (claims, work) =>
      withRole(claims ? 'authenticated' : 'anon', claims ? JSON.stringify(claims) : '', work).catch(
        (error) => {
          throw asRefusal(error);
        },
      ),
    close: () => postgres.close(),
  };
}

/** The statements that create what a hosted project already has. */
export const readHost = () => readFile(join(import.meta.dirname, 'host.sql'), 'utf8');

/** The statements that create the schema on top of that. */
export async function readSchema(): Promise<string> {
  const folder = join(import.meta.dirname, '../schema');
  const names = (await readdir(folder)).filter((name) => name.endsWith('.sql')).sort();
  return (await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8')))).join('\n');
}

const refusedStates: Record<string, number> = {
  PT401: 401,
  '42501': 403,
  '23503': 409,
  '23505': 409,
};

/** A database error in the form in which the sender gets it, unless the sender is not at fault. */
function asRefusal(error: unknown): unknown {
  if (!(error instanceof Error) || !('code' in error)) return error;
  const { code, message, detail, hint } = error as Error & { code: string; detail?: string; hint?: string };
  const status = refusedStates[code] ?? (/^(21|22|23|42|P0)/.test(code) ? 400 : undefined);
  return status ? new Refusal(status, { code, message, details: detail ?? null, hint: hint ?? null }) : error;
}
