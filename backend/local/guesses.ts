import type { Sql } from './database.ts';
import { type Call, Refusal } from './exchange.ts';

/** This many wrong passwords and codes have no consequences. */
const freeGuesses = 5;
const firstRest = 5;
const longestRest = 300;
const forgottenAfter = 24 * 3600;

/**
 * Counts an attempt to get into an account, before it is known whether it is right. After a few attempts the sender has
 * to wait, longer each time. This only affects that sender, so that nobody can lock the owner out by guessing from
 * elsewhere. An address without an account is treated like all others.
 */
export async function countGuess(sql: Sql, { sender }: Call, email: string): Promise<void> {
  const now = Date.now() / 1000;
  await sql('delete from stand_in.guesses where last_at < to_timestamp($1::float8)', [now - forgottenAfter]);
  const [counted] = await sql(
    `insert into stand_in.guesses as known (sender, email, count, last_at) values ($1, $2, 1, to_timestamp($3::float8))
     on conflict (sender, email) do update set count = known.count + 1, last_at = excluded.last_at
     where known.count < $4::int or excluded.last_at - known.last_at
       >= make_interval(secs => least($5::int * 2 ^ least(known.count - $4::int, 10), $6::int))
     returning count`,
    [sender, email, now, freeGuesses, firstRest, longestRest],
  );
  if (!counted) {
    throw new Refusal(429, { error_code: 'over_request_rate_limit', msg: 'Request rate limit reached' });
  }
}

/** Forgets the wrong attempts of a sender who has signed in. */
export async function forgetGuesses(sql: Sql, { sender }: Call, email: string): Promise<void> {
  await sql('delete from stand_in.guesses where sender = $1 and email = $2', [sender, email]);
}
