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

/** Who a request speaks for, as its access token says. */
export interface Claims {
  sub: string;
  email: string;
  /** The sign-in that the token follows from. */
  session_id: string;
  aal: 'aal1' | 'aal2';
  /** How and when the person signed in. */
  method: string;
  signedInAt: number;
}

export interface Database {
  /** One transaction as the host itself, past every access rule. */
  asHost<Result>(work: (sql: Sql) => Promise<Result>): Promise<Result>;
  /** One transaction with the rights of the application's own server and functions. */
  asServer<Result>(work: (sql: Sql) => Promise<Result>): Promise<Result>;
  /** One transaction with the rights of the person asking, or of a stranger. */
  asCaller<Result>(claims: Claims | undefined, work: (sql: Sql) => Promise<Result>): Promise<Result>;
  close(): Promise<void>;
}

/** Far more than any plan has. Some thousands more, and the database would answer nobody any longer. */
const deepestNesting = 1000;

/** Whether lists and objects lie too deep in each other in what may be JSON. */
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

/** Opens the Postgres in a folder, or one that lasts until it is closed. Tests may name a server that is to have it. */
export function openPostgres(folder?: string): Promise<Postgres> {
  const server = process.env.ORVANE_TEST_POSTGRES;
  return server ? openServedPostgres(server, folder) : openLocalPostgres(folder);
}

/** Opens the database in a folder, or one that lasts until it is closed, with the schema up to date. */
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

/** The statements that make what a host has of its own. */
export const readHost = () => readFile(join(import.meta.dirname, 'host.sql'), 'utf8');

/** The statements that lay the schema on what a host has. */
export async function readSchema(): Promise<string> {
  const folder = join(import.meta.dirname, '../schema');
  const names = (await readdir(folder)).filter((name) => name.endsWith('.sql')).sort();
  return (await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8')))).join('\n');
}

const refusedStates: Record<string, number> = {
  '42501': 403,
  '23503': 409,
  '23505': 409,
};

/** An error of the database as its sender reads it, unless the fault is not the sender's. */
function asRefusal(error: unknown): unknown {
  if (!(error instanceof Error) || !('code' in error)) return error;
  const { code, message, detail, hint } = error as Error & { code: string; detail?: string; hint?: string };
  const status = refusedStates[code] ?? (/^(21|22|23|42|P0)/.test(code) ? 400 : undefined);
  return status ? new Refusal(status, { code, message, details: detail ?? null, hint: hint ?? null }) : error;
}
