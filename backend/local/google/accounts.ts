import type { Database, Sql } from '../database.ts';
import { type Answer, type Call, json, Refusal } from '../exchange.ts';
import type { GoogleContent } from './content.ts';
import { firstContent } from './first-content.ts';

/** The header that names the account when somebody makes a request from Google's side. */
export const personHeader = 'google-account';

/** Makes the account, unless it exists. */
export async function openAccount(sql: Sql, address: string): Promise<void> {
  const known = await sql('select from stand_in.google_accounts where address = $1', [address]);
  if (!known.length) await keepContent(sql, firstContent(address));
}

/** The content of an account. */
export async function readContent(sql: Sql, address: string): Promise<GoogleContent> {
  const [row] = await sql<{ content: GoogleContent }>(
    'select content from stand_in.google_accounts where address = $1 for update',
    [address],
  );
  if (!row) throw new Error('There is no such account.');
  return row.content;
}

export async function keepContent(sql: Sql, content: GoogleContent): Promise<void> {
  await sql(
    `insert into stand_in.google_accounts (address, content) values ($1, $2)
     on conflict (address) do update set content = excluded.content`,
    [content.address, JSON.stringify(content)],
  );
}

/** Answers a request about the content of an account, and may change that content. */
export type Work = (
  content: GoogleContent,
  call: Call,
  parts: string[],
  sql: Sql,
) => object | undefined | Promise<object | undefined>;

/** Finds out which account a request is about. */
export type AccountReader = (sql: Sql, call: Call, scope: string) => Promise<string>;

/** The person themselves, at work in Google's own pages. Everything is open to them. */
export const asPerson: AccountReader = async (sql, call) => {
  const address = String(call.headers[personHeader] ?? '').toLowerCase();
  if (!address.includes('@')) throw new Refusal(401, { error: 'Name the account by its email address.' });
  await openAccount(sql, address);
  return address;
};

/** Wraps functions that answer about the account of a request, and stores what they have changed in it. */
export function answerer(database: Database, readAccount: AccountReader, scope: string) {
  return (work: Work) =>
    (call: Call, ...parts: string[]): Promise<Answer> =>
      database.asHost(async (sql) => {
        const content = await readContent(sql, await readAccount(sql, call, scope));
        const answer = await work(content, call, parts, sql);
        if (call.method !== 'GET') await keepContent(sql, content);
        return answer ? json(answer) : { status: 204 };
      });
}
