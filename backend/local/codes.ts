import { randomInt } from 'node:crypto';
import type { Sql } from './database.ts';
import { type Call, Refusal } from './exchange.ts';
import { sendMessage } from './outbox.ts';
import { type Account, digestOf } from './sessions.ts';

const subjects = {
  email: 'Your sign-in code',
  signup: 'Confirm your email',
  recovery: 'Reset your password',
  reauthentication: 'Confirm that it is you',
};

/** What a code was e-mailed for. It works for nothing else. */
export type Purpose = keyof typeof subjects;

export function isPurpose(value: string): value is Purpose {
  return Object.hasOwn(subjects, value);
}

const restSeconds = 60;

/**
 * Notes that an account is written to. Returns false if it was written to for the same purpose within the last minute.
 * Otherwise, anybody could fill the mailbox of a stranger.
 */
async function takeTurn(
  sql: Sql,
  { id }: Account,
  purpose: string,
  { sender }: Call,
  code = '',
): Promise<boolean> {
  const [taken] = await sql(
    `insert into stand_in.codes as last (user_id, purpose, digest, sent_at, asked_from)
     values ($1, $2, $3, to_timestamp($4::float8), $5)
     on conflict (user_id, purpose) do update
       set digest = excluded.digest, sent_at = excluded.sent_at, asked_from = excluded.asked_from, tries = 0
       where abs(extract(epoch from excluded.sent_at - last.sent_at)) >= $6
     returning user_id`,
    [id, purpose, code && digestOf(code), Date.now() / 1000, sender, restSeconds],
  );
  return taken !== undefined;
}

/**
 * E-mails a new code; the one sent before for the same purpose stops working. Within a minute nothing is sent, and the
 * earlier code stays good, with the tries that it has left.
 */
export async function sendCode(sql: Sql, account: Account, purpose: Purpose, call: Call): Promise<void> {
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  if (!(await takeTurn(sql, account, purpose, call, code))) return;
  await sendMessage(sql, {
    to: account.email,
    subject: subjects[purpose],
    text: 'Type this code in Orvane. It works once, within an hour.',
    code,
  });
}

/** Tells the owner of an account that somebody has tried to sign up with its address. */
export async function tellOfSignUp(sql: Sql, account: Account, call: Call): Promise<void> {
  if (!(await takeTurn(sql, account, 'known', call))) return;
  await sendMessage(sql, {
    to: account.email,
    subject: 'You already have an account',
    text: 'Somebody signed up for Orvane with this address, which has an account. Sign in, or reset your password.',
  });
}

const mostTries = 5;

/**
 * Counts an attempt with the code of an address by somebody else than who asked for it. After too many of them, the
 * code only works for who asked: nobody can keep them from using it, and they have to wait between their own guesses
 * anyway. This is a transaction of its own, because refusing a wrong code undoes everything in the same transaction.
 */
export async function countTry(sql: Sql, email: string, purpose: Purpose, { sender }: Call): Promise<void> {
  await sql(
    `update stand_in.codes c set tries = c.tries + 1 from auth.users u
     where u.email = $1 and c.user_id = u.id and c.purpose = $2 and c.asked_from <> $3`,
    [email, purpose, sender],
  );
}

/** Uses up a code that was e-mailed to the address, and returns the account that it proves. */
export async function useCode(
  sql: Sql,
  email: string,
  purpose: Purpose,
  code: string,
  { sender }: Call,
): Promise<Account> {
  const [account] = await sql<Account>(
    `delete from stand_in.codes c using auth.users u
     where u.email = $1 and c.user_id = u.id and c.purpose = $2 and c.digest = $3
       and c.sent_at > to_timestamp($4::float8) and (c.asked_from = $6 or c.tries <= $5)
     returning u.id, u.email`,
    [email, purpose, digestOf(code), Date.now() / 1000 - 3600, mostTries, sender],
  );
  if (account) return account;
  throw purpose === 'reauthentication'
    ? new Refusal(422, { error_code: 'reauthentication_not_valid', msg: 'Nonce has expired or is invalid' })
    : new Refusal(403, { error_code: 'otp_expired', msg: 'Token has expired or is invalid' });
}
