import type { Claims, Database, Sql } from './database.ts';
import { type Call, json, Refusal, type Routes, readJson } from './exchange.ts';
import { keepLooking } from './keep-looking.ts';
import { optOut, type Site, sendMessage } from './outbox.ts';
import { phonesOf, tellPhones } from './phones.ts';
import type { Sessions } from './sessions.ts';
import { browsersOf, pushToAll } from './web-push.ts';

/** The words of an announcement. */
interface Wording {
  title: string;
  body: string;
  link: string | null;
}

/**
 * An announcement that is being sent, with the accounts that get it under their bell and the addresses to which it is
 * e-mailed.
 */
interface Taken extends Wording {
  people: string[];
  addresses: string[];
}

function writeTo(sql: Sql, site: Site, address: string, { title, body, link }: Wording): Promise<void> {
  // A mail needs the whole address of a page, not only the part that begins with "#".
  const whole = link?.startsWith('#') ? site.address && site.address + link : link;
  const text = [body, whole, optOut].filter(Boolean).join('\n\n');
  return sendMessage(sql, { to: address, subject: title, text });
}

/** Shows an announcement on people's phones and in their browsers, even when the application is closed. */
async function notify(
  database: Database,
  people: readonly string[],
  { title, body, link }: Wording,
): Promise<number> {
  // The database serves nobody else during a transaction, and pushing can take a while. So it happens afterwards.
  const [phones, browsers] = await database.asServer(async (sql) => [
    await phonesOf(sql, people),
    await browsersOf(sql, people),
  ]);
  const message = { title, body, url: link?.startsWith('#') ? `/${link}` : '/#today' };
  await tellPhones(phones, message);
  const gone = await pushToAll(browsers, { ...message, tag: `announcement ${title}` });
  if (gone.length > 0) {
    await database.asServer((sql) =>
      sql('delete from public.push_subscriptions where endpoint = any($1)', [gone]),
    );
  }
  return phones.length + browsers.length - gone.length;
}

/** Sends an announcement if it is still waiting, and returns how many people it reached; undefined when it isn't. */
async function send(
  database: Database,
  site: Site,
  id: string,
): Promise<{ app: number; email: number } | undefined> {
  const sent = await database.asServer(async (sql) => {
    const [row] = await sql<{ taken: Taken | null }>('select public.take_announcement($1) as taken', [id]);
    if (!row?.taken) return undefined;
    const { people, addresses } = row.taken;
    for (const address of addresses) await writeTo(sql, site, address, row.taken);
    const counts = { app: people.length, email: addresses.length };
    await sql('select public.finish_announcement($1, $2)', [id, counts]);
    return { counts, taken: row.taken };
  });
  if (sent) await notify(database, sent.taken.people, sent.taken);
  return sent?.counts;
}

/** From now on, sends announcements when they are due. Returns a function that ends this. */
export function keepSendingAnnouncements(database: Database, site: Site): () => Promise<void> {
  return keepLooking('An announcement could not be sent:', async () => {
    const due = await database.asServer((sql) =>
      sql<{ id: string }>('select id from public.due_announcements() as id'),
    );
    for (const { id } of due) await send(database, site, id);
  });
}

/** Refuses everybody but administrators. */
async function requireAdmin(database: Database, sessions: Sessions, call: Call): Promise<Claims> {
  const claims = await sessions.require(call);
  await database.asCaller(claims, (sql) => sql('select public.require_admin()'));
  return claims;
}

interface Draft extends Wording {
  channels?: unknown;
}

/** Sends a draft to the person who writes it, and to nobody else. */
async function sendTest(database: Database, site: Site, { sub, email }: Claims, draft: Draft) {
  const { title, body, link = null, channels } = draft;
  if (!title?.trim() || !body?.trim()) throw new Refusal(400, { error: 'Write a title and a message.' });
  const wording = { title, body, link };
  await database.asServer(async (sql) => {
    if (channels !== 'app') await writeTo(sql, site, email, wording);
    if (channels === 'email') return;
    await sql(
      `insert into public.notifications (user_id, type, text, link)
       values ($1, 'announcement', public.announcement_notice($2, $3), $4)`,
      [sub, title, body, link],
    );
  });
  const phone = channels === 'email' ? 0 : await notify(database, [sub], wording);
  return { phone, email: channels === 'app' ? 0 : 1, notes: [] };
}

/** The backend function that sends announcements. */
export function announcementRoutes(database: Database, sessions: Sessions, site: Site): Routes {
  return {
    'POST /functions/v1/announce': async (call) => {
      const claims = await requireAdmin(database, sessions, call);
      const { action, id, draft } = readJson(call);
      if (action === 'test') return json({ counts: await sendTest(database, site, claims, Object(draft)) });
      if (action !== 'now' || !/^[\da-f-]{36}$/.test(String(id))) {
        throw new Refusal(400, { error: 'Say what to send.' });
      }
      const counts = await send(database, site, String(id));
      if (!counts) throw new Refusal(409, { error: 'It has gone out or was cancelled meanwhile.' });
      return json({ ok: true, counts: { ...counts, notes: [] } });
    },
  };
}
