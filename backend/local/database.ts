import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { PGlite } from '@electric-sql/pglite';
import { type DataFolder, takeDataFolder } from './data-folder.ts';
import { Refusal } from './exchange.ts';

/** Runs one statement of a transaction and gives its rows. */
export type Sql = <Row = unknown>(text: string, values?: unknown[]) => Promise<Row[]>;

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
  /** One transaction with the rights of the person asking, or of a stranger. */
  asCaller<Result>(claims: Claims | undefined, work: (sql: Sql) => Promise<Result>): Promise<Result>;
  close(): Promise<void>;
}

/** Opens the database in a folder, or one that lasts until it is closed, with the schema up to date. */
export async function openDatabase(folderName?: string): Promise<Database> {
  const folder = await takeDataFolder(folderName);
  try {
    return await openPostgres(folder);
  } catch (error) {
    await folder.release();
    throw error;
  }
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

async function openPostgres(folder: DataFolder): Promise<Database> {
  const postgres = await PGlite.create(folder.database);

  const transaction = <Result>(work: (sql: Sql) => Promise<Result>) =>
    postgres.transaction((open) =>
      work(async <Row>(text: string, values?: unknown[]) => {
        refuseDeepNesting(values);
        return (await open.query<Row>(text, values)).rows;
      }),
    );

  const schema = await readSchema();
  await postgres.transaction((open) => open.exec(schema));

  return {
    asHost: transaction,
    asCaller: (claims, work) =>
      transaction(async (sql) => {
        await sql("select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)", [
          claims ? 'authenticated' : 'anon',
          claims ? JSON.stringify(claims) : '',
        ]);
        return work(sql);
      }).catch((error) => {
        throw asRefusal(error);
      }),
    async close() {
      await postgres.close();
      await folder.release();
    },
  };
}

async function readSchema(): Promise<string> {
  const folder = join(import.meta.dirname, '../schema');
  const names = (await readdir(folder)).filter((name) => name.endsWith('.sql')).sort();
  const files = [join(import.meta.dirname, 'host.sql'), ...names.map((name) => join(folder, name))];
  return (await Promise.all(files.map((file) => readFile(file, 'utf8')))).join('\n');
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
