import { randomInt } from 'node:crypto';
import type { Sql } from './database.ts';
import { Refusal } from './exchange.ts';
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

/** E-mails a new code; the one sent before for the same purpose stops working. */
export async function sendCode(sql: Sql, account: Account, purpose: Purpose): Promise<void> {
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  await sql(
    `insert into stand_in.codes (user_id, purpose, digest, sent_at) values ($1, $2, $3, to_timestamp($4::float8))
     on conflict (user_id, purpose) do update set digest = excluded.digest, sent_at = excluded.sent_at, tries = 0`,
    [account.id, purpose, digestOf(code), Date.now() / 1000],
  );
  await sendMessage(sql, {
    to: account.email,
    subject: subjects[purpose],
    text: 'Type this code in Orvane. It works once, within an hour.',
    code,
  });
}

const mostTries = 5;

/**
 * Counts an attempt with the code of an address. After too many attempts, the code no longer works. This is a
 * transaction of its own, because refusing a wrong code undoes everything in the same transaction.
 */
export async function countTry(sql: Sql, email: string, purpose: Purpose): Promise<void> {
  await sql(
    `update stand_in.codes c set tries = c.tries + 1 from auth.users u
     where u.email = $1 and c.user_id = u.id and c.purpose = $2`,
    [email, purpose],
  );
}

/** Uses up a code that was e-mailed to the address, and returns the account that it proves. */
export async function useCode(sql: Sql, email: string, purpose: Purpose, code: string): Promise<Account> {
  const [account] = await sql<Account>(
    `delete from stand_in.codes c using auth.users u
     where u.email = $1 and c.user_id = u.id and c.purpose = $2 and c.digest = $3
       and c.sent_at > to_timestamp($4::float8) and c.tries <= $5
     returning u.id, u.email`,
    [email, purpose, digestOf(code), Date.now() / 1000 - 3600, mostTries],
  );
  if (account) return account;
  throw purpose === 'reauthentication'
    ? new Refusal(422, { error_code: 'reauthentication_not_valid', msg: 'Nonce has expired or is invalid' })
    : new Refusal(403, { error_code: 'otp_expired', msg: 'Token has expired or is invalid' });
}
