import { Secret, TOTP } from 'otpauth';
import type { Claims, Database, Sql } from './database.ts';
import { json, Refusal, type Routes, readJson } from './exchange.ts';
import { qrCapacity, qrCode } from './qr-code.ts';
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

/** Refuses a session that has yet to pass the second step of its account. */
export async function requireSecondStep(sql: Sql, claims: Claims): Promise<void> {
  if (claims.aal === 'aal2') return;
  const factors = await listFactors(sql, claims.sub);
  if (!factors.some(({ status }) => status === 'verified')) return;
  const text = 'Enter the code from your authenticator app first.';
  throw new Refusal(403, { error_code: 'insufficient_aal', msg: text, error: text });
}

/** Authenticator apps as the second step of signing in. */
export function twoStepRoutes(database: Database, sessions: Sessions): Routes {
  return {
    'POST /auth/v1/factors': async (call) => {
      const claims = await sessions.require(call);
      const { friendly_name: name, issuer } = readJson(call);
      const secret = new Secret().base32;
      const qr = qrCode(enrolAddress(String(issuer ?? 'Orvane'), claims.email, secret));
      return database.asHost(async (sql) => {
        // Else a thief of the password could add an authenticator of his own.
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
      return database.asHost(async (sql) => {
        const [factor] = await sql<Pick<Factor, 'status'> & { secret: string }>(
          `select f.secret, f.status from auth.mfa_factors f join auth.mfa_challenges c on c.factor_id = f.id
           where f.id::text = $1 and f.user_id = $2 and c.id::text = $3`,
          [factorId, claims.sub, String(challengeId)],
        );
        if (!factor) throw unknownFactor();
        if (factor.status === 'unverified') await requireSecondStep(sql, claims);
        const totp = new TOTP({ secret: factor.secret });
        if (totp.validate({ token: String(code), window: 1 }) === null) {
          throw new Refusal(422, { error_code: 'mfa_verification_failed', msg: 'Invalid TOTP code entered' });
        }
        await sql("update auth.mfa_factors set status = 'verified' where id::text = $1", [factorId]);
        await sql('delete from auth.mfa_challenges where factor_id::text = $1', [factorId]);
        const { sub: id, email, method, signedInAt } = claims;
        return json(await sessions.start(sql, { id, email }, { aal: 'aal2', method, signedInAt }));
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

/** What an authenticator app reads from the picture. A long e-mail address, only a label there, is left out. */
function enrolAddress(issuer: string, email: string, secret: string): string {
  const address = (label: string) =>
    `otpauth://totp/${encodeURIComponent(label)}?secret=${secret}&issuer=${encodeURIComponent(issuer)}`;
  const full = address(`${issuer}:${email}`);
  return full.length <= qrCapacity ? full : address(issuer);
}

function unknownFactor(): Refusal {
  return new Refusal(404, { error_code: 'mfa_factor_not_found', msg: 'Factor not found' });
}
