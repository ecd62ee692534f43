import { Secret, TOTP } from 'otpauth';
import { renderSVG } from 'uqr';
import type { Claims, Database, Sql } from './database.ts';
import { json, Refusal, type Routes, readJson } from './exchange.ts';
import type { Sessions } from './sessions.ts';

interface Factor {
  id: string;
  factor_type: string;
  friendly_name: string;
  status: 'verified' | 'unverified';
}

export function listFactors(sql: Sql, userId: string): Promise<Factor[]> {
  return sql<Factor>(
    `select id, factor_type, friendly_name, status from auth.mfa_factors
     where user_id = $1 order by created_at`,
    [userId],
  );
}

/** Refuses a session that has not passed the second step of its account yet. */
export async function requireSecondStep(sql: Sql, claims: Claims): Promise<void> {
  if (claims.aal === 'aal2') return;
  const factors = await listFactors(sql, claims.sub);
  if (factors.some(({ status }) => status === 'verified')) throw secondStepMissing();
}

/** Refuses a session that may not reach what both sign-in steps protect. */
export async function requireBothSteps(database: Database, claims: Claims): Promise<void> {
  const [both] = await database.asCaller(claims, (sql) =>
    sql<{ ok: boolean }>('select public.two_step_ok() as ok'),
  );
  if (!both?.ok) throw secondStepMissing();
}

/** The refusal for a session that has not passed the second step yet. */
function secondStepMissing(): Refusal {
  const text = 'Enter the code from your authenticator app first.';
  return new Refusal(403, { error_code: 'insufficient_aal', msg: text, error: text });
}

const mostWrong = 5;
const restMs = 5 * 60_000;

/**
 * Whether an authenticator app shows a code now. Each code works only once, and after too many wrong ones in a row, all
 * are refused for a while. This is a transaction of its own, because refusing a wrong code undoes everything in the
 * same transaction.
 */
async function takeCode(sql: Sql, factorId: string, secret: string, code: string): Promise<boolean> {
  const [tried] = await sql<{ wrong: number; lastAt: number; used: number }>(
    `select wrong, extract(epoch from last_at)::float8 * 1000 as "lastAt", used_counter as used
     from stand_in.factor_tries where factor_id = $1`,
    [factorId],
  );
  const now = Date.now();
  const wrong = tried && now - tried.lastAt < restMs ? tried.wrong : 0;
  if (wrong >= mostWrong) {
    throw new Refusal(429, { error_code: 'over_request_rate_limit', msg: 'Too many wrong codes' });
  }
  const totp = new TOTP({ secret });
  const steps = totp.validate({ token: code, window: 1, afterCounter: tried?.used ?? null });
  const isGood = steps !== null;
  await sql(
    `insert into stand_in.factor_tries (factor_id, wrong, last_at, used_counter)
     values ($1, $2, to_timestamp($3::float8), $4)
     on conflict (factor_id) do update
       set wrong = excluded.wrong, last_at = excluded.last_at, used_counter = excluded.used_counter`,
    [factorId, isGood ? 0 : wrong + 1, now / 1000, isGood ? totp.counter() + steps : (tried?.used ?? 0)],
  );
  return isGood;
}

/** Authenticator apps as the second step of signing in. */
export function twoStepRoutes(database: Database, sessions: Sessions): Routes {
  return {
    'POST /auth/v1/factors': async (call) => {
      const claims = await sessions.require(call);
      const { friendly_name: name, issuer } = readJson(call);
      const secret = new Secret().base32;
      const address = new TOTP({
        issuer: String(issuer ?? 'Orvane'),
        label: claims.email,
        secret,
      }).toString();
      const qr = `data:image/svg+xml,${encodeURIComponent(renderSVG(address, { border: 4 }))}`;
      return database.asHost(async (sql) => {
        // Otherwise, somebody who has stolen the password could add an authenticator of their own.
        await requireSecondStep(sql, claims);
        const [factor] = await sql<{ id: string }>(
          'insert into auth.mfa_factors (user_id, friendly_name, secret) values ($1, $2, $3) returning id',
          [claims.sub, String(name ?? ''), secret],
        );
        return json({ id: factor?.id, type: 'totp', totp: { qr_code: qr, secret } });
      });
    },

    'POST /auth/v1/factors/:/challenge': async (call, factorId) => {
      const claims = await sessions.require(call);
      return database.asHost(async (sql) => {
        const [challenge] = await sql(
          `insert into auth.mfa_challenges (factor_id)
           select id from auth.mfa_factors where id::text = $1 and user_id = $2 returning id`,
          [factorId, claims.sub],
        );
        if (!challenge) throw unknownFactor();
        return json(challenge);
      });
    },

    'POST /auth/v1/factors/:/verify': async (call, factorId) => {
      const claims = await sessions.require(call);
      const { challenge_id: challengeId, code } = readJson(call);
      const secret = await database.asHost(async (sql) => {
        const [factor] = await sql<Pick<Factor, 'status'> & { secret: string }>(
          `select f.secret, f.status from auth.mfa_factors f join auth.mfa_challenges c on c.factor_id = f.id
           where f.id::text = $1 and f.user_id = $2 and c.id::text = $3`,
          [factorId, claims.sub, String(challengeId)],
        );
        if (!factor) throw unknownFactor();
        if (factor.status === 'unverified') await requireSecondStep(sql, claims);
        return factor.secret;
      });
      if (!(await database.asHost((sql) => takeCode(sql, factorId, secret, String(code))))) {
        throw new Refusal(422, { error_code: 'mfa_verification_failed', msg: 'Invalid TOTP code entered' });
      }
      return database.asHost(async (sql) => {
        await sql("update auth.mfa_factors set status = 'verified' where id::text = $1", [factorId]);
        await sql('delete from auth.mfa_challenges where factor_id::text = $1', [factorId]);
        const { sub: id, email, method, signedInAt, session_id } = claims;
        const signIn = { aal: 'aal2', method, signedInAt } as const;
        return json(await sessions.start(sql, { id, email }, signIn, session_id));
      });
    },

    'DELETE /auth/v1/factors/:': async (call, factorId) => {
      const claims = await sessions.require(call);
      return database.asHost(async (sql) => {
        await requireSecondStep(sql, claims);
        const [gone] = await sql(
          'delete from auth.mfa_factors where id::text = $1 and user_id = $2 returning id',
          [factorId, claims.sub],
        );
        if (!gone) throw unknownFactor();
        return json(gone);
      });
    },
  };
}

function unknownFactor(): Refusal {
  return new Refusal(404, { error_code: 'mfa_factor_not_found', msg: 'Factor not found' });
}
