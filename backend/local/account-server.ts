import type { Database } from './database.ts';
import { type Call, json, Refusal, type Routes, readJson } from './exchange.ts';
import type { Sessions } from './sessions.ts';
import { requireSecondStep } from './two-step.ts';

/** What the application's own server does for an account. */
export function accountServerRoutes(database: Database, sessions: Sessions): Routes {
  return {
    'POST /api/account/delete': async (call) => {
      const claims = await sessions.require(call);
      if (typedEmail(call) !== claims.email) throw new Refusal(400, { error: 'Type your email exactly.' });
      await database.asHost(async (sql) => {
        await requireSecondStep(sql, claims);
        await sql('delete from storage.objects where (storage.foldername(name))[1] = $1', [claims.sub]);
        // Every other row of the account hangs on this one.
        await sql('delete from auth.users where id = $1', [claims.sub]);
      });
      return json({ deleted: true });
    },
  };
}

/** What the person typed to confirm it; nothing when that was not sent as it should be. */
function typedEmail(call: Call): string | undefined {
  try {
    const { email } = readJson(call);
    return typeof email === 'string' ? email.trim().toLowerCase() : undefined;
  } catch {
    return undefined;
  }
}
