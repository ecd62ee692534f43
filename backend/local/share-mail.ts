import type { Claims, Database } from './database.ts';
import { type Call, json, Refusal, type Routes, readJson } from './exchange.ts';
import { keepLooking } from './keep-looking.ts';
import { optOut, sendMessage } from './outbox.ts';
import type { Sessions } from './sessions.ts';

/** Refuses a request when a query with the person's own rights finds nothing. */
async function requireFound(
  database: Database,
  claims: Claims,
  query: string,
  values: unknown[],
): Promise<void> {
  const found = await database.asCaller(claims, (sql) => sql(query, values));
  if (found.length === 0) throw new Refusal(403, { error: 'You cannot send this.' });
}

/**
 * E-mails an invitation, but only once, and returns whether it was sent. It also counts as sent if the person wants no
 * such messages.
 */
function sendInvitation(database: Database, member: unknown, { headers }: Call): Promise<boolean> {
  return database.asServer(async (sql) => {
    const [invitation] = await sql<{ address: string | null; sender: string; name: string }>(
      'select address, sender, share_name as name from public.take_invitation($1)',
      [member],
    );
    if (!invitation) return false;
    const { address, sender, name } = invitation;
    if (!address) return true;
    await sendMessage(sql, {
      to: address,
      subject: `${sender} wants to share “${name}” with you`,
      text: `To answer, sign in to Orvane as ${address} and open your notifications: http://${headers.host}/\n\n${optOut}`,
    });
    return true;
  });
}

/** E-mails notices to the people who want that: those about one record of a share, or all that are due. */
async function sendNotices(database: Database, share: unknown = null, record: unknown = null): Promise<void> {
  await database.asServer(async (sql) => {
    const due = await sql<{ address: string; notice: string }>(
      'select address, notice from public.take_notices_to_email($1, $2)',
      [share, record],
    );
    for (const { address, notice } of due) {
      await sendMessage(sql, { to: address, subject: notice, text: optOut });
    }
  });
}

/** Keeps sending the notices that no page asks for: mentions, and assignments whose page was closed at once. */
export function keepSendingNotices(database: Database): () => Promise<void> {
  return keepLooking('A notice could not be e-mailed:', () => sendNotices(database));
}

/** The messages that a page asks for: invitations, and notices of an assigned task. */
export function shareMailRoutes(database: Database, sessions: Sessions): Routes {
  return {
    'POST /api/share/email': async (call) => {
      const claims = await sessions.require(call);
      const { kind, shareId, memberId, recordId } = readJson(call);
      if (kind === 'invite') {
        const managed = `select id from public.share_members where share_id = $1 and id = $2
          and share_id in (select id from public.my_shares() where manages)`;
        await requireFound(database, claims, managed, [shareId, memberId]);
        return json({ sent: await sendInvitation(database, memberId, call) });
      }
      if (kind === 'assigned') {
        const seen = 'select rev from public.shared_records where share_id = $1 and record_id = $2';
        await requireFound(database, claims, seen, [shareId, recordId]);
        await sendNotices(database, shareId, recordId);
        return json({ sent: true });
      }
      throw new Refusal(400, { error: 'Say what to send.' });
    },
  };
}
