import type { Sql } from './database.ts';
import { type Call, Refusal } from './exchange.ts';

/** So many wrong passwords and codes cost nothing. */
const freeGuesses = 5;
const firstRest = 5;
const longestRest = 300;
const forgottenAfter = 24 * 3600;

/**
 * Counts a try to get into an account before it is known whether it is right. After a few, the sender has to wait, and
 * longer after each. Only that sender: nobody keeps the owner out by guessing from elsewhere. An address without an
 * account is treated as all others.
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

/** Forgets the wrong tries of a sender that has come in. */
export async function forgetGuesses(sql: Sql, { sender }: Call, email: string): Promise<void> {
  await sql('delete from stand_in.guesses where sender = $1 and email = $2', [sender, email]);
}
