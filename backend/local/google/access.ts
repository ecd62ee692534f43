import { randomBytes } from 'node:crypto';
import type { Sql } from '../database.ts';
import type { Call } from '../exchange.ts';
import { digestOf } from '../sessions.ts';
import { refuse } from './refusals.ts';

/** What a person's consent gives: access for an hour. */
export interface Access {
  access_token: string;
  expires_in: number;
  scope: string;
}

// In seconds, the same as Google's own.
const lifetime = 3599;

/** Gives Orvane access to an account for an hour, within the given scopes. */
export async function giveAccess(sql: Sql, address: string, scope: string): Promise<Access> {
  const token = `ya29.${randomBytes(32).toString('base64url')}`;
  const expiresAt = new Date(Date.now() + lifetime * 1000);
  await sql('delete from stand_in.google_keys where address = $1 and expires_at < $2', [address, new Date()]);
  await sql('insert into stand_in.google_keys (digest, address, scope, expires_at) values ($1, $2, $3, $4)', [
    digestOf(token),
    address,
    scope,
    expiresAt,
  ]);
  await sql('update stand_in.google_accounts set granted = $2 where address = $1', [address, scope]);
  return { access_token: token, expires_in: lifetime, scope };
}

/** Makes a link that gives access again and again, until the person takes it back. */
export async function makeLink(sql: Sql, address: string, scope: string): Promise<string> {
  const link = randomBytes(32).toString('base64url');
  await sql('insert into stand_in.google_keys (digest, address, scope) values ($1, $2, $3)', [
    digestOf(link),
    address,
    scope,
  ]);
  return link;
}

/** Access through a link; undefined when the link is no longer valid. */
export async function renewAccess(sql: Sql, link: string): Promise<Access | undefined> {
  const [known] = await sql<{ address: string; scope: string }>(
    'select address, scope from stand_in.google_keys where digest = $1 and expires_at is null',
    [digestOf(link)],
  );
  return known && giveAccess(sql, known.address, known.scope);
}

/** Takes back everything that a person has allowed; `key` is any token or link that came from it. */
export async function takeAccessBack(sql: Sql, key: string): Promise<void> {
  const [known] = await sql<{ address: string }>(
    'select address from stand_in.google_keys where digest = $1',
    [digestOf(key)],
  );
  if (known) await forgetOrvane(sql, known.address);
}

/** The person removes Orvane from their account. */
export async function forgetOrvane(sql: Sql, address: string): Promise<void> {
  await sql('delete from stand_in.google_keys where address = $1', [address]);
  await sql("update stand_in.google_accounts set granted = '' where address = $1", [address]);
}

/** The account that a request is about. Throws when its token does not allow what it asks for. */
export async function requireAccess(sql: Sql, call: Call, scope: string): Promise<string> {
  const token = /^Bearer (.+)$/i.exec(call.headers.authorization ?? '')?.[1] ?? '';
  const [known] = await sql<{ address: string; scope: string }>(
    'select address, scope from stand_in.google_keys where digest = $1 and expires_at > $2',
    [digestOf(token), new Date()],
  );
  if (!known) throw refuse('expired');
  if (!known.scope.split(' ').includes(`https://www.googleapis.com/auth/${scope}`)) {
    throw refuse('missingScope');
  }
  return known.address;
}

/** Makes all access tokens expire; links still work. */
export async function expireAccess(sql: Sql, address: string): Promise<void> {
  await sql('delete from stand_in.google_keys where address = $1 and expires_at is not null', [address]);
}
