import { Allowance } from './allowance.ts';
import type { Database } from './database.ts';
import { type Call, json, Refusal, type Routes, readJson } from './exchange.ts';
import { sendMessage } from './outbox.ts';
import type { Sessions } from './sessions.ts';
import { requireBothSteps } from './two-step.ts';

const longestMessage = 5000;
const mostMessagesADay = 20;

/** A short text that is sent along with a message, cut to a reasonable length. */
const shortText = (value: unknown) => String(value ?? '').slice(0, 300);

/** The requests that the application's own server answers for a person. */
export function accountServerRoutes(database: Database, sessions: Sessions): Routes {
  const messages = new Allowance(mostMessagesADay, 24 * 3_600_000);
  return {
    'POST /api/feedback': async (call) => {
      const { kind, message, replyTo, page, host, agent } = readJson(call);
      const text = typeof message === 'string' ? message.trim() : '';
      if (!text || text.length > longestMessage) {
        throw new Refusal(400, { error: 'That message is empty or too long.' });
      }
      const claims = call.headers.authorization ? await sessions.require(call) : undefined;
      const sender = claims?.sub ?? call.sender;
      if (messages.isSpent(sender)) throw new Refusal(429, { error: 'Too many messages today.' });
      messages.use(sender);
      const about = `Reply to: ${shortText(replyTo) || 'nobody'}. Written on ${shortText(host)}/${shortText(page)}`;
      await database.asServer((sql) =>
        sendMessage(sql, {
          to: 'support@orvane.example',
          subject: `${shortText(kind)} from ${claims?.email ?? 'someone signed out'}`,
          text: `${text} — ${about} with ${shortText(agent)}.`,
        }),
      );
      return json({ ok: true });
    },
    'POST /api/account/delete': async (call) => {
      const claims = await sessions.require(call);
      if (typedEmail(call) !== claims.email) throw new Refusal(400, { error: 'Type your email exactly.' });
      await requireBothSteps(database, claims);
      // A real host does this when it is asked with the secret key.
      await database.asHost(async (sql) => {
        await sql('delete from storage.objects where (storage.foldername(name))[1] = $1', [claims.sub]);
        // All other rows of the account are deleted together with this one.
        await sql('delete from auth.users where id = $1', [claims.sub]);
      });
      return json({ deleted: true });
    },
  };
}

/** The address that the person typed as a confirmation; undefined when the request has the wrong form. */
function typedEmail(call: Call): string | undefined {
  try {
    const { email } = readJson(call);
    return typeof email === 'string' ? email.trim().toLowerCase() : undefined;
  } catch {
    return undefined;
  }
}
